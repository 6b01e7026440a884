/*
 * Tells what the user earned and spent, how that compares with the budget and which bills stand
 * out. `moneyOf` sums up a set of bills, and most lines are worded from its result; the code
 * counts on its `spent` having the largest bills first. `now` looks at the latest months, `during`
 * at a period whose length decides what is said, and `byWords` at bills with the same words.
 */
import { daysBetween } from '../../../../../base/data/shared/dates';
import { monthOf, shiftDay, shiftMonth } from '../../../../../base/data/shared/days';
import { compareText } from '../../../../../base/data/shared/text';
import { budgetOf } from '../../../../../life/accounting/shared/budgets';
import { type Money, moneyOf } from '../../../../../life/accounting/shared/money';
import { amountOf, categoryOf } from '../../../../../life/accounting/shared/transactions';
import type { Day, Month, TransactionRecord } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import { type Area, searchable, within } from '../area';
import type { Period } from '../periods';
import { brief, dayText, listed, monthText, sumText } from '../telling';

/**
 * This month and the two before it.
 */
const MONTHS = 3;
/** Share of a budget. */
const NEARLY_SPENT = 0.9;
const SHOWN_MONTHS = 12;
const FEW_MONTHS = 3;
const CATEGORIES = 8;
/** Of the months before. */
const FEWER_CATEGORIES = 3;
const LARGEST = 5;
const NEWEST = 3;
const BILLS_OF_PERIOD = 10;
const SAME_BILLS = 5;
const SHOWN_UNUSUAL = 5;
const MAX_NOTE = 20; // characters

/** A month that has just begun doesn't tell yet what is usual. */
const USUAL_DAYS = 90;
/** Times the mean of its category. */
const UNUSUAL = 1.5;

/**
 * A bill without a note goes by its category.
 */
const noteOf = (bill: TransactionRecord): string => brief(bill.note || categoryOf(bill), MAX_NOTE);

/** "支出 ¥90（3 笔）：餐饮 ¥60、…；收入 …". */
function sums({ income, expense, incomes, expenses, spent }: Money, shown = CATEGORIES): string {
  const kinds = (all: Money['expenses']): string =>
    listed(
      all.map(({ category, sum }) => `${category} ${sumText(sum)}`),
      shown,
      '类',
    );
  // Kinds are listed only if there is a sum to split up; the number of bills is told even when it
  // is 0.
  return [
    `支出 ${sumText(expense)}（${spent.length} 笔）${expense > 0 ? `：${kinds(expenses)}` : ''}`,
    income > 0 ? `收入 ${sumText(income)}：${kinds(incomes)}` : '没有收入',
  ].join('；');
}

/** The week of the salary isn't one in which most of it was saved. */
const balance = ({ income, expense }: Money): string => (income > 0 ? `；结余 ${sumText(income - expense)}` : '');

/**
 * `expense` has to be that of the same month. With a budget of 3000, spending 3200 leaves -200 and
 * is told as 200 over; spending exactly 3000 is told as 0 left. A limit of 0 means that there is
 * no budget.
 */
function budget({ read }: UserRecords, month: Month, expense: number): string {
  const limit = budgetOf(read('budgets'), month);
  if (limit === 0) return '没有设预算';
  const left = limit - expense;
  return `预算 ${sumText(limit)}，${left < 0 ? `超了 ${sumText(-left)}` : `还剩 ${sumText(left)}`}`;
}

const ofMonth = (records: UserRecords, month: Month, money: Money, shown = CATEGORIES): string =>
  `${monthText(month, records.today)}${sums(money, shown)}${balance(money)}；${budget(records, month, money.expense)}`;

/** Budgets are made for months. */
const isMonth = ({ from, to }: Period): boolean =>
  from.endsWith('-01') && shiftDay(to, 1) === `${shiftMonth(monthOf(from), 1)}-01`;

/**
 * Returns a function so that it can be handed straight to `map`. The day is left out when the line
 * already speaks of a single day.
 */
const billOn = (today: Day, isDayKnown: boolean) => (bill: TransactionRecord) =>
  `${noteOf(bill)} ${sumText(amountOf(bill))}${isDayKnown ? '' : `（${dayText(bill.date, today)}）`}`;

/** The spending that lies well above what is usual for its kind. */
function unusual(bills: readonly TransactionRecord[], { spent }: Money, { to }: Period, today: Day): string {
  // These 90 days end with the period and include it. As `during` asks only for periods shorter
  // than that, each bill of the period is in here too, and its category has a mean.
  const since = shiftDay(to, -USUAL_DAYS);
  const { expenses } = moneyOf(bills.filter(({ date }) => since < date && date <= to));
  // The bill in question is part of its own mean. Bills of 20, 20, 20 and 100 have a mean of 40,
  // so anything above 60 stands out: the 100. A bill that is alone in its category never does.
  const means = new Map(expenses.map(({ category, sum, count }) => [category, sum / count]));
  const outliers = spent.filter((bill) => amountOf(bill) > UNUSUAL * means.get(categoryOf(bill))!);
  const told = outliers.map(
    (bill) => `${billOn(today, false)(bill)}，${categoryOf(bill)}平均 ${sumText(means.get(categoryOf(bill))!)}`,
  );
  return outliers.length > 0 ? `有 ${outliers.length} 笔：${listed(told, SHOWN_UNUSUAL, '笔')}` : '没有';
}

