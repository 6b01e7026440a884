/*
 * Sums up the current month's transactions for the digest. `monthOfMoney` picks the records of the
 * month in which `records.now` lies, splits them by type, and derives both the totals and the
 * category lists from the same split, so the two agree.
 */
import { monthOf } from '../../../life/accounting/shared/months';
import { amountOf } from '../../../life/accounting/shared/transactions';
import type { TransactionRecord } from '../../../shell/store/shared/records';
import type { UserRecords } from './user-records';

type ByCategory = [category: string, sum: number][];

/** This month in the bookkeeping; categories by sum, the largest first. */
export interface MonthOfMoney {
  records: TransactionRecord[];
  income: number;
  expense: number;
  incomes: ByCategory;
  expenses: ByCategory;
}

/**
 * An empty category shares one sum with records filed under 其他.
 */
export const categoryOf = ({ category }: TransactionRecord): string => category || '其他';

export const total = (records: readonly TransactionRecord[]): number =>
  records.reduce((sum, record) => sum + amountOf(record), 0);

export function monthOfMoney(records: UserRecords): MonthOfMoney {
  const month = monthOf(records.now);
  // `String` keeps a record without a date from throwing: "undefined" begins with no month.
  const all = records.list('transactions').filter(({ date }) => String(date).startsWith(month));
  const ofType = (wanted: TransactionRecord['type']): TransactionRecord[] => all.filter(({ type }) => type === wanted);
  return {
    records: all,
    income: total(ofType('income')),
    expense: total(ofType('expense')),
    incomes: byCategory(ofType('income')),
    expenses: byCategory(ofType('expense')),
  };
}

function byCategory(records: readonly TransactionRecord[]): ByCategory {
  const sums = new Map<string, number>();
  for (const record of records) sums.set(categoryOf(record), (sums.get(categoryOf(record)) ?? 0) + amountOf(record));
  // Expenses of 20 and 10 for food and 5 for travel give food 30, then travel 5. Equal sums stay
  // in the order first met.
  return [...sums].sort(([, a], [, b]) => b - a);
}
