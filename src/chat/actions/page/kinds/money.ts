/*
 * Turns what a model asks of the ledger into plans: bills to add, update or delete, and a month's
 * budget to set. A `plan` reads the action's fields, looks up the bills that are meant and throws
 * `Unclear` or `Refusal` when it can't go on; it writes nothing. It returns the texts to show
 * together with an `act` that does the writing later, through functions in `modules`. These
 * functions may be absent, so an `act` checks for that and refuses instead of passing over it. The
 * type of a bill has to be known before its category, since incomes and expenses have separate
 * lists.
 */
import { addDays, localDateStr } from '../../../../base/data/shared/dates';
import { dayText, monthText } from '../../../../base/data/shared/day-names';
import { budgetOf } from '../../../../life/accounting/shared/budgets';
import { PRESET_CATEGORIES, type TransactionType } from '../../../../life/accounting/shared/categories';
import { amountOf, yuan } from '../../../../life/accounting/shared/transactions';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import type { TransactionRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import {
  dayOf,
  daysOf,
  keyNamed,
  knownDayOf,
  moneyOf,
  newText,
  Refusal,
  saidIn,
  trimmedText,
  Unclear,
} from '../../shared/fields';
import { fewFound, identified, MAX_DELETED, namedWith, oneFound, someFound } from '../../shared/matching';
import { type ActionKind, before, type Plan, reached, spoken, targetsOf } from './kind';
import { isMade, listOf, realChanges } from './lists';

const WHAT = '这笔账';
/** Of those that the user's words may mean. */
const MOST_LISTED = 10;

/**
 * Empty parts drop out, so a bill without a note ends with its amount and has no trailing dot.
 */
const nameOf = (record: TransactionRecord): string =>
  [dayText(record.date), record.category, yuan(amountOf(record)), record.note].filter(Boolean).join(' · ');
/** As the model is told of it. */
const wordOf = ({ note, category }: TransactionRecord): string => note || category;

/**
 * Runs after a bill was written, and draws nothing where no accounting view is there to be called.
 */
function redraw(): void {
  followUp(() => modules.renderAccountingView?.('today'));
}

/**
 * The keys are what bills store, the values what the user reads; `keyNamed` leads from a said type
 * back to a key.
 */
const TYPES = { expense: '支出', income: '收入' };

/** What isn't said follows from the category: only incomes have "工资". */
function typeOf({ txn_type, category }: ChatAction): TransactionType {
  // Two answers: whether the category is among the incomes, and whether it is among the expenses.
  const isIncome = [categoriesOf('income'), categoriesOf('expense')].map((names) =>
    names.includes(trimmedText(category)),
  );
  // A category in both lists, or in neither, makes an expense: "工资" found only among the incomes
  // gives [true, false] and so income, while an unknown word gives [false, false] and so expense.
  if (!saidIn(txn_type)) return isIncome[0] && !isIncome[1] ? 'income' : 'expense';
  const type = keyNamed(TYPES, txn_type);
  if (!type) throw new Unclear('没说清楚是收入还是支出');
  return type;
}

/**
 * A bill of 0 is refused. The budget reads its amount with `moneyOf` directly, because 0 means
 * something there.
 */
function priceOf(value: unknown): number {
  const amount = moneyOf(value);
  if (amount === 0) throw new Unclear('没说是多少钱');
  return amount;
}

/** The user's own categories, too. */
const categoriesOf = (type: TransactionType): readonly string[] =>
  modules.getCategories?.()[type] ?? PRESET_CATEGORIES[type];

/**
 * Where a new bill goes when its category isn't in the list for its type.
 */
const OTHERS = '其他';

/**
 * Only a whole name matches, apart from white space around it. undefined makes a new bill fall
 * back to `OTHERS` and leaves the category of an existing one alone.
 */
const categoryOf = (value: unknown, type: TransactionType): string | undefined =>
  categoriesOf(type).find((category) => category === trimmedText(value));

/** What is told of a category that a model has made up; nothing for any other. */
const leftOutOf = (category: unknown, type: TransactionType, instead: string): string[] =>
  saidIn(category) && !categoryOf(category, type) ? [`账本里没有「${trimmedText(category)}」这一类，${instead}`] : [];

/**
 * "午饭改成 25" is about today's, or yesterday's; of older ones the user says which. One whose note is that very word is no
 * likelier than the others.
 */
function transactionToUpdate(action: ChatAction, now: Date): TransactionRecord {
  // Bills known by their identity come first; date and keyword are read only when there are none
  // of that sort to go by.
  const known = identified(action, listOf('transactions'));
  if (known) return oneFound(known, WHAT, nameOf);
  const day = knownDayOf(action.date, now);
  // Without a day, bills of every date stay in.
  const ofDay = listOf('transactions').filter(({ date }) => !day || date === day);
  // A date alone is enough to choose by. As soon as a keyword is said too, it has to match among
  // the bills of that day.
  const isDayEnough = day !== null && !saidIn(action.note_keyword);
  const meant = isDayEnough ? ofDay : namedWith(action.note_keyword, ofDay, wordOf);
  // The cut keeps the front of the list, so this relies on newer bills standing first; the date
  // test below looks at the first bill only.
  const newest = meant.slice(0, MOST_LISTED);
  // Days written as YYYY-MM-DD compare correctly as strings. If today is the 10th, a first bill of
  // the 9th passes and one of the 8th doesn't; with no bill at all, the empty string is less than
  // any day.
  return oneFound(newest, WHAT, nameOf, (newest[0]?.date ?? '') >= localDateStr(addDays(now, -1)));
}

/**
 * What differs from the stored bill. undefined stands for "not said" throughout, and `realChanges`
 * drops it.
 */
function changesOf(record: TransactionRecord, action: ChatAction, now: Date): Partial<TransactionRecord> {
  // A null day has to become undefined below, or it would count as a change and wipe the date.
  const { new_amount, new_category, new_note, new_date } = action;
  const changes = {
    date: knownDayOf(new_date, now) ?? undefined,
    note: newText(new_note),
    amount: trimmedText(new_amount) ? priceOf(new_amount) : undefined,
    category: categoryOf(new_category, record.type),
  };
  // At most one text comes back, and only for a category that was said but isn't in the list.
  const [unknown] = leftOutOf(new_category, record.type, '没有改');
  // If the unknown category was all that was asked, the refusal names it; `realChanges` would only
  // say that no change was given. With another change beside it the plan goes on, and the category
  // is reported as left out.
  if (unknown && Object.values(changes).every((change) => change === undefined)) throw new Refusal(unknown);
  return realChanges(record, changes);
}

/** Those that the action names, and how it does. */
function transactionsToDelete(action: ChatAction, now: Date): [TransactionRecord[], string] {
  const word = trimmedText(action.note);
  const day = knownDayOf(action.date, now);
  // An amount of 0 becomes null and so doesn't narrow the search, as if none had been said.
  const value = saidIn(action.amount) ? moneyOf(action.amount) || null : null;
  // Of a bill with a note the model hasn't seen these, and guesses them.
  const kind = !word && saidIn(action.txn_type) && typeOf(action);
  // false when there is a note to go by, otherwise the category as it was said.
  const group = !word && saidIn(action.category);
  const known = identified(action, listOf('transactions'));
  // The criteria in words, for the card. It is empty when nothing usable was said, which the next
  // two checks depend on.
  const named = [day && dayText(day), kind && TYPES[kind], group, value && yuan(value), word]
    .filter(Boolean)
    .join(' · ');
  // An id that finds nothing ends here when no criterion came with it. With criteria, the search
  // below still gets its chance.
  if (known || (action.id && !named)) return [someFound(known ?? [], WHAT), named];
  if (!named) throw new Unclear('没说清楚是哪一笔');
  // What was said must match in full, and what wasn't said lets every bill through: the 9th and 25
  // find only bills of 25 on the 9th. The word of the note is applied last, to what remains.
  const matches = listOf('transactions').filter(
    ({ date, amount, type, category }) =>
      (!day || date === day) &&
      (value === null || amount === value) &&
      (!kind || type === kind) &&
      (!group || category === group),
  );
  return [someFound(word ? namedWith(word, matches, wordOf) : matches, WHAT), named];
}

/** Budgets are stored for whole months. */
function budgetMonth({ month, category, period }: ChatAction, now: Date): string {
  // A budget for one category is refused rather than stored for the whole month, which would be a
  // different thing.
  if (saidIn(category)) throw new Refusal('预算只能按整个月来设，还不能单给某一类设');
  if (saidIn(period) && !/月|month/i.test(saidIn(period))) throw new Refusal('预算只能按整个月来设');
  // No month said means the current one: both ends are then today.
  const { from, to } = daysOf(month, now, 'future') ?? { from: localDateStr(now), to: localDateStr(now) };
  // Compares the "YYYY-MM" at both ends, so a span from the end of one month into the next is
  // refused.
  if (from.slice(0, 7) !== to.slice(0, 7)) throw new Refusal('预算要一个月一个月地设');
  return to.slice(0, 7);
}

export const moneyKinds = {
  add_transaction: {
    label: '记账',
    // The user's own categories are told to the model only if finance is allowed; otherwise it
    // gets the presets.
    fields(allows) {
      const { expense, income } = allows('finance')
        ? { expense: categoriesOf('expense'), income: categoriesOf('income') }
        : PRESET_CATEGORIES;
      return `txn_type（"expense" 支出，"income" 收入）、category（支出选 ${expense.join('、')}；收入选 ${income.join('、')}）、amount（数字）、date（YYYY-MM-DD）、note（选填）`;
    },
    plan(action, now) {
      const { category, amount, date, note } = action;
      const type = typeOf(action);
      const value = priceOf(amount);
      const day = dayOf(date, now);
      const name = categoryOf(category, type) ?? OTHERS;
      const words = [TYPES[type], name, yuan(value), spoken(day, now), saidIn(note)];
      return {
        line: words.filter(Boolean).join(' · '),
        leftOut: leftOutOf(category, type, `先记在「${OTHERS}」`),
        act(idOf) {
          const id = idOf('txn_');
          // When an interrupted action runs again under the same id, the bill isn't added twice.
          if (isMade('transactions', id)) return;
          // A missing function and a failed one look the same here: both give a falsy value and
          // are refused.
          if (!modules.addTransaction?.(type, name, value, day, saidIn(note), { id })) throw new Refusal('账没有记上');
          redraw();
        },
      };
    },
  },
  update_transaction: {
    label: '修改账单',
    fields:
      'note_keyword（备注里的关键词）、date（选填，那笔账是哪天的）、new_amount、new_category、new_note、new_date（后四项改哪项写哪项）',
    plan(action, now): Plan {
      const target = transactionToUpdate(action, now);
      const { id, type } = target;
      // Throws when nothing would change, so a plan that gets past this has something to write.
      const changes = changesOf(target, action, now);
      const { amount, category, note, date } = changes;
      return {
        line: [target.note || target.category, amount && yuan(amount), category].filter(Boolean).join(' → '),
        details: [
          before(nameOf(target)),
          date ? `日期改成${spoken(date, now)}` : '',
          note === undefined ? '' : `备注改成「${note}」`,
        ],
        leftOut: leftOutOf(action.new_category, type, '分类不改'),
        targets: targetsOf([target], nameOf),
        act() {
          // Reads the bill again, so that fields altered since the plan keep their new values and
          // only the asked changes go on top. The planned bill serves if the list no longer has
          // it.
          const record = { ...(listOf('transactions').find((entry) => entry.id === id) ?? target), ...changes };
          if (!modules.updateTransaction?.(id, type, record.category, record.amount, record.date, record.note))
            throw new Refusal('账没有改好');
          redraw();
        },
      };
    },
  },
  delete_transaction: {
    label: '删除账单',
    fields: 'note、amount、date（至少写一项；写了的都对上才删，最多 5 条）',
    plan(action, now): Plan {
      const [meant, named] = transactionsToDelete(action, now);
      // The card may offer up to ten bills, more than may go at once.
      const deleted = meant.slice(0, MOST_LISTED);
      return {
        ...reached(targetsOf(deleted, nameOf), named, (name) => name),
        details: [
          deleted.length > 1 && `勾上要删的，一次最多 ${MAX_DELETED} 笔`,
          deleted.length === MOST_LISTED && `只列出最近的 ${MOST_LISTED} 笔`,
        ],
        isOpen: deleted.length > 1,
        act() {
          // The number is checked here and not in the plan, which would otherwise refuse before
          // the user could choose.
          fewFound(deleted, WHAT);
          // `map` tries every bill, where `some` would stop at the first success. One deletion is
          // enough for the action to count as done.
          if (!deleted.map(({ id }) => modules.deleteTransaction?.(id)).includes(true)) throw new Refusal('账没有删掉');
          redraw();
        },
      };
    },
  },
  set_budget: {
    label: '设置预算',
    fields:
      'month（YYYY-MM，不写就是本月）、amount（数字）。只有整个月的预算；用户要给某一类设预算，就直说还做不到，不要用这个',
    plan(action, now) {
      // A missing amount is unclear, but an amount of 0 goes through and takes the budget away.
      if (!trimmedText(action.amount)) throw new Unclear('没说预算是多少');
      const value = moneyOf(action.amount);
      const month = budgetMonth(action, now);
      const old = budgetOf(Store.load('budgets'), month);
      if (old === value) throw new Refusal('预算已经是这么多了');
      const name = monthText(month, localDateStr(now));
      return {
        line: value === 0 ? `去掉${name}的预算` : `${name}预算 ${yuan(value)}`,
        details: old > 0 ? [before(yuan(old))] : [],
        act() {
          if (!modules.saveBudget) throw new Refusal('预算没有存上');
          void modules.saveBudget(month, value);
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
