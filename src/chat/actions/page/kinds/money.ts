import { readNumber } from '../../../../base/data/shared/numbers';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import type { TransactionRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { dayOf, isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import { fewFound, found, meantBy } from '../../shared/matching';
import { type ActionKind, reached } from './kind';
import { changed, listOf, without } from './lists';

const WHAT = '这笔账';

const nameOf = ({ date, category, amount, note }: TransactionRecord): string =>
  [date, category, `¥${amount}`, note].filter(Boolean).join(' · ');

function redraw(): void {
  followUp(() => modules.renderAccountingView?.('today'));
}

function amountOf(value: unknown): number {
  const amount = readNumber(value);
  if (amount === null || amount <= 0) throw new Refusal('金额看不懂');
  return amount;
}

function categoryOf(value: unknown, type: TransactionRecord['type']): string {
  const category = textOf(value);
  const known = modules.getCategories?.()[type];
  if (known && !known.includes(category)) throw new Refusal('账本里没有这个分类');
  return category;
}

function transactionToUpdate(action: ChatAction): TransactionRecord {
  const matches = meantBy(action, 'note_keyword', listOf('transactions'), ({ note }) => note);
  return found(matches, WHAT)[0]!;
}

function changesOf(record: TransactionRecord, action: ChatAction, now: Date): Partial<TransactionRecord> {
  const { new_amount, new_category, new_note, new_date } = action;
  if (![new_amount, new_category, new_note, new_date].some(isPresent)) throw new Refusal('没说要改成什么');
  return {
    date: dayOf(new_date, now, record.date),
    ...(isPresent(new_note) && { note: textOf(new_note) }),
    ...(isPresent(new_amount) && { amount: amountOf(new_amount) }),
    ...(isPresent(new_category) && { category: categoryOf(new_category, record.type) }),
  };
}

/** Those that the action names, and how it does. */
function transactionsToDelete({ id, note, amount, date }: ChatAction, now: Date): [TransactionRecord[], string] {
  const word = trimmedText(note);
  const day = dayOf(date, now, null);
  const value = trimmedText(amount) === '' ? null : amountOf(amount);
  if (!id && !word && !day && value === null) throw new Refusal('没说清楚是哪一笔');
  const matches = listOf('transactions').filter((record) =>
    id
      ? record.id === id
      : textOf(record.note).includes(word) &&
        (!day || record.date === day) &&
        (value === null || record.amount === value),
  );
  return [fewFound(matches, WHAT), [day, value && `¥${value}`, word].filter(Boolean).join(' · ')];
}

export const moneyKinds = {
  add_transaction: {
    label: '记账',
    fields:
      'txn_type（"expense" 支出，"income" 收入）、category（支出选 餐饮、交通、购物、娱乐、医疗、其他；收入选 工资、奖金、兼职、其他）、amount（数字）、date（YYYY-MM-DD）、note（选填）',
    plan({ txn_type = 'expense', category, amount, date, note }, now) {
      if (txn_type !== 'expense' && txn_type !== 'income') throw new Refusal('没说清楚是收入还是支出');
      const value = amountOf(amount);
      const day = dayOf(date, now);
      const name = categoryOf(category, txn_type);
      const words = [txn_type === 'income' ? '收入' : '支出', name, `¥${value}`, day, textOf(note)];
      return {
        line: words.filter(Boolean).join(' · '),
        act() {
          if (!modules.addTransaction?.(txn_type, name, value, day, textOf(note))) throw new Refusal('账没有记上');
          redraw();
        },
      };
    },
  },
  update_transaction: {
    label: '修改账单',
    fields: 'note_keyword（备注里的关键词）、new_amount、new_category、new_note、new_date（后四项改哪项写哪项）',
    plan(action, now) {
      const target = transactionToUpdate(action);
      const changes = changesOf(target, action, now);
      const { amount, category, note, date } = changes;
      return {
        line: [target.note || target.category, amount && `¥${amount}`, category].filter(Boolean).join(' → '),
        details: [
          `原来：${nameOf(target)}`,
          ...(date === target.date ? [] : [`日期改成 ${date}`]),
          ...(note === undefined ? [] : [`备注改成「${note}」`]),
        ],
        act() {
          void keep({ transactions: changed('transactions', [target], changes) });
          redraw();
        },
      };
    },
  },
  delete_transaction: {
    label: '删除账单',
    fields: 'id（优先，精确删一条）；或者 note、amount、date 一起写，三项都对上才删，最多 5 条',
    plan(action, now) {
      const [deleted, named] = transactionsToDelete(action, now);
      return {
        ...reached(deleted.map(nameOf), named, (name) => name),
        act() {
          void keep({ transactions: without('transactions', deleted) });
          redraw();
        },
      };
    },
  },
  set_budget: {
    label: '设置预算',
    fields: 'month（YYYY-MM，不写就是本月）、amount（数字）',
    plan({ month, amount }, now) {
      const value = readNumber(amount);
      if (value === null || value < 0) throw new Refusal('金额看不懂');
      const key = dayOf(month && `${trimmedText(month)}-01`, now).slice(0, 7);
      return {
        line: `${key} 预算 ¥${value}`,
        act() {
          if (!modules.saveBudget) throw new Refusal('预算没有存上');
          void modules.saveBudget(key, value);
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
