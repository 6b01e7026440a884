/*
 * Checks how days and times are worded relative to a fixed today, so the results don't depend on
 * the clock.
 */
import { expect, test } from 'vitest';
import { dayName, timeName, weekDay } from './day-names';

// The 21st is 6 days ahead and still gets its weekday; the 22nd is 7 ahead and gets its date.
// 2027-01-02 is only 18 days away and needs no year.
test.each([
  ['2026-12-14', '昨天'],
  ['2026-12-15', '今天'],
  ['2026-12-16', '明天'],
  ['2026-12-17', '周四'],
  ['2026-12-21', '周一'],
  ['2026-12-22', '12月22日'],
  ['2026-12-13', '12月13日'],
  ['2027-01-02', '1月2日'],
  ['2025-12-15', '2025年12月15日'],
  ['2027-12-15', '2027年12月15日'],
  ['bald', 'bald'],
])('on a Tuesday in December, %s is called %s', (day, name) => {
  expect(dayName(day, '2026-12-15')).toBe(name);
});

test('lists that are read by the week add its day', () => {
  expect(weekDay('2026-12-19', '2026-12-15')).toBe('12月19日 周六');
});

/**
 * Half past midnight, so that 23:59, only 31 minutes earlier, already counts as yesterday.
 */
const now = new Date(2026, 0, 1, 0, 30);

test.each([
  [new Date(2026, 0, 1, 0, 5), '00:05'],
  [new Date(2025, 11, 31, 23, 59), '昨天 23:59'],
  [new Date(2025, 2, 5, 8, 7), '2025年3月5日 08:07'],
  [new Date(2026, 5, 5, 8, 7), '6月5日 08:07'],
])('%s reads %s', (date, name) => {
  expect(timeName(date.getTime(), now)).toBe(name);
});
