/*
 * Tests how transactions are booked, changed, deleted and counted, together with the store they
 * are kept in. Before each test the lists are emptied, the clock is set to the evening of
 * 2026-03-11, and a mock stands in for the growth engine. The clock moves only when a test sets
 * it, so ids, the meaning of today and streaks come out the same in each run. Where a test looks
 * at what follows a booking, it awaits the kept promise from keeping.
 */
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { TransactionRecord } from '../../../shell/store/shared/records';
import {
  addCustomCategory,
  addTransaction,
  deleteTransaction,
  findTransactionByDedupKey,
  getStatistics,
  getTransactions,
  removeCustomCategory,
  updateTransaction,
} from './transactions';

const addEvent = vi.fn(() => []);

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-11T20:00:00') });
  // The store outlives a single test, so records, categories and the bin would otherwise leak into
  // the next one.
  for (const key of ['transactions', 'customCategories', 'trash'] as const) void Store.save(key, []);
  modules.LifeSim = { addEvent, invalidateEventsBySource: () => {} } as unknown as typeof modules.LifeSim;
  addEvent.mockClear();
  // Vitest runs a function returned from beforeEach after the test, which gives back the real
  // clock and the spied methods.
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

const book = (date: string, amount: number | string = 10, type: TransactionRecord['type'] = 'expense') =>
  addTransaction(type, '其他', amount, date);
/**
 * Each booking reports an event of its own, whose arguments begin with "transaction"; what remains
 * are the milestones.
 */
const milestones = () =>
  addEvent.mock.calls.map((call) => call.join()).filter((call) => !call.startsWith('transaction'));

test.each([
  ['12.5元', 12.5],
  ['1,200', 1200],
  [1e-3, 0.001],
  ['abc', null],
  ['1e999', null],
  [Number.POSITIVE_INFINITY, null],
  [0, null],
  [-5, null],
])('an amount of %s is stored as %s', (amount, stored) => {
  expect(book('2026-03-11', amount)).toEqual(stored === null ? false : expect.objectContaining({ amount: stored }));
  expect(getTransactions()).toHaveLength(stored === null ? 0 : 1);
});

test('a category belongs to its type, unless the user adds it to the other', () => {
  // This name is offered for income alone, so an expense may use it only after it was added there.
  expect(addTransaction('expense', '工资', 5, '2026-03-11')).toBe(false);
  expect(addCustomCategory('expense', '工资')).toBe(true);
  expect(addTransaction('expense', '工资', 5, '2026-03-11')).toMatchObject({ category: '工资' });
  // Both are refused as taken: one was added a moment ago, the other is a preset. A preset cannot
  // be removed either, as the next line shows.
  expect([addCustomCategory('expense', '工资'), addCustomCategory('expense', '餐饮')]).toEqual([false, false]);
  expect([removeCustomCategory('expense', '餐饮'), removeCustomCategory('expense', '工资')]).toEqual([false, true]);
});

test('records stand newest date first, with ids of their own even within one millisecond', () => {
  // With the clock standing still, two equal draws would give both records the same id; the later
  // 0.6 lets the second one differ.
  vi.spyOn(Math, 'random').mockReturnValueOnce(0.5).mockReturnValueOnce(0.5).mockReturnValue(0.6);
  const [first, second] = [book('2026-03-01'), book('2026-03-05')] as TransactionRecord[];
  expect(first!.id).not.toBe(second!.id);
  // The new date moves the record from behind 2026-03-05 to the front, and the amount given as
  // text is stored as a number.
  updateTransaction(first!.id, 'income', '工资', '99', '2026-03-09', '补发');
  expect(getTransactions()).toMatchObject([{ id: first!.id, type: 'income', amount: 99 }, { id: second!.id }]);
  expect(updateTransaction('txn_0_0', 'income', '工资', 1, '2026-03-09', '')).toBe(false);
});