export const money: Area = {
  title: '记账',
  permission: 'finance',
  rule: '【记账】用户问花得怎么样，就说清楚钱主要花在哪、离预算还有多远，再给一条做得到的建议。',

  // Without a budget the limit is 0, and nothing spent would already reach it, hence the check for
  // more than 0. With a budget of 2000 the hint comes from 1800 on.
  nudge(records) {
    const month = monthOf(records.today);
    const limit = budgetOf(records.read('budgets'), month);
    const { expense } = moneyOf(records.billsOfMonth);
    return limit > 0 && expense >= NEARLY_SPENT * limit && '这个月的预算快用完或已经超了，聊到花钱时可以提一句。';
  },

  now(records) {
    const { today } = records;
    const bills = records.list('transactions');
    // Newest first, so `told[0]` below is the current month.
    const months = Array.from({ length: MONTHS }, (_, back) => shiftMonth(monthOf(today), -back));
    const told = months.map((month) => {
      // Goes by the month alone, so bills dated later this month are counted as well.
      const money = moneyOf(bills.filter(({ date }) => String(date).startsWith(month)));
      return { month, money, isEmpty: money.spent.length + money.incomes.length === 0 };
    });
    const { spent } = told[0]!.money;
    // An empty month is told only if it has a budget. `back` counts the months that remain after
    // this filter, so the first one told gets the longer list of categories even if it isn't the
    // current month. The newest bills are the first in stored order that aren't dated after today.
    return [
      ...told
        .filter(({ month, isEmpty }) => !isEmpty || budgetOf(records.read('budgets'), month) > 0)
        .map(({ month, money }, back) => ofMonth(records, month, money, back > 0 ? FEWER_CATEGORIES : CATEGORIES)),
      spent.length > 0 &&
        `${monthText(months[0]!, today)}最大的几笔：${spent.slice(0, LARGEST).map(billOn(today, false)).join('、')}`,
      bills.length > 0 &&
        `最近记的几笔：${bills
          .filter(({ date }) => date <= today)
          .slice(0, NEWEST)
          .map(billOn(today, false))
          .join('、')}`,
    ];
  },

  during(records, period) {
    const { today } = records;
    // Nothing is told of bills in a period yet to come; only for a whole month can a budget be
    // named.
    if (period.from > today) {
      const limit = isMonth(period) ? budgetOf(records.read('budgets'), monthOf(period.from)) : 0;
      return [limit > 0 && `${period.name}预算 ${sumText(limit)}`];
    }
    const bills = records.list('transactions');
    const money = moneyOf(bills.filter(({ date }) => within(period, date)));
    // The distance between first and last day: 0 for a single day, 6 for a week. Single days get
    // no comparison with the usual, short periods no balance, and long ones a line per month.
    const days = daysBetween(period.from, period.to);
    return [
      isMonth(period)
        ? ofMonth(records, monthOf(period.from), money)
        : period.name + sums(money) + (days < 28 ? '' : balance(money)),
      money.spent.length > 0 &&
        `${period.name}的支出：${listed(money.spent.map(billOn(today, days === 0)), BILLS_OF_PERIOD, '笔更小的')}`,
      days > 0 &&
        days < 32 &&
        money.spent.length > 0 &&
        `${period.name}比同类平均贵一半以上的${unusual(bills, money, period, today)}`,
      days > 32 && `各月支出：${byMonth(money.spent, SHOWN_MONTHS, today)}`,
    ];
  },

  byWords(records, periods) {
    const { today } = records;
    const wordsOf = (bill: TransactionRecord): string => `${bill.note ?? ''} ${categoryOf(bill)}`;
    return searchable(records.list('transactions'), wordsOf, (bills) => {
      // `same[0]` is the latest bill from here on, and gives the line its kind and its note.
      const same = bills.toSorted((a, b) => compareText(b.date, a.date));
      const last = same.slice(0, SAME_BILLS).map((bill) => `${dayText(bill.date, today)} ${sumText(amountOf(bill))}`);
      // Periods that start after today can't hold anything to count. If none is left, the months
      // are counted instead.
      const asked = periods
        .filter(({ from }) => from <= today)
        .map((period) => `${period.name} ${countAndSum(same.filter(({ date }) => within(period, date)))}`);
      // Used only for more than five bills: with seven, the number and sum of all seven come
      // before the last five. Up to five are all listed, so they need no total.
      const counted = `共 ${countAndSum(same)}（${asked.join('、') || byMonth(same, FEW_MONTHS, today)}），最近是 `;
      const kind = same[0]!.type === 'income' ? '收入' : '支出';
      return `${kind}「${noteOf(same[0]!)}」：${same.length > SAME_BILLS ? counted : ''}${last.join('、')}`;
    });
  },
};

/**
 * `money` above can use this constant because its methods run only after the module has loaded.
 */
const countAndSum = (bills: readonly TransactionRecord[]): string =>
  `${bills.length} 笔 ${sumText(bills.reduce((sum, bill) => sum + amountOf(bill), 0))}`;

/** The latest month first. */
function byMonth(bills: readonly TransactionRecord[], shown: number, today: Day): string {
  // Groups the bills whatever their order, as they come sorted by size from `during` and by date
  // from `byWords`.
  const months = new Map<Month, TransactionRecord[]>();
  for (const bill of bills) {
    const month = monthOf(bill.date);
    const all = months.get(month);
    if (all) all.push(bill);
    else months.set(month, [bill]);
  }
  const told = [...months]
    .sort(([a], [b]) => compareText(b, a))
    .map(([month, all]) => `${monthText(month, today)} ${countAndSum(all)}`);
  return listed(told, shown, '个月');
}
