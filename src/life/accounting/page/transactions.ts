/*
 * Books, edits and removes transactions and the user's own categories, and derives statistics and
 * milestones from the stored list. A change loads the current list, builds a new one and hands it
 * to keep or discard without waiting for the outcome. What must follow a booking or a deletion
 * travels along as a callback. Statistics are cached under the list object itself, so a stored
 * list must be replaced, not changed in place.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { localDateStr } from '../../../base/data/shared/dates';
import { monthOf } from '../../../base/data/shared/days';
import { runUpTo } from '../../../base/data/shared/days-in-a-row';
import { timedId } from '../../../base/data/shared/ids';
import { readQuantity } from '../../../base/data/shared/quantities';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { discard } from '../../../shell/recycle/page/trash';
import { type Changes, keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { inKeyOrder } from '../../../shell/store/shared/order';
import type { CustomCategory, Day, TransactionRecord } from '../../../shell/store/shared/records';
import { categoriesOf, isTransactionType, PRESET_CATEGORIES, type TransactionType } from '../shared/categories';
import { amountOf, type Period, type PeriodStatistics, plainYuan, statisticsOf } from '../shared/transactions';

const STREAK_REWARD_DAYS = 7;

interface IntakeOptions {
  id?: string;
  source?: string;
  dedupKey?: string;
}

/** The stored list itself. */
export function getTransactions(): TransactionRecord[] {
  return Store.load('transactions') ?? [];
}

const withOrder = (records: TransactionRecord[]) => ({ transactions: inKeyOrder('transactions', records) });

export function findTransaction(id: string): TransactionRecord | undefined {
  return getTransactions().find((record) => record.id === id);
}

/** Automatic intake looks here first: `addTransaction` stores repeated deliveries as they come. */
export function findTransactionByDedupKey(dedupKey: string): TransactionRecord | null {
  // An undefined key would equal the missing dedupKey of the first record that has none.
  if (typeof dedupKey !== 'string' || !dedupKey) return null;
  return getTransactions().find((record) => record.dedupKey === dedupKey) ?? null;
}

function readAmount(amount: unknown): number | null {
  // || turns 0 into null as well, so an amount of 0 is refused like an unreadable one.
  return readQuantity(amount, { unit: '元' }).value || null;
}

/** False: refused. */
export function addTransaction(
  type: TransactionType,
  category: string,
  amount: number | string,
  date: Day,
  note = '',
  options: IntakeOptions | null = null,
): TransactionRecord | false {
  const value = readAmount(amount);
  // The type is tested before it serves as an index: for an unknown one getCategories()[type]
  // would be undefined and includes would throw.
  if (!date || value === null || !isTransactionType(type) || !getCategories()[type].includes(category)) return false;
  const record = attempt('添加账单', () => {
    const records = getTransactions();
    const created = newTransaction(records, { type, category, amount: value, date, note }, options);
    // reportBooking goes along as a callback because the milestones read the stored list again and
    // would miss this record before it is written.
    void keep(withOrder([...records, created]), () => reportBooking(created));
    return created;
  });
  return record ?? false;
}

function reportBooking({ id, type, category, amount }: TransactionRecord): void {
  // deleteTransaction passes the same pair, 'transaction' and id, to invalidateEventsBySource; the
  // two calls have to stay in step.
  followUp(() => modules.LifeSim?.addEvent('transaction', id, { category, amount }));
  followUp(checkAccountingMilestones);
  followUp(() => modules.PetBus?.emit('txn_added', { type, amount }));
}

function newTransaction(
  records: readonly TransactionRecord[],
  fields: Pick<TransactionRecord, 'type' | 'category' | 'amount' | 'date' | 'note'>,
  options: IntakeOptions | null,
): TransactionRecord {
  const timestamp = Date.now();
  const id = options?.id ?? timedId('txn_', timestamp, (taken) => records.some((record) => record.id === taken));
  const record: TransactionRecord = { id, ...fields, timestamp };
  // Each is stored only as a non-empty string; otherwise the new record has no such field at all.
  const { source, dedupKey } = options ?? {};
  if (source && typeof source === 'string') record.source = source as TransactionRecord['source'];
  if (dedupKey && typeof dedupKey === 'string') record.dedupKey = dedupKey;
  return record;
}