test('what follows a booking or a deletion may fail without undoing it or losing the record', async () => {
  const fail = (): never => {
    throw new Error('growth engine');
  };
  modules.LifeSim = { addEvent: fail, invalidateEventsBySource: fail } as unknown as typeof modules.LifeSim;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const booked = keeping(() => addTransaction('income', '工资', 5000, '2026-03-01'));
  const record = booked.answer as TransactionRecord;
  expect(record).toMatchObject({ amount: 5000 });
  const deleted = keeping(() => deleteTransaction(record.id));
  // The engine throws on both occasions, yet both calls answer as usual and both changes are kept.
  expect([deleted.answer, await booked.kept, await deleted.kept]).toEqual([true, true, true]);
  expect(getTransactions()).toEqual([]);
  expect(Store.load('trash')).toMatchObject([
    { type: 'transaction', item: record, label: '2026-03-01 工资 +¥5000.00' },
  ]);
  expect(deleteTransaction(record.id)).toBe(false);
});

test('a stored amount that is no number counts as 0', () => {
  const { id } = book('2026-03-11') as TransactionRecord;
  // Written past addTransaction, which would refuse such an amount.
  void Store.save('transactions', [{ ...getTransactions()[0]!, amount: null as never }]);
  expect(getStatistics('month-2026-03').expense).toBe(0);
  deleteTransaction(id);
  expect(Store.load('trash')).toMatchObject([{ label: '2026-03-11 其他 -¥0.00' }]);
});

test('automatic intake finds what it has stored before', () => {
  addTransaction('expense', '餐饮', 8, '2026-03-11', '', { source: 'bill-import', dedupKey: 'wx:1' });
  expect(findTransactionByDedupKey('wx:1')).toMatchObject({ source: 'bill-import', amount: 8 });
  // An empty key must match nothing, or records without a key would pass for duplicates of each
  // other.
  expect(findTransactionByDedupKey('')).toBeNull();
  expect(addTransaction('expense', '餐饮', 8, '2026-03-11', '', { source: '', dedupKey: '' })).not.toHaveProperty(
    'source',
  );
});

test('statistics follow every change of the list, also those written by others', () => {
  // On a plain object, assigning to this name sets the prototype and adds no entry, so the
  // breakdown has to treat it as an ordinary key.
  addCustomCategory('expense', '__proto__');
  book('2026-03-02', 0.1, 'income');
  book('2026-03-03', 0.2, 'income');
  addTransaction('expense', '__proto__', 3, '2026-03-03');
  book('2026-02-03', 7);
  const march = getStatistics('month-2026-03');
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so this holds only if the sums are
  // rounded.
  expect(march).toMatchObject({ income: 0.3, expense: 3, balance: -2.7 });
  expect(Object.entries(march.categoryBreakdown)).toEqual([['__proto__', 3]]);
  // The very same object comes back while the list is unchanged, so the figures are not added up
  // again.
  expect(getStatistics('month-2026-03')).toBe(march);
  // Newest stands first, so the last record is the 7 of February: March falls to 0 and the year
  // keeps 7.
  void Store.save('transactions', getTransactions().slice(-1));
  expect(getStatistics('month-2026-03').income).toBe(0);
  expect(getStatistics('year-2026').expense).toBe(7);
});

test('today is counted anew after midnight', () => {
  book('2026-03-11', 4);
  expect(getStatistics('today').expense).toBe(4);
  // The list has not changed, only the day, so a remembered result for today must not be used
  // again.
  vi.setSystemTime(new Date('2026-03-12T00:01:00'));
  expect(getStatistics('today').expense).toBe(0);
});

test('a positive month and seven days in a row feed the growth engine', async () => {
  // Six days of expenses give neither milestone: the month is negative and the row is one day
  // short.
  for (let day = 5; day <= 10; day++) await keeping(() => book(`2026-03-${String(day).padStart(2, '0')}`)).kept;
  expect(milestones()).toEqual([]);
  // An income of 100 against 60 of expenses turns the month positive, and the same booking makes
  // the seventh day in a row.
  await keeping(() => book('2026-03-11', 100, 'income')).kept;
  expect(milestones().map((call) => call.split(',')[1])).toEqual([
    'monthly-positive-2026-03',
    'accounting-streak-2026-03-11',
  ]);
  addEvent.mockClear();
  await keeping(() => book('2026-03-12')).kept;
  // The month is still positive with 100 against 70 and is reported again, while an eighth day in
  // a row brings no further streak.
  expect(milestones().map((call) => call.split(',')[0])).toEqual(['monthly-positive']);
});
