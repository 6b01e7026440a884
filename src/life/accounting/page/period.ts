import { localDateStr } from '../../../base/data/shared/dates';
import { monthOf } from '../../../base/data/shared/days';
import type { Month } from '../../../shell/store/shared/records';
import type { Period } from '../shared/transactions';

/** What the bookkeeping page shows. Any view but "monthly" is a year. */
export const shown = { view: 'monthly', month: thisMonth(), year: new Date().getFullYear() };

export function thisMonth(): Month {
  return monthOf(localDateStr());
}

export function shownPeriod(): Period {
  return shown.view === 'monthly' ? `month-${shown.month}` : `year-${shown.year}`;
}
