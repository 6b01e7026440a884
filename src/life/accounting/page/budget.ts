import { readNumber } from '../../../base/data/shared/numbers';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { numericFilter } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Month } from '../../../shell/store/shared/records';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { showToast } from '../../../shell/ui/page/toast';
import { monthLabel } from '../shared/months';
import { yuan } from '../shared/transactions';
import { thisMonth } from './period';
import { getStatistics } from './transactions';

/** Yuan; 0: none. */
function budgetOf(month: Month): number {
  return Math.max(0, readNumber(Store.load('budgets')?.[month]) ?? 0);
}

export function renderBudgetStatus(month: Month = thisMonth()): void {
  const budget = budgetOf(month);
  byId('budget-status')!.hidden = budget === 0;
  if (budget === 0) return;
  const spent = getStatistics(`month-${month}`).expense;
  const percent = Math.min(100, Math.round((spent / budget) * 100));
  const fill = byId('budget-modal-fill')!;
  fill.style.transform = `scaleX(${percent / 100})`;
  fill.classList.toggle('danger', percent >= 100);
  fill.classList.toggle('warning', percent >= 80 && percent < 100);
  setText('budget-spent', `已用 ${yuan(spent)}`);
  setText('budget-total', `预算 ${yuan(budget)}`);
}

/** Yuan; 0 or less removes it. Only the running month's is rewarded. */
export function saveBudget(month: Month, amount: number): Promise<boolean> {
  const { [month]: _, ...others } = Store.load('budgets') ?? {};
  return keep({ budgets: amount > 0 ? { ...others, [month]: amount } : others }, () => {
    if (amount > 0 && month === thisMonth())
      modules.LifeSim?.addEvent('budget-category', `budget-${month}`, { month, amount });
  });
}

export function bindBudget(): void {
  const input = byId('budget-input', HTMLInputElement)!;
  let shownMonth: Month;
  const show = (): void => {
    shownMonth = thisMonth();
    setText('budget-month-label', monthLabel(shownMonth));
    input.value = budgetOf(shownMonth) ? String(budgetOf(shownMonth)) : '';
    renderBudgetStatus(shownMonth);
  };
  const save = async (): Promise<void> => {
    const typed = input.value;
    const amount = readNumber(typed) ?? 0;
    if (await saveBudget(thisMonth(), amount)) showToast(amount > 0 ? '预算已保存' : '预算已清除', 'success');
    else input.value = typed;
  };
  show();
  Store.on('budgets', show);
  // On other days of the month, an amount that is being typed stays.
  onNewDay(() => {
    if (shownMonth !== thisMonth()) show();
  });
  numericFilter(input, true);
  onEnter(input, () => void save());
  onClick('budget-save-btn', () => void save());
}
