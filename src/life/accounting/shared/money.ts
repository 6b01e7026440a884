/*
 * Sums up records that the caller has already picked: totals by type, sums by category and the
 * expenses by size.
 */
import type { TransactionRecord } from '../../../shell/store/shared/records';
import { amountOf, categoryOf, statisticsOf } from './transactions';

interface CategorySum {
  category: string;
  sum: number;
  count: number;
}

/** Some days in the bookkeeping; categories by sum, the largest first. */
export interface Money {
  income: number;
  expense: number;
  incomes: CategorySum[];
  expenses: CategorySum[];
  /** The largest first. */
  spent: TransactionRecord[];
}

export function moneyOf(records: readonly TransactionRecord[]): Money {
  const { income, expense } = statisticsOf(records, 'all', '');
  // filter makes a new array each time, so the sort below leaves the caller's records in their
  // order.
  const ofType = (wanted: TransactionRecord['type']): TransactionRecord[] =>
    records.filter(({ type }) => type === wanted);
  return {
    income,
    expense,
    incomes: byCategory(ofType('income')),
    expenses: byCategory(ofType('expense')),
    spent: ofType('expense').sort((a, b) => amountOf(b) - amountOf(a)),
  };
}

function byCategory(records: readonly TransactionRecord[]): CategorySum[] {
  const sums = new Map<string, CategorySum>();
  for (const record of records) {
    const category = categoryOf(record);
    // 12 and then 8 under one category give a sum of 20 and a count of 2.
    const { sum, count } = sums.get(category) ?? { sum: 0, count: 0 };
    sums.set(category, { category, sum: sum + amountOf(record), count: count + 1 });
  }
  // Equal sums stay in the order in which their categories first appeared, as sort is stable.
  return [...sums.values()].sort((a, b) => b.sum - a.sum);
}
