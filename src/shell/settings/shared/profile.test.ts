import { expect, test } from 'vitest';
import { birthYear, datePart, profileForm, withProfile } from './profile';

test('birthdays are held to what exists', () => {
  expect(['13', '0', '08', ''].map((typed) => datePart(typed, 12))).toEqual(['12', '', '8', '']);
  expect(['2099', '1899', '1990', ''].map((typed) => birthYear(typed, 2026))).toEqual(['2026', '', '1990', '']);
});

test('the form takes what is stored and gives it back with every field it does not know', () => {
  const user = { birthday: '3-8', birthYear: 1990, signature: '慢慢来', occupation: '学生', avatar: 'data:' };
  const form = profileForm('小满', undefined, user);
  expect([form.name, form.about, form.month, form.day, form.year]).toEqual(['小满', '', '3', '8', '1990']);
  expect(withProfile(user, { ...form, occupation: ' 老师 ', day: '' })).toEqual({
    ...user,
    occupation: '老师',
    avoidTopics: '',
    mbti: '',
    birthday: '',
    chronotype: '',
    comfortStyle: '',
  });
  expect(profileForm('', '', { birthday: '13-40' })).toMatchObject({ month: '', day: '' });
});
