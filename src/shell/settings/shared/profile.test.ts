/*
 * Checks which days count as birthdays, and that a stored profile survives the way into the form
 * and back.
 */
import { expect, test } from 'vitest';
import { isBirthday, profileForm, withProfile } from './profile';

test('a birthday is a day that its month has, in a leap year at least', () => {
  const days = [
    ['2', '29'],
    ['2', '30'],
    ['4', '31'],
    ['12', '31'],
    ['2', ''],
  ] as const;
  // 2-30 rolls over into March and 4-31 into May, so both fail; a missing day passes.
  expect(days.map(([month, day]) => isBirthday({ month, day }))).toEqual([true, false, false, true, true]);
});

test('the form takes what is stored and gives it back with every field it does not know', () => {
  const user = { birthday: '3-8', birthYear: 1990, signature: '慢慢来', occupation: '学生', avatar: 'data:' };
  const form = profileForm('小满', undefined, user);
  expect([form.name, form.about, form.month, form.day, form.year]).toEqual(['小满', '', '3', '8', '1990']);
  // `signature` and `avatar` come through untouched, and the year is a number again. Emptying the
  // day clears the whole birthday, although the month is still 3.
  expect(withProfile(user, { ...form, occupation: ' 老师 ', day: '' })).toEqual({
    ...user,
    occupation: '老师',
    avoidTopics: '',
    mbti: '',
    birthday: '',
    chronotype: '',
    comfortStyle: '',
  });
  // Both parts are out of range, and each is dropped by itself.
  expect(profileForm('', '', { birthday: '13-40' })).toMatchObject({ month: '', day: '' });
});
