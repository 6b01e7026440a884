/*
 * Pins down the calendar's rules on fixed dates: almanac, holidays, moods, check-ins, birthdays
 * and the order of tasks. The functions get the current day or time as an argument wherever it
 * matters, so no clock has to be faked. Most expectations sit on an edge, such as the last day
 * that still counts or the first that no longer does.
 */
import { expect, test } from 'vitest';
import { daysOfMonth, shiftDay, shiftDayByMonths } from '../../../base/data/shared/days';
import type { HolidayCache, HolidaySet } from '../../../shell/store/shared/records';
import { getLocalHuangliData, localAlmanac, lunarDay, withAlmanac } from './almanac';
import { ageOn, birthdayIn } from './birthday';
import { checkinStreak, graceState } from './check-ins';
import { byUrgency } from './day-records';
import { getHolidays, holidaysOfYear, isHolidayCacheFresh, readHolidays } from './holidays';
import { moodEmojis, normalizeMood, withMood } from './moods';

const DAY_MS = 86_400_000;

test('the almanac of a day follows from its pillar and its lunar month', () => {
  expect(getLocalHuangliData(2026, 2, 17)).toEqual({
    lunar: '农历1月壬戌日',
    ganZhi: '壬戌',
    jianChu: '成',
    jiri: true,
    yi: '嫁娶 出行 开业',
    ji: '诉讼 争斗',
    chong: '冲辰煞南',
  });
  // The leap sixth month counts as month 6 for the officer: (6 + 1) % 12 is 7, the index of 未,
  // which leaves 0 and so 建. Only the text shows the leap.
  expect(localAlmanac('2025-07-25')).toMatchObject({ lunar: '农历闰6月乙未日', jianChu: '建' });
});

test('a festival has its lunar day as well', () => {
  // The third date is the eve of the lunar new year in a twelfth month of 29 days, and it is
  // expected without a festival name.
  const days = ['2027-02-06', '2026-09-25', '2026-02-16', '2025-07-25'].map(lunarDay);
  expect(days).toEqual(['农历正月初一 春节', '农历八月十五 中秋', '农历腊月廿九', '农历闰六月初一']);
});

test('the almanac keeps its 800 latest days, whenever they came', () => {
  // The cache is filled to exactly its limit, 1 January 2026 to 10 March 2028, so each single day
  // added below pushes one out.
  const days = Array.from({ length: 800 }, (_, index) => shiftDay('2026-01-01', index));
  const full = withAlmanac(undefined, Object.fromEntries(days.map((day) => [day, localAlmanac(day)])), 1);
  // The added day is itself the earliest of the 801 and goes at once, leaving the cache as it was.
  const earlier = withAlmanac(full, { '2025-12-31': localAlmanac('2025-12-31') }, 2);
  expect(Object.keys(earlier.dates)).toEqual(days);
  const later = withAlmanac(full, { '2030-01-01': localAlmanac('2030-01-01') }, 2);
  expect([later.dates['2026-01-01'], Object.keys(later.dates).length]).toEqual([undefined, 800]);
  // With 2025 wanted, its day is no candidate, and the next earliest, 1 January 2026, goes
  // instead.
  const wanted = withAlmanac(full, { '2025-12-31': localAlmanac('2025-12-31') }, 2, 2025);
  // Sorted here because the new day was added at the end of the object, while the expected list is
  // in order of date.
  expect(Object.keys(wanted.dates).sort()).toEqual(['2025-12-31', ...days.slice(1)]);
});

/** "01-01~01-03 元旦", and the make-up days. */
function rowOf(year: number, { holidays, workdays }: HolidaySet): string[] {
  const spans: { name: string; first: string; last: string }[] = [];
  for (const [day, name] of Object.entries(holidays).sort()) {
    const open = spans.at(-1);
    // A day extends the open span only if it has the same name and comes right after. `last` is
    // kept as "MM-DD", hence the year put back in front.
    if (open?.name === name && shiftDay(`${year}-${open.last}`, 1) === day) open.last = day.slice(5);
    else spans.push({ name, first: day.slice(5), last: day.slice(5) });
  }
  const days = Object.keys(workdays).map((day) => day.slice(5));
  return [...spans.map(({ name, first, last }) => `${first}~${last} ${name}`), days.sort().join(' ')];
}
/**
 * In the form that `rowOf` returns: the spans by date, and as the last row the make-up days.
 */
const OFFICIAL_2027 = [
  '01-01~01-03 元旦',
  '02-05~02-13 春节',
  '04-03~04-05 清明节',
  '05-01~05-05 劳动节',
  '06-09~06-09 端午节',
  '09-15~09-15 中秋节',
  '10-01~10-07 国庆节',
  '01-31 02-14 05-08 09-26 10-09',
];