export function updateTransaction(
  id: string,
  type: TransactionType,
  category: string,
  amount: number | string,
  date: Day,
  note: string,
): TransactionRecord | false {
  const old = findTransaction(id);
  const value = readAmount(amount);
  if (!old || value === null) return false;
  // Spreading old first keeps its id, timestamp, source and dedupKey, so an edited record is still
  // found by its key.
  const updated = { ...old, type, category, amount: value, date, note, updatedAt: Date.now() };
  const saved = attempt('更新账单', () => {
    // Compares by identity, which relies on Store.load giving the same objects here as in
    // findTransaction above.
    void keep(withOrder(getTransactions().map((record) => (record === old ? updated : record))));
    return updated;
  });
  return saved ?? false;
}

/** Into the recycle bin. */
export function deleteTransaction(id: string): boolean {
  const removed = findTransaction(id);
  if (!removed) return false;
  const entry = { type: 'transaction', item: removed, label: trashLabel(removed) } as const;
  const rest = getTransactions().filter((record) => record.id !== id);
  void discard([entry], { transactions: rest }, () => modules.LifeSim?.invalidateEventsBySource('transaction', id));
  return true;
}

function trashLabel(record: TransactionRecord): string {
  const sign = record.type === 'income' ? '+' : '-';
  return `${record.date} ${record.category ?? ''} ${sign}${plainYuan(amountOf(record))}`;
}

/** By list and period: every change of the stored list makes a new list, whoever writes it. */
const statistics = new WeakMap<readonly TransactionRecord[], Map<string, PeriodStatistics>>();

/** The same object until the list changes: read only. */
export function getStatistics(period: Period): PeriodStatistics {
  const records = getTransactions();
  const today = localDateStr();
  const known = statistics.get(records) ?? new Map<string, PeriodStatistics>();
  statistics.set(records, known);
  // The date stands in for 'today', so a page left open past midnight doesn't get yesterday's
  // totals for the same list.
  const key = period === 'today' ? today : period;
  const result = known.get(key) ?? attempt('统计数据', () => statisticsOf(records, period, today));
  // A failed calculation gives zeros but isn't cached, so the next call tries again.
  if (!result) return { income: 0, expense: 0, balance: 0, categoryBreakdown: {} };
  known.set(key, result);
  return result;
}

function checkAccountingMilestones(): void {
  const { LifeSim } = modules;
  if (!LifeSim) return;
  const today = localDateStr();
  const month = monthOf(today);
  const { balance } = getStatistics(`month-${month}`);
  // The id holds the month, so later bookings in that month name the same event again.
  if (balance > 0) LifeSim.addEvent('monthly-positive', `monthly-positive-${month}`, { month });
  const days = new Set(getTransactions().map(({ date }) => date));
  // A single record dated after today sets the streak to 0.
  const isAhead = [...days].some((day) => day > today);
  const streak = isAhead ? 0 : runUpTo(today, days);
  // 0 % 7 is 0 too, hence the first test. A streak of 14 is rewarded, one of 15 isn't, as 15 % 7
  // is 1.
  if (streak > 0 && streak % STREAK_REWARD_DAYS === 0)
    LifeSim.addEvent('accounting-streak-7', `accounting-streak-${today}`, { streak });
}

/** What a transaction of each type may be booked under. */
export function getCategories(): Record<TransactionType, string[]> {
  const custom = Store.load('customCategories', []);
  return { expense: categoriesOf('expense', custom), income: categoriesOf('income', custom) };
}

/** False: refused. */
export function addCustomCategory(type: TransactionType, name: string): boolean {
  // Names are unique within a type: 餐饮, a preset expense, is refused there but can be added as
  // income.
  if (!name || !isTransactionType(type) || getCategories()[type].includes(name)) return false;
  void keep({ customCategories: [...Store.load('customCategories', []), { type, name }] });
  return true;
}

/** Records that use the category keep it. */
export function removeCustomCategory(type: TransactionType, name: string): boolean {
  if (!isTransactionType(type) || PRESET_CATEGORIES[type].includes(name)) return false;
  const categories = Store.load('customCategories', []);
  // An entry goes only if both type and name match, so the same name under the other type stays.
  const left = categories.filter((category) => category.type !== type || category.name !== name);
  // Equal lengths mean that nothing matched; without this test the bin would get a category that
  // wasn't in the list.
  if (left.length === categories.length) return false;
  void discard([{ type: 'category', item: { type, name }, label: name }], { customCategories: left });
  return true;
}

/** What to save to have a deleted category back. */
export function restoredCategory(category: CustomCategory): Changes {
  // An equal entry is left out first, so restoring a category that was added again meanwhile makes
  // no duplicate; it moves to the end of the list. Saving is left to the caller.
  const others = Store.load('customCategories', []).filter(
    ({ type, name }) => type !== category.type || name !== category.name,
  );
  return { customCategories: [...others, category] };
}
