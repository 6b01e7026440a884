/*
 * Shows the transactions of a period in pages of 22, with filters and a pager. A render reads the
 * filters from their inputs, puts the matching records into selection, and showPage cuts out one
 * page and draws it. Turning a page or showing a new booking works on that selection without
 * filtering again, unless the filters have to be cleared. A click on a row hands its id to the
 * callback given at binding.
 */
import { html, render } from 'lit-html';
import { isBetween, localDateStr } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { inKeyOrder } from '../../../shell/store/shared/order';
import type { TransactionRecord } from '../../../shell/store/shared/records';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { amountOf, categoryOf, type Period, periodTest, yuan } from '../shared/transactions';
import { shownPeriod } from './period';
import { getCategories, getTransactions } from './transactions';

const PAGE_SIZE = 22;
const FILTERS = ['filter-category', 'filter-date-start', 'filter-date-end'];

/**
 * The matches of the last render in the order shown. It is not live: a change of the records shows
 * after the next renderTransactionList.
 */
let selection: TransactionRecord[] = [];
let page = 1;
/** Period and filters. */
let view = '';

const filterValue = (id: string): string => byId<HTMLInputElement | HTMLSelectElement>(id)?.value ?? '';

/** The filters are for the list alone; totals and charts keep the period. Typed days take its place. */
export function renderTransactionList(period: Period): void {
  const [category, start, end] = FILTERS.map(filterValue) as [string, string, string];
  // One typed day is enough to lift the period: with a start of 2026-01-05 alone, a list for March
  // also offers January and February.
  const isInPeriod = start || end ? () => true : periodTest(period, localDateStr());
  const matching = getTransactions().filter((record) => {
    const date = String(record.date ?? '');
    return isInPeriod(date) && (!category || categoryOf(record) === category) && isBetween(date, start, end);
  });
  const previousView = view;
  // Phone sync and the recycle bin put records at other places.
  selection = inKeyOrder('transactions', matching);
  // Equal keys mean that the same list was drawn again after a change of its records: the page
  // stays and nothing moves in. A different key starts at page 1.
  view = [period, category, start, end].join();
  byId('filter-clear', HTMLButtonElement)!.disabled = !category && !start && !end;
  const areOthers = view !== previousView;
  showPage(areOthers ? 1 : page, areOthers);
}

/**
 * What the user has just booked is there, whatever was filtered. What is corrected, or comes from the phone, leaves the
 * list where it is.
 */
export function showBooked({ id }: TransactionRecord): void {
  // A function and not a number, because clearFilters builds a new selection in which the place
  // has to be looked up again.
  const placeOf = (): number => selection.findIndex((record) => record.id === id);
  if (placeOf() < 0) clearFilters();
  // Places count from 0: 21 is the last on page 1, and 22 gives 1 + 1 = 2. A record outside the
  // period has place -1, which gives 0 and is raised to page 1.
  showPage(1 + Math.floor(placeOf() / PAGE_SIZE), false);
}

function clearFilters(): void {
  // Setting a value from code fires no change event, so the list is rendered by hand afterwards.
  for (const filter of FILTERS) byId<HTMLInputElement>(filter)!.value = '';
  renderTransactionList(shownPeriod());
}

/** Rows enter one after another when others were shown before, and stand still after a change of one of them. */
function showPage(wanted: number, areOthers: boolean): void {
  const list = byId('transaction-list');
  if (!list) return;
  const pages = Math.max(1, Math.ceil(selection.length / PAGE_SIZE));
  // Keeps the page in range when the list shrinks: 45 records fill 3 pages, and after one is
  // deleted page 3 becomes page 2. An empty list still has page 1 of 1.
  page = Math.min(Math.max(wanted, 1), pages);
  const rows = selection.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE);
  render(rows.length > 0 ? rows.map(row) : emptyList(), list);
  if (areOthers) Motion.staggerIn(list, '.transaction-item');
  showPager(pages);
}

function row(record: TransactionRecord) {
  // Whatever is not income is shown as an expense, with a minus.
  const type = record.type === 'income' ? 'income' : 'expense';
  return html`<button class="transaction-item list-row" type="button" data-id=${record.id}>
    <span class="txn-date">${dayName(record.date)}</span>
    <span class="txn-category" title=${categoryOf(record)}><span class="tag">${categoryOf(record)}</span></span>
    <span class="grow ${record.note ? '' : 'hint'}" title=${record.note ?? ''}>${record.note || '-'}</span>
    <span class="txn-amount ${type}">${type === 'income' ? '+' : '-'}${yuan(amountOf(record))}</span>
  </button>`;
}

function emptyList() {
  return FILTERS.some(filterValue)
    ? html`<div class="empty-filter-result empty-state">没有找到匹配的账单</div>`
    : html`<div class="empty-state"><svg class="icon"><use href="#i-receipt-text"></use></svg>暂无账单记录</div>`;
}

function showPager(pages: number): void {
  const pager = byId('txn-pager');
  if (!pager) return;
  pager.hidden = pages === 1;
  setText('txn-pager-text', `${page} / ${pages} · 共 ${selection.length} 条`);
  byId('txn-pager-prev', HTMLButtonElement)!.disabled = page === 1;
  byId('txn-pager-next', HTMLButtonElement)!.disabled = page === pages;
}

function turnPage(by: number): void {
  showPage(page + by, true);
  byId('transaction-list')?.parentElement?.scrollIntoView({ block: 'start' });
}

/** Offers every category of both types; the chosen one stays while it exists. */
export function updateFilterCategories(): void {
  const filter = byId('filter-category', HTMLSelectElement);
  if (!filter) return;
  // Read before the options are replaced, since that loses the choice. A category that is gone
  // leaves nothing selected, and the empty value then picks the entry for all.
  const chosen = filter.value;
  const { expense, income } = getCategories();
  // A name that both types have appears twice, and either entry finds the records of both, as the
  // filter compares names alone.
  filter.replaceChildren(new Option('全部分类', ''), ...[...expense, ...income].map((name) => new Option(name)));
  filter.value = chosen;
  if (filter.selectedIndex < 0) filter.value = '';
}

export function bindTransactionList(openRecord: (id: string) => void): void {
  const applyFilters = (): void => renderTransactionList(shownPeriod());
  updateFilterCategories();
  for (const id of FILTERS) byId(id)?.addEventListener('change', applyFilters);
  onClick('filter-clear', clearFilters);
  onClick('txn-pager-prev', () => turnPage(-1));
  onClick('txn-pager-next', () => turnPage(1));
  // One listener on the list serves rows of any page, so redrawn rows need none of their own.
  onClick('transaction-list', ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('.transaction-item')?.dataset.id;
    if (id) openRecord(id);
  });
}
