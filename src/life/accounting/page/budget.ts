/*
 * Shows a month's budget with what has been spent of it, and saves changes to it. `renderBudget`
 * draws the card for the month in `shown`, which is state shared with the rest of the page. Enter
 * or the button leads through the form to `saveBudget`, which writes `budgets` to the store, and
 * the store's event for that key draws the card again. `bindBudget` draws at once, so the data and
 * the page's elements must be there before it is called.
 */
import { monthLabel, shiftMonth } from '../../../base/data/shared/days';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { numberOf } from '../../../base/dom/page/read-fields';
import { modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Month } from '../../../shell/store/shared/records';
import { RecordForm } from '../../../shell/ui/page/record-form';
import { budgetOf, overBudget } from '../shared/budgets';
import { yuan } from '../shared/transactions';
import { shown, thisMonth } from './period';
import { getStatistics } from './transactions';

function renderBudgetStatus(month: Month): void {
  const budgets = Store.load('budgets');
  const budget = budgetOf(budgets, month);
  byId('budget-status')!.hidden = budget === 0;
  // Also keeps the division below from having a budget of 0 under it.
  if (budget === 0) return;
  const spent = getStatistics(`month-${month}`).expense;
  // Rounded before the colours are chosen: 398 of 500 is 79.6, becomes 80 and already warns, and
  // 498 of 500 becomes 100 and counts as danger. 600 of 500 would be 120 and is held at 100, so
  // that the bar doesn't outgrow its frame.
  const percent = Math.min(100, Math.round((spent / budget) * 100));
  const fill = byId('budget-modal-fill')!;
  fill.style.transform = `scaleX(${percent / 100})`;
  fill.classList.toggle('danger', percent >= 100);
  fill.classList.toggle('warning', percent >= 80 && percent < 100);
  setText('budget-spent', `已用 ${yuan(spent)}`);
  const over = overBudget(budgets, month, spent);
  setText('budget-total', `预算 ${yuan(budget)}`);
  setText('budget-over', over > 0 ? `已超支 ${yuan(over)}` : '');
}

/** Yuan; 0 or less removes it. Only the running month's is rewarded. */
export function saveBudget(month: Month, amount: number): Promise<boolean> {
  // Copies the other months without this one, so a removed budget leaves no entry behind and the
  // loaded object stays as it was.
  const { [month]: _, ...others } = Store.load('budgets') ?? {};
  return keep({ budgets: amount > 0 ? { ...others, [month]: amount } : others }, () => {
    if (amount > 0 && month === thisMonth())
      modules.LifeSim?.addEvent('budget-category', `budget-${month}`, { month, amount });
  });
}

const input = (): HTMLInputElement => byId('budget-input', HTMLInputElement)!;

/** The budget of the month that is looked at. */
const form = new RecordForm<{ amount: number }, { amount: string }>({
  id: 'txn-budget',
  keys: ['budgets'],
  stays: true,
  find: (month) => ({ amount: budgetOf(Store.load('budgets'), month) }),
  // A budget of 0 gives an empty field, in which the placeholder with last month's amount can be
  // seen.
  show: (budget) => ({ amount: String(budget?.amount || '') }),
  read: () => ({ amount: input().value }),
  write: ({ amount = '' }) => {
    input().value = amount;
  },
});

/** A year has none. */
export function renderBudget(): void {
  const { view, month } = shown;
  byId('budget-card')!.hidden = view !== 'monthly';
  setText('budget-title', month === thisMonth() ? '本月预算' : '预算');
  setText('budget-month-label', monthLabel(month));
  const last = budgetOf(Store.load('budgets'), shiftMonth(month, -1));
  input().placeholder = last > 0 ? `上个月是 ${last}` : '输入预算金额';
  renderBudgetStatus(month);
  // The card is also redrawn when `budgets` changes, so the form begins anew only for another
  // month.
  if (form.id === month) form.follow();
  else form.begin(month);
}

async function save(): Promise<void> {
  // A field without a number counts as 0, and saving that removes the month's budget.
  const amount = numberOf(input()) ?? 0;
  // Saves under the month that the form holds, not under the one in `shown`.
  await form.save(({ id }) => void saveBudget(id, amount), amount > 0 ? '预算已保存' : '预算已清除');
}

export function bindBudget(): void {
  renderBudget();
  Store.on('budgets', renderBudget);
  onEnter(input(), () => void save());
  onClick('budget-save-btn', () => void save());
}
