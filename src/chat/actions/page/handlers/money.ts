/*
 * Books, changes and deletes transactions and sets monthly budgets from chat actions. Updates and
 * deletions first select stored records, by id if there is one and otherwise by what the action
 * says of them, and the forecasts use the same selection to describe the result. Input is checked
 * before anything is written, so a refused action leaves the records as they were. The accounting
 * view is redrawn after a transaction changes.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import { readNumber } from '../../../../base/data/shared/numbers';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import type { TransactionRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { dayOf, isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import { fewFound, found, namedBy } from '../../shared/matching';
import type { ForecastsOf, HandlersOf } from './handler';
import { changeRecords, listOf, removeRecords } from './lists';

const WHAT = '这笔账';

/**
 * Empty parts are dropped with their separator: without a note it reads like "2024-05-03 · 餐饮 ·
 * ¥18".
 */
const nameOf = ({ date, category, amount, note }: TransactionRecord): string =>
  [date, category, `¥${amount}`, note].filter(Boolean).join(' · ');

function redraw(): void {
  followUp(() => modules.renderAccountingView?.('today'));
}

/**
 * An id takes precedence; `note_keyword` is consulted only without one. Exactly one record is
 * used, so the result rests on `found` refusing an empty selection.
 */
function transactionToUpdate(action: ChatAction): TransactionRecord {
  const records = listOf('transactions');
  const matches = action.id
    ? records.filter(({ id }) => id === action.id)
    : namedBy(action, 'note_keyword', records, ({ note }) => note);
  return found(matches, WHAT)[0]!;
}

function transactionsToDelete({ id, note, amount, date }: ChatAction): TransactionRecord[] {
  const word = trimmedText(note);
  const day = trimmedText(date);
  const hasAmount = trimmedText(amount) !== '';
  // At least one criterion is required, because with none the filter below would match every
  // transaction.
  if (!id && !word && !day && !hasAmount) throw new Refusal('没说清楚是哪一笔');
  // Without an id all given criteria must hold together: note "咖啡" with amount 18 selects only
  // records that meet both. A missing note is the empty text, which every note includes. An amount
  // that can't be read becomes null and equals no record's amount.
  const matches = listOf('transactions').filter((record) =>
    id
      ? record.id === id
      : textOf(record.note).includes(word) &&
        (!day || record.date === day) &&
        (!hasAmount || record.amount === readNumber(amount)),
  );
  return fewFound(matches, WHAT);
}

/**
 * Builds the changes without writing them, so the handler and the forecast can both use it, and
 * both fail on the same bad input.
 */
function changesOf(record: TransactionRecord, action: ChatAction): Partial<TransactionRecord> {
  const { new_amount, new_category, new_note, new_date } = action;
  if (![new_amount, new_category, new_note, new_date].some(isPresent)) throw new Refusal('没说要改成什么');
  // The date is always among the changes; without a new one the record's own serves as the
  // default.
  const changes: Partial<TransactionRecord> = { date: dayOf(new_date, record.date) };
  if (isPresent(new_note)) changes.note = textOf(new_note);
  if (isPresent(new_amount)) changes.amount = amountOf(new_amount);
  if (isPresent(new_category)) {
    changes.category = textOf(new_category);
    // Categories belong to a type, so the new one is checked against those of the record's type,
    // which an update doesn't change. Where no list is available the check is skipped.
    const known = modules.getCategories?.()[record.type];
    if (known && !known.includes(changes.category)) throw new Refusal('账本里没有这个分类');
  }
  return changes;
}

function amountOf(value: unknown): number {
  const amount = readNumber(value);
  // Zero is refused for a transaction, whereas `set_budget` accepts it.
  if (amount === null || amount <= 0) throw new Refusal('金额不对');
  return amount;
}

type MoneyAction = 'add_transaction' | 'update_transaction' | 'delete_transaction' | 'set_budget';

export const moneyHandlers: HandlersOf<MoneyAction> = {
  add_transaction({ txn_type, category, amount, date, note }) {
    // Without a type it is booked as an expense.
    const type = (txn_type || 'expense') as TransactionRecord['type'];
    const value = amountOf(amount);
    const day = dayOf(date, localDateStr());
    if (!modules.addTransaction?.(type, textOf(category), value, day, textOf(note)))
      throw new Refusal('账本里没有这个分类');
    redraw();
  },
  update_transaction(action) {
    const target = transactionToUpdate(action);
    // `changesOf` is evaluated before `changeRecords` starts, so a refusal there comes ahead of
    // any write.
    changeRecords('transactions', [target], changesOf(target, action));
    redraw();
  },
  delete_transaction(action) {
    removeRecords('transactions', transactionsToDelete(action));
    redraw();
  },
  set_budget({ month, amount }) {
    const value = readNumber(amount);
    if (value === null || value < 0) throw new Refusal('金额不对');
    // Without a month the current one is taken: the first 7 characters of "2024-05-03" give
    // "2024-05".
    const key = trimmedText(month) || localDateStr().slice(0, 7);
    // The result is dropped: the call only checks the month, as its first day, before it becomes a
    // key.
    dayOf(`${key}-01`, null);
    // Budgets of other months are carried over; the same month is overwritten.
    void Store.save('budgets', { ...Store.load('budgets'), [key]: value });
  },
};

export const moneyForecasts: ForecastsOf<MoneyAction> = {
  update_transaction(action) {
    const target = transactionToUpdate(action);
    // Lays the changes over the record to see it as it will be. Date and note get a line only if
    // they differ from before, otherwise an empty one.
    const { date, note } = { ...target, ...changesOf(target, action) };
    // A record without a note is named by its category.
    return {
      fields: { note_keyword: target.note || target.category },
      lines: [
        `原来：${nameOf(target)}`,
        date === target.date ? '' : `日期改成 ${date}`,
        note === target.note ? '' : `备注改成「${note}」`,
      ],
    };
  },
  delete_transaction(action) {
    const [first, ...others] = transactionsToDelete(action);
    // Several records are listed one per line; a single one fills the fields of the action
    // instead.
    if (others.length > 0) return { lines: [first!, ...others].map(nameOf) };
    const { date, category, amount, note } = first!;
    return { fields: { date, category, amount, note } };
  },
};
