import { readNumber } from '../../../base/data/shared/numbers';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { numericFilter } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Month } from '../../../shell/store/shared/records';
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

/** The card belongs to the month in which the application started; its label names it. */
export function bindBudget(): void {
  const month = thisMonth();
  const input = byId('budget-input', HTMLInputElement)!;
  const show = (): void => {
    input.value = budgetOf(month) ? String(budgetOf(month)) : '';
    renderBudgetStatus(month);
  };
  const save = async (): Promise<void> => {
    const typed = input.value;
    const amount = readNumber(typed) ?? 0;
    const { [month]: _, ...others } = Store.load('budgets') ?? {};
    const reward = (): void =>
      void modules.LifeSim?.addEvent('budget-category', `budget-${month}`, { month: thisMonth(), amount });
    const kept = keep({ budgets: amount > 0 ? { ...others, [month]: amount } : others }, () => amount > 0 && reward());
    followUp(() => modules.updateWelcomeData?.());
    if (await kept) showToast(amount > 0 ? '预算已保存' : '预算已清除', 'success');
    else input.value = typed;
  };
  setText('budget-month-label', monthLabel(month));
  show();
  Store.on('budgets', show);
  numericFilter(input, true);
  onEnter(input, () => void save());
  onClick('budget-save-btn', () => void save());
}
