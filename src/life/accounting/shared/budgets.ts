import { roundTo } from '../../../base/data/shared/numbers';
import { readNumber } from '../../../base/data/shared/quantities';
import type { StoreValue } from '../../../shell/store/shared/keys';
import type { Month } from '../../../shell/store/shared/records';

export type Budgets = StoreValue<'budgets'> | undefined;

/** Yuan; 0: none. */
export const budgetOf = (budgets: Budgets, month: Month): number => Math.max(0, readNumber(budgets?.[month]) ?? 0);

/** By how much what was spent in a month passes its budget; 0 also without a budget. */
export function overBudget(budgets: Budgets, month: Month, spent: number): number {
  const budget = budgetOf(budgets, month);
  return budget > 0 ? Math.max(0, roundTo(spent - budget, 2)) : 0;
}
