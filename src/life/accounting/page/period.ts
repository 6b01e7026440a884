import type { Month } from '../../../shell/store/shared/records';
import { monthOf } from '../shared/months';
import type { Period } from '../shared/transactions';

/** What the bookkeeping page shows. Any view but "monthly" is a year. */
export const shown = { view: 'monthly', month: monthOf(new Date()), year: new Date().getFullYear() };

export function thisMonth(): Month {
  return monthOf(new Date());
}

export function shownPeriod(): Period {
  return shown.view === 'monthly' ? `month-${shown.month}` : `year-${shown.year}`;
}