// Each case stores something incomplete or malformed for 2027, and the built-in lists have to make
// up for it.
test.each<[stored: string, years: Record<string, unknown> | undefined]>([
  ['nothing', undefined],
  ['a phone that leaves out the make-up days', { 2027: { holidays: getHolidays(2027).holidays, workdays: {} } }],
  [
    'the first days of the year only',
    { 2027: { holidays: { '2027-01-01': '元旦' }, workdays: { '2027-01-31': '班' } } },
  ],
  ['no lists', { 2027: { holidays: null } }],
  ['no year', { 2027: 'x' }],
])('the holidays of 2027 are the official ones when the cache holds %s', (_, years) => {
  // The cast lets shapes through that the type forbids, as stored data may have them.
  const cache = years && ({ years, syncedAt: 1 } as HolidayCache);
  expect(rowOf(2027, holidaysOfYear(cache, 2027))).toEqual(OFFICIAL_2027);
});

test('what is stored of a day counts, also of a year that nobody knew before', () => {
  // Each entry contradicts the built-in lists: 2 January is a holiday there and becomes a workday,
  // 31 January is a make-up day and becomes a holiday. A day may end up in only one of the two.
  const stored = { holidays: { '2027-01-04': '元旦', '2027-01-31': '寒假' }, workdays: { '2027-01-02': '班' } };
  // The lists of 2026 merely serve as recognisable content for 2028, to show that a year without
  // built-in lists is returned as stored.
  const cache = { years: { 2027: stored, 2028: getHolidays(2026) }, syncedAt: 1 };
  const { holidays, workdays } = holidaysOfYear(cache, 2027);
  expect([holidays['2027-01-02'], holidays['2027-01-04'], workdays['2027-01-02']]).toEqual([undefined, '元旦', '班']);
  expect([holidays['2027-01-31'], workdays['2027-01-31']]).toEqual(['寒假', undefined]);
  expect(holidaysOfYear(cache, 2028)).toEqual(getHolidays(2026));
  expect(holidaysOfYear(cache, 2029)).toEqual({ holidays: {}, workdays: {} });
});

test('what the holiday service answers', () => {
  // The last three entries are the awkward ones: no name or date, no entry at all, and a key that
  // isn't a day.
  const holiday = {
    '02-14': { holiday: false, name: '春节前补班', wage: 1, after: false, target: '春节', date: '2026-02-14' },
    '02-15': { holiday: true, name: '春节', wage: 2, date: '2026-02-15', rest: 1 },
    '02-16': { holiday: true, name: '除夕', wage: 2, date: '2026-02-16', rest: 1 },
    '02-28': { holiday: false, name: '春节后补班', wage: 1, after: true, target: '春节', date: '2026-02-28' },
    '03-01': { holiday: true },
    '03-02': null,
    __proto__x: { holiday: true },
  };
  // 1 March gets its date from the key and the year, and a general name. The other two awkward
  // entries vanish without an error.
  expect(readHolidays(2026, { code: 0, holiday })).toEqual({
    holidays: { '2026-02-15': '春节', '2026-02-16': '除夕', '2026-03-01': '节假日' },
    workdays: { '2026-02-14': '班', '2026-02-28': '班' },
  });
  // An answer without any day is null rather than empty lists, so it can be told apart from a year
  // with data.
  expect(readHolidays(2028, { code: 0, holiday: {} })).toBeNull();
  expect(() => readHolidays(2026, { code: -1, msg: '太快了' })).toThrow('太快了');
  expect(() => readHolidays(2026, '<html>')).toThrow('API error');
});

test('a stored year is good for seven days, when it is whole', () => {
  const { holidays } = getHolidays(2026);
  // 2027 has holidays but no make-up days, which makes it count as not whole, however new it is.
  const cache = { years: { 2026: getHolidays(2026), 2027: { holidays, workdays: {} } }, syncedAt: 1 };
  // Synced at 1, the cache is here exactly seven days old, which still counts; one millisecond
  // more does not.
  expect(isHolidayCacheFresh(cache, 2026, 7 * DAY_MS + 1)).toBe(true);
  expect(isHolidayCacheFresh(cache, 2026, 7 * DAY_MS + 2)).toBe(false);
  // Stored while the clock was a year ahead.
  expect(isHolidayCacheFresh({ ...cache, syncedAt: 365 * DAY_MS }, 2026, 1)).toBe(false);
  // 2025 carries a time of its own, which goes before that of the cache. At day 30 it is brand
  // new, while 2026 falls back on the common time and is stale.
  const corrected = { ...cache, years: { ...cache.years, 2025: { ...getHolidays(2025), syncedAt: 30 * DAY_MS } } };
  expect([2025, 2026].map((year) => isHolidayCacheFresh(corrected, year, 30 * DAY_MS))).toEqual([true, false]);
  expect([2027, 2028].map((year) => isHolidayCacheFresh(cache, year, 1))).toEqual([false, false]);
});

