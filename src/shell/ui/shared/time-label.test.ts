/*
 * Checks formatTime against a fixed now, half past midnight on New Year's Day, when yesterday
 * still lies in another year.
 */
import { expect, test } from 'vitest';
import { formatTime } from './time-label';

const now = new Date(2026, 0, 1, 0, 30);

test.each([
  [new Date(2026, 0, 1, 0, 5), '00:05'],
  [new Date(2025, 11, 31, 23, 59), '昨天 23:59'],
  [new Date(2025, 2, 5, 8, 7), '2025年3月5日 08:07'],
  [new Date(2026, 5, 5, 8, 7), '6月5日 08:07'],
])('%s reads %s', (date, label) => {
  expect(formatTime(date.getTime(), now)).toBe(label);
});
