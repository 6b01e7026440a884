import { roundTo } from '../../../base/data/shared/numbers';
import { readNumber } from '../../../base/data/shared/quantities';
import type { Day, TransactionRecord } from '../../../shell/store/shared/records';

/** "today", "month-YYYY-MM" or "year-YYYY"; any other text means all records. */
export type Period = string;

export interface PeriodStatistics {
  income: number;
  expense: number;
  balance: number;
  /** Expenses by category, not rounded, in order of first appearance. */
  categoryBreakdown: Record<string, number>;
}

/** Imported and synced records may hold an amount that is no number. */
export function amountOf(record: TransactionRecord): number {
  return readNumber(record.amount) ?? 0;
}

/** Synced records may lack theirs. */
export const categoryOf = ({ category }: TransactionRecord): string => category || '其他';

/** As models read it, and labels that are stored: "¥1241.30", "-¥8.00". */
export function plainYuan(amount: number): string {
  const rounded = roundTo(amount, 2);
  return `${rounded < 0 ? '-' : ''}¥${Math.abs(rounded).toFixed(2)}`;
}

/** How pages write a sum: "¥1,240,064.84", "-¥8.00". */
export const yuan = (amount: number): string => plainYuan(amount).replace(/\d(?=(?:\d{3})+\.)/g, '$&,');

/** Whether a record's date lies in the period. */
export function periodTest(period: Period, today: Day): (date: Day) => boolean {
  if (period === 'today') return (date) => date === today;
  const prefix = /^(?:month|year)-(.+)$/.exec(period)?.[1];
  return prefix ? (date) => date.startsWith(prefix) : () => true;
}

/** Throws for a month or a year when a record has no date. */
export function statisticsOf(records: readonly TransactionRecord[], period: Period, today: Day): PeriodStatistics {
  const totals = { income: 0, expense: 0 };
  // A map: a category may be named "__proto__".
  const categories = new Map<string, number>();
  const isInPeriod = periodTest(period, today);
  for (const record of records) {
    if (!isInPeriod(record.date)) continue;
    const amount = amountOf(record);
    if (record.type === 'income') totals.income += amount;
    if (record.type !== 'expense') continue;
    totals.expense += amount;
    categories.set(categoryOf(record), (categories.get(categoryOf(record)) ?? 0) + amount);
  }
  return {
    income: roundTo(totals.income, 2),
    expense: roundTo(totals.expense, 2),
    balance: roundTo(totals.income - totals.expense, 2),
    categoryBreakdown: Object.fromEntries(categories),
  };
}
