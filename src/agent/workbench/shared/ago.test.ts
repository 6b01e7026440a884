/*
 * Pins down the wording of ages around the borders between units, with fixed times in place of the
 * clock.
 */
import { expect, test } from 'vitest';
import { agoText, relativeTime } from './ago';

const HOUR = 3_600_000;
test.each([
  [-HOUR, '刚刚'],
  [59 * 60_000, '59分钟前'],
  [23 * HOUR, '23小时前'],
  [30 * HOUR, '昨天'],
  [13 * 24 * HOUR, '1周前'],
  [45 * 24 * HOUR, '1个月前'],
  [400 * 24 * HOUR, '1年前'],
  [Number.NaN, ''],
])('%d ms ago is "%s"', (age, expected) => {
  expect(relativeTime(0, age)).toBe(expected);
});

test('what was used the day before yesterday wasn’t used yesterday, whatever the hour', () => {
  // Only 47 hours lie between, yet two calendar days.
  const monday = new Date(2026, 2, 2, 9).getTime();
  expect(relativeTime(monday, new Date(2026, 2, 4, 8).getTime())).toBe('2天前');
});

test('how long ago a task was interrupted', () => {
  // Parts are dropped, not rounded: 90 minutes give 1 hour, 49 hours 2 days.
  const minutes = [0.5, 59, 90, 60 * 49];
  expect(minutes.map((count) => agoText(0, count * 60_000))).toEqual(['不到 1 分钟', '59 分钟', '1 小时', '2 天']);
});
