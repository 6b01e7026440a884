/*
 * Checks the next due day of each kind of rule, including rules and days that give none.
 */
import { expect, test } from 'vitest';
import type { RepeatRule } from '../../../shell/store/shared/records';
import { calcNextDueDate } from './due-days';

// January 31 plus one month is cut to February's last day, 28 or 29. A missing interval counts as
// 1. 99,999 months lead beyond the year 9999, which is no valid day here.
test.each([
  ['2025-01-31', { type: 'monthly', interval: 1 }, '2025-02-28'],
  ['2024-01-31', { type: 'monthly', interval: 1 }, '2024-02-29'],
  ['2025-03-31', { type: 'monthly', interval: 2 }, '2025-05-31'],
  ['2025-11-30', { type: 'monthly', interval: 3 }, '2026-02-28'],
  ['2025-06-30', { type: 'weekly', interval: 2 }, '2025-07-14'],
  ['2025-12-31', { type: 'daily', interval: 1 }, '2026-01-01'],
  ['2025-12-31', { type: 'daily' }, '2026-01-01'],
  ['2025-12-31', { type: 'yearly', interval: 1 }, null],
  ['2025-12-31', { type: 'daily', interval: 99_999_999_999 }, null],
  ['2025-12-31', { type: 'monthly', interval: 99_999 }, null],
  ['下周', { type: 'daily', interval: 1 }, null],
] as [string, RepeatRule, string | null][])('after %s with %o comes %s', (due, repeat, next) => {
  expect(calcNextDueDate(due, repeat)).toBe(next);
});
