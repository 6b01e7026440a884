/*
 * Writes the bookkeeping part of the digest: the month's budget, and income and spending as
 * totals, categories and single bills. finance sums up the current month first, then lets the
 * message choose between a one-line brief and a full analysis, adds a section for each other
 * period the message names, and ends with unusual spending if asked. The sections share the Money
 * summary that moneyOf builds, and the line helpers print its lists in the order they arrive.
 */
import { addDays, localDateStr } from '../../../../base/data/shared/dates';
import { cutText } from '../../../../base/data/shared/text';
import { budgetOf } from '../../../../life/accounting/shared/budgets';
import { categoryOf, type Money, moneyOf } from '../../../../life/accounting/shared/money';
import { monthOf } from '../../../../life/accounting/shared/months';
import { amountOf, statisticsOf, yuan } from '../../../../life/accounting/shared/transactions';
import type { TransactionRecord } from '../../../../shell/store/shared/records';
import { THIS_MONTH } from '../span';
import type { UserRecords } from '../user-records';
import type { UserMessage } from './message';

const SHOWN_CATEGORIES = 8;
const LARGEST = 5;
/** Of a day or a week. */
const SHOWN_BILLS = 30;
const MAX_NOTE = 20; // characters

/** A month that has just begun doesn't tell yet what is usual. */
const USUAL_DAYS = 90;
/** Times the mean of its category. */
const UNUSUAL = 1.5;

const budgetOfMonth = ({ read, now }: UserRecords): number => budgetOf(read('budgets'), monthOf(now));

export function budget(records: UserRecords): string {
  // A budget of 0 yields no line here, while budgetLine in the analysis says outright that none is
  // set.
  const amount = budgetOfMonth(records);
  return amount ? `【预算】本月预算 ${yuan(amount)}` : '';
}

export function finance(records: UserRecords, message: UserMessage): string {
  const bills = records.list('transactions');
  const month = moneyOf(records.billsOfMonth);
  // The month is told in any case.
  const others = message.spans.filter(({ name }) => name !== THIS_MONTH);
  // Each period is summed from all transactions, not from the month's bills, so it may reach back
  // before this month.
  const spans = others.map(({ name, holds }) => {
    const money = moneyOf(bills.filter(({ date }) => holds(date)));
    return [`【记账·${name}】`, ...sumLines(money), ...listedBills('支出明细', money.spent)];
  });
  return [
    ...(message.wantsFinanceAnalysis ? analysis(month, budgetOfMonth(records)) : [brief(month, records)]),
    ...spans.flat(),
    ...(message.wantsUnusualSpending ? unusual(records, month) : []),
  ].join('\n');
}

function brief({ income, expense }: Money, records: UserRecords): string {
  // The brief takes today's spending from the full transaction list, separately from the month's
  // totals.
  const today = statisticsOf(records.list('transactions'), 'today', records.today);
  return `【记账】本月收入 ${yuan(income)} 支出 ${yuan(expense)}，今日支出 ${yuan(today.expense)}`;
}

function analysis(month: Money, limit: number): string[] {
  // sumLines puts the total in front, and it is split off here so that the budget line can stand
  // between it and the categories.
  const [total = '', ...categories] = sumLines(month);
  return [
    '【记账·本月分析】',
    total,
    budgetLine(limit, month.expense),
    ...categories,
    ...billLines(`大额支出 Top ${Math.min(LARGEST, month.spent.length)}`, month.spent, LARGEST),
  ];
}

function sumLines({ income, expense, incomes, expenses }: Money): string[] {
  const lines = [`总收入 ${yuan(income)} / 总支出 ${yuan(expense)} / 结余 ${yuan(income - expense)}`];
  // Without spending there is no category line, which also keeps the share from dividing by zero.
  // A category of 30 out of 120 prints as 25.0%. Categories past the eighth are left out, so the
  // printed shares can add up to less than 100%.
  if (expense > 0) {
    const shares = expenses
      .slice(0, SHOWN_CATEGORIES)
      .map(({ category, sum }) => `${category} ${yuan(sum)}(${((sum / expense) * 100).toFixed(1)}%)`);
    lines.push(`支出分类（降序）：${shares.join('、')}`);
  }
  if (income > 0) lines.push(`收入分类：${incomes.map(({ category, sum }) => `${category} ${yuan(sum)}`).join('、')}`);
  return lines;
}

function billLines(title: string, bills: readonly TransactionRecord[], max: number): string[] {
  // No bills means no title either, so the analysis never prints a bare "Top 0" heading.
  if (bills.length === 0) return [];
  const lines = bills.slice(0, max).map((record, place) => {
    const note = cutText(record.note || '无备注', MAX_NOTE);
    return `  ${place + 1}. ${yuan(amountOf(record))} ${categoryOf(record)}｜${note}（${record.date}）`;
  });
  return [`${title}：`, ...lines];
}

function listedBills(title: string, bills: readonly TransactionRecord[]): string[] {
  // With 34 bills, 30 are listed and the last line says 4 more. Calling those "更小的" relies on the
  // bills arriving largest first, since nothing here sorts them.
  const left = bills.length - SHOWN_BILLS;
  return [...billLines(title, bills, SHOWN_BILLS), ...(left > 0 ? [`  …还有 ${left} 笔更小的`] : [])];
}

function budgetLine(limit: number, expense: number): string {
  if (limit <= 0) return '预算：未设置';
  const left = limit - expense;
  // With a limit of 1000 and 1200 spent, the balance is -200 and the overrun is printed as 200.
  // Spending exactly the limit still counts as 正常.
  return `预算 ${yuan(limit)}，已用 ${yuan(expense)}，余额 ${yuan(left)}${left < 0 ? `（已超支 ${yuan(-left)}）` : '（正常）'}`;
}

/** What this month's bills are measured by, and those that stand out. */
function unusual(records: UserRecords, month: Money): string[] {
  // The comparison below is strict, so the day 90 days back is itself left out.
  const since = localDateStr(addDays(records.now, -USUAL_DAYS));
  const { expenses } = moneyOf(records.list('transactions').filter(({ date }) => date > since));
  const means = new Map(expenses.map(({ category, sum, count }) => [category, sum / count]));
  // With a category mean of 40 the bar is 60: a bill of 60 passes, one of 61 stands out. The mean
  // includes the bill being judged. The assertion holds because this month's days lie within the
  // last 90, so their categories have a mean. The output texts spell the factor out as 50%, so
  // they must follow UNUSUAL.
  const outliers = month.spent.filter((bill) => amountOf(bill) > UNUSUAL * means.get(categoryOf(bill))!);
  return [
    `【记账·近 ${USUAL_DAYS} 天的平均】`,
    ...expenses.map(({ category, sum, count }) => `- ${category}：${count} 笔，平均每笔 ${yuan(sum / count)}`),
    ...listedBills(`本月比同类平均高出 50% 以上的有 ${outliers.length} 笔`, outliers),
    ...(outliers.length === 0 ? ['本月没有比同类平均高出 50% 以上的支出'] : []),
  ];
}
