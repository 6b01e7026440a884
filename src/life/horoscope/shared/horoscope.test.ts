/*
 * Checks the parts of the horoscope that need no page: the sign of a date, the seeded luck, the
 * reading and mending of a model's answer, and the prompt. Values for one fixed day are written
 * out, so a change in the seeds, the pools' order or the draws shows up here. The prompt is tested
 * through real `UserRecords` over a plain object, with the allowed areas as a parameter.
 */
import { expect, test } from 'vitest';
import { UserRecords } from '../../../chat/context/shared/user-records';
import type { DataArea } from '../../../shell/store/shared/records';
import { isWhole, localFortune, luckyOf, normalizeFortune, parseFortuneJSON } from './fortune';
import { buildContext, buildPrompt } from './prompt';
import { resolveSign, signFromDate, signInfo } from './signs';

const DAY = '2026-03-05';
/**
 * What `luckyOf` gives for this day and 'leo'. The same values must come back in the local entry
 * and in the model's.
 */
const LUCK = { luckyNumber: 7, luckyColor: { name: '鼠尾草', hex: '#A3B899' }, luckyTime: '15:00-17:00' };

// The last and first days around a change of sign, the turn of the year inside 'capricorn', and
// months that do not exist. 30 February passes, since days are checked against 31 only.
test.each([
  [1, 19, 'capricorn'],
  [1, 20, 'aquarius'],
  [2, 30, 'pisces'],
  [12, 21, 'sagittarius'],
  [12, 22, 'capricorn'],
  [13, 1, null],
  [0, 5, null],
])('%d-%d is %s', (month, day, sign) => {
  expect(signFromDate(month, day)).toBe(sign);
});

test('the chosen sign comes before that of the birthday', () => {
  // In turn: a valid choice, a choice that is merely a name inherited by every object, and neither
  // choice nor birthday. The second must fall back to 5 January.
  const signs = [
    { zodiacSign: 'leo', birthday: '1-5' },
    { zodiacSign: 'constructor', birthday: '1-5' },
    { birthday: '' },
  ];
  expect(signs.map((user) => resolveSign(user as never)?.key)).toEqual(['leo', 'capricorn', undefined]);
});

test('a day has the same luck on every computer', () => {
  // Drawn once and for all: other draws would give the phone another day.
  expect(luckyOf(DAY, 'leo')).toEqual(LUCK);
  const fortune = localFortune(DAY, 'leo');
  expect(fortune).toEqual(localFortune(DAY, 'leo'));
  expect(fortune).toMatchObject({ source: 'local', level: 'new', ...LUCK });
  expect(fortune.overall).toContain('狮子座');
  // Set sizes equal to the list lengths mean that nothing was drawn twice.
  expect([fortune.yi, fortune.ji, fortune.studyTips].map((items) => new Set(items).size)).toEqual([3, 2, 2]);
  expect(isWhole(fortune)).toBe(true);
  // One aspect short makes the entry count as not whole.
  expect(isWhole({ ...fortune, aspects: fortune.aspects.slice(1) })).toBe(false);
});

// A fenced object, one with words around it, plain words, and an object that breaks off.
test.each([
  ['```json\n{"overall":"好"}\n```', { overall: '好' }],
  ['好的：{"overall":"好"} 祝顺利', { overall: '好' }],
  ['今天很好', null],
  ['{"overall":', null],
])('an answer of a model: %s', (answer, data) => {
  expect(parseFortuneJSON(answer)).toEqual(data);
});

test('what a model leaves out or may not say is filled up', () => {
  const local = localFortune(DAY, 'leo');
  const fortune = normalizeFortune(
    {
      overall: '短',
      yi: ['喝水', 3, ' '],
      ji: ['今天别学习了', '熬夜'],
      aspects: [{ name: '心情好', stars: '5', note: '晴' }, { name: '学业', stars: 6 }, null],
      studyTips: '没有',
    },
    DAY,
    'leo',
    'records',
  )!;
  // One character is below the minimum of 30, so the local text takes its place.
  expect(fortune.overall).toBe(local.overall);
  expect([fortune.yi[0], fortune.yi.length]).toEqual(['喝水', 3]);
  expect(fortune.ji).toHaveLength(2);
  // The item against studying is gone, the other moves up, and a filler makes two again.
  expect(fortune.ji[0]).toBe('熬夜');
  expect(fortune.aspects.map(({ name }) => name)).toEqual(['学业运', '专注力', '心情', '人际']);
  // Found by name although it came first in the answer; its stars were given as text.
  expect(fortune.aspects[2]).toEqual({ name: '心情', stars: 5, note: '晴' });
  // The 6 given for the first aspect must have been replaced.
  expect(fortune.aspects.every(({ stars }) => stars >= 3 && stars <= 5)).toBe(true);
  expect(fortune).toMatchObject({ studyHeadline: '今天适合稳稳地学一点', source: 'ai', level: 'records', ...LUCK });
  const long = `${'好'.repeat(99)}。${'坏'.repeat(99)}。`;
  // The first sentence has 99 characters and its full stop. The second would end at 200, beyond
  // 140, so the cut falls back to 100.
  expect(normalizeFortune({ overall: long }, DAY, 'leo', 'new')?.overall).toBe(long.slice(0, 100));
  // Without any sentence end the text is cut hard at the limit.
  expect(normalizeFortune({ overall: '字'.repeat(200) }, DAY, 'leo', 'new')?.overall).toHaveLength(140);
  expect(normalizeFortune(null, DAY, 'leo', 'new')).toBeNull();
});

/**
 * One unfinished record of each kind, and a second card without a title, which must leave no trace
 * in the prompt.
 */
const data = {
  tasks: [{ text: '交报告', completed: false }],
  studyGoals: [{ title: '读完《三体》', completed: 1, total: 3 }],
  knowledgeCards: [{ title: '间隔重复', mastery: 20 }, { id: 'kcard_1' }],
  mediaCollection: [{ title: '百年孤独', status: 'doing' }],
  userData: { birthday: '3-6', birthYear: 1996, mbti: 'INFP' },
};
/**
 * Stands in for the store: each key is read straight from `stored`, on the morning of 5 March
 * 2026.
 */
const promptFor = (permissions: DataArea[], stored: object = data): string => {
  const read = (key: string) => (stored as Record<string, unknown>)[key];
  const records = new UserRecords(read as never, new Date(2026, 2, 5), permissions);
  return buildPrompt(DAY, signInfo('leo')!, buildContext(records));
};

test('the model hears only of what the user lets it read', () => {
  const all = promptFor(['tasks', 'study']);
  for (const title of ['交报告', '读完《三体》（1/3）', '间隔重复', '百年孤独']) expect(all).toContain(title);
  expect(promptFor(['tasks'])).toContain('交报告');
  // The other titles lie in the 'study' area, which is not allowed here.
  expect(promptFor(['tasks'])).not.toMatch(/三体|间隔重复|百年孤独/);
  const none = promptFor([]);
  expect(none).not.toMatch(/交报告|三体/);
  // The birthday is on 6 March, a day after the test's date, so it is still 29 and not 30. The
  // profile is there with no area allowed.
  expect(none).toContain('大约 29 岁，MBTI 是 INFP');
  expect(promptFor([], {})).toContain('刚来的新用户');
  // Cards without a title do not count as records, so the level stays 'new'.
  expect(promptFor(['study'], { knowledgeCards: [{ id: 'kcard_1' }] })).toContain('刚来的新用户');
});
