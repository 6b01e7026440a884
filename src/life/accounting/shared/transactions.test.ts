/*
 * Checks how pages write sums and how expenses add up by category.
 */
import { expect, test } from 'vitest';
import type { TransactionRecord } from '../../../shell/store/shared/records';
import { statisticsOf, yuan } from './transactions';

// The last amount is a tiny negative number. The sign is chosen after rounding, or it would read
// "-¥0.00".
test.each([
  [1241.3, '¥1,241.30'],
  [-8, '-¥8.00'],
  [0.3 - (0.1 + 0.2), '¥0.00'],
])('%d yuan are %s', (amount, text) => {
  expect(yuan(amount)).toBe(text);
});

test('a synced bill without a category counts as another expense', () => {
  // The empty date does no harm, as the period "all" accepts every record without looking at it.
  const bills = [{ amount: 5 }, { amount: 7, category: '其他' }].map((bill) => ({
    type: 'expense',
    date: '',
    ...bill,
  }));
  const { categoryBreakdown } = statisticsOf(bills as TransactionRecord[], 'all', '');
  expect(categoryBreakdown).toEqual({ 其他: 12 });
});