test('a month step keeps the day, or takes the last of a shorter month', () => {
  expect(shiftDayByMonths('2026-01-31', 1)).toBe('2026-02-28');
  expect(shiftDayByMonths('2028-03-31', -1)).toBe('2028-02-29');
  expect(shiftDayByMonths('2026-12-15', 1)).toBe('2027-01-15');
  expect(daysOfMonth('2026-02').at(-1)).toBe('2026-02-28');
});

test('a day has one mood, and old records name it in Chinese', () => {
  const first = withMood([], '2026-03-01', 'happy', 1);
  // The second mood replaces the first instead of joining it: `createdAt` stays 1, only
  // `updatedAt` moves to 2.
  expect(withMood(first, '2026-03-01', 'calm', 2)).toEqual([
    { date: '2026-03-01', mood: 'calm', createdAt: 1, updatedAt: 2 },
  ]);
  // "constructor" is there because every plain object inherits it, so a careless lookup by name
  // would find something.
  expect(['快乐', 'happy', 'constructor', '', null].map(normalizeMood)).toEqual(['happy', 'happy', null, null, null]);
  const moods = ['快乐', '不知道'].map((mood, n) => ({ date: `2026-03-0${n}`, mood, createdAt: 1, updatedAt: 1 }));
  // An unknown mood still gets a neutral face and isn't left out.
  expect([...moodEmojis(moods).values()]).toEqual(['😊', '😐']);
});

/**
 * The month counts from 0, so the default 2 is March.
 */
const at = (day: number, month = 2): Date => new Date(2026, month, day, 9);
const checked = (...days: string[]) => Object.fromEntries(days.map((day) => [day, true as const]));

// Seen from 2 March 2026. The second case ends yesterday and still counts 3; the last one lacks
// both yesterday and today, which breaks it. February has 28 days that year, so the 28th and 1
// March are neighbours.
test.each([
  [[], 0],
  [['2026-02-27', '2026-02-28', '2026-03-01'], 3],
  [['2026-02-27', '2026-02-28', '2026-03-01', '2026-03-02'], 4],
  [['2026-02-27', '2026-02-28'], 0],
])('the streak of check-ins %j is %d', (days, streak) => {
  expect(checkinStreak(checked(...days), '2026-03-02')).toBe(streak);
});

// Today is 5 March, so the 4th is the day to make up for and the 3rd has to be signed. A refusal
// counts only on its own day: the one of the 4th no longer matters, the one of the 5th does.
test.each([
  ['today is signed already', checked('2026-03-03', '2026-03-05'), '', { show: true, yesterday: '2026-03-04' }],
  ['yesterday is signed', checked('2026-03-04'), '', { reason: 'signed' }],
  ['two days are missing', checked('2026-03-02'), '', { reason: 'no-streak' }],
  ['only yesterday is missing', checked('2026-03-03'), '2026-03-04', { show: true, yesterday: '2026-03-04' }],
  ['the user has declined', checked('2026-03-03'), '2026-03-05', { reason: 'dismissed' }],
  [
    'the month has had its chance',
    { '2026-03-01': 'repaired', '2026-03-03': true },
    '',
    { reason: 'used-this-month', usedOn: '2026-03-01' },
  ],
  ['last month had its chance', { '2026-02-28': 'repaired', '2026-03-03': true }, '', { show: true }],
] as const)('making up for yesterday when %s', (_name, days, dismissedOn, state) => {
  // Matches only the fields that a case names, so the last one can leave out `yesterday`.
  expect(graceState(days, at(5).getTime(), dismissedOn)).toMatchObject(state);
});

// The length of a month is checked without regard to the year: 2-29 passes for 2026, while 4-31
// fails.
test.each([
  ['3-5', '2026-03-05'],
  ['2-29', '2026-02-29'],
  ['4-31', ''],
  ['13-1', ''],
  ['0-5', ''],
  ['', ''],
  [undefined, ''],
])('a birthday on %j', (birthday, date) => {
  expect(birthdayIn(2026, birthday)).toBe(date);
});

test('what is to be done comes first, by priority, else in the given order', () => {
  // The ids are the positions in this list, "0" to "4", so the expected order can be read back
  // against it.
  const tasks = [
    ['low', false],
    ['high', true],
    ['high', false],
    [null, false],
    ['medium', false],
  ].map(([priority, completed], id) => ({ id: String(id), priority, completed }));
  // The finished task comes last in spite of its high priority, and the one without a priority
  // follows "low".
  expect(byUrgency(tasks as never).map(({ id }) => id)).toEqual(['2', '4', '0', '3', '1']);
});

test.each([
  [1996, '12-16', 30],
  [1996, '12-17', 29],
  [1996, '', 30],
  [0, '12-16', 0],
])('who was born in %d on "%s" is %d', (year, birthday, age) => {
  // The day is 16 December 2026. A birthday on that day already counts, one on the 17th is still
  // ahead and takes a year off. Without a birthday only the years are subtracted, and a birth year
  // outside 1900 to 2200 gives 0.
  expect(ageOn(new Date(2026, 11, 16), year, birthday)).toBe(age);
});
