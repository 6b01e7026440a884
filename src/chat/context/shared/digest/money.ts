import { cutText } from '../../../../base/data/shared/text';
import { budgetOf } from '../../../../life/accounting/shared/budgets';
import { monthOf } from '../../../../life/accounting/shared/months';
import { amountOf, yuan } from '../../../../life/accounting/shared/transactions';
import { categoryOf, type MonthOfMoney, monthOfMoney, total } from '../money';
import type { UserRecords } from '../user-records';
import type { UserMessage } from './message';

const SHOWN_CATEGORIES = 8;
const LARGEST = 5;
const MAX_NOTE = 20; // characters

const budgetOfMonth = ({ read, now }: UserRecords): number => budgetOf(read('budgets'), monthOf(now));

export function budget(records: UserRecords): string {
  const amount = budgetOfMonth(records);
  return amount ? `【预算】本月预算 ${yuan(amount)}` : '';
}

export function finance(records: UserRecords, message: UserMessage): string {
  const month = monthOfMoney(records);
  if (message.wantsFinanceAnalysis) return analysis(month, budgetOfMonth(records));
  const today = month.records.filter(({ date, type }) => date === records.today && type === 'expense');
  return `【记账】本月收入 ${yuan(month.income)} 支出 ${yuan(month.expense)}，今日支出 ${yuan(total(today))}`;
}

function analysis({ records, income, expense, incomes, expenses }: MonthOfMoney, limit: number): string {
  const lines = [
    '【记账·本月分析】',
    `总收入 ${yuan(income)} / 总支出 ${yuan(expense)} / 结余 ${yuan(income - expense)}`,
    budgetLine(limit, expense),
  ];
  if (expense > 0) {
    const shares = expenses
      .slice(0, SHOWN_CATEGORIES)
      .map(([category, sum]) => `${category} ${yuan(sum)}(${((sum / expense) * 100).toFixed(1)}%)`);
    lines.push(`支出分类（降序）：${shares.join('、')}`);
  }
  if (income > 0) lines.push(`收入分类：${incomes.map(([category, sum]) => `${category} ${yuan(sum)}`).join('、')}`);
  if (expense > 0) {
    const largest = records
      .filter(({ type }) => type === 'expense')
      .sort((a, b) => amountOf(b) - amountOf(a))
      .slice(0, LARGEST);
    lines.push(`大额支出 Top ${largest.length}：`);
    largest.forEach((record, place) => {
      const note = cutText(record.note || '无备注', MAX_NOTE);
      lines.push(`  ${place + 1}. ${yuan(amountOf(record))} ${categoryOf(record)}｜${note}（${record.date}）`);
    });
  }
  return lines.join('\n');
}

function budgetLine(limit: number, expense: number): string {
  if (limit <= 0) return '预算：未设置';
  const left = limit - expense;
  return `预算 ${yuan(limit)}，已用 ${yuan(expense)}，余额 ${yuan(left)}${left < 0 ? `（已超支 ${yuan(-left)}）` : '（正常）'}`;
}
