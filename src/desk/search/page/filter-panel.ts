/*
 * Holds the one filter object that searches read, and carries its values to and from the panel's
 * fields. A changed field counts for nothing until the apply button copies all five into `filter`;
 * `showFilter` goes the other way and overwrites what the fields held.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { holdsUnread } from '../../../base/dom/page/read-fields';
import type { SearchFilterState } from '../shared/kinds';

const NO_LIMITS = { start: '', end: '', taskStatus: 'all', taskPriority: '', financeType: '' } as const;

/** Only the panel's buttons change more than the kind; the rest outlasts the dialog. */
export const filter: SearchFilterState = { kind: 'all', ...NO_LIMITS };

const FIELDS = {
  start: 'search-date-start',
  end: 'search-date-end',
  taskStatus: 'search-task-status',
  taskPriority: 'search-task-priority',
  financeType: 'search-finance-type',
} as const;
const fieldOf = (name: keyof typeof FIELDS) => byId<HTMLInputElement | HTMLSelectElement>(FIELDS[name])!;
const names = Object.keys(FIELDS) as (keyof typeof FIELDS)[];

export function showFilter(): void {
  for (const name of names) fieldOf(name).value = filter[name];
  byId('search-task-filters')!.hidden = filter.kind !== 'task';
  byId('search-finance-filters')!.hidden = filter.kind !== 'transaction';
  byId('search-filter-container')!.hidden = false;
}

export function bindFilterEvents(search: () => void): void {
  onClick('search-apply-filter', () => {
    // Leaves before `filter` is touched, so the earlier limits stay in force.
    if (holdsUnread(byId('search-filter-container'))) return;
    Object.assign(filter, Object.fromEntries(names.map((name) => [name, fieldOf(name).value])));
    search();
  });
  onClick('search-clear-filter', () => {
    // Written into the same object, because the dialog holds a reference to it. `kind` isn't among
    // the limits and stays.
    Object.assign(filter, NO_LIMITS);
    search();
  });
}
