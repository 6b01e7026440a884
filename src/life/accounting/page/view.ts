/*
 * Draws the accounting page for the view, year and month kept in shown. Navigation and bookings
 * change shown first and then call refreshCurrentView, which sets the labels and passes the period
 * on to renderAccountingView for totals, list, categories and charts. The figures come from
 * getStatistics, whose result is shared between calls and must not be altered here.
 */
import { html, render } from 'lit-html';
import { localDateStr } from '../../../base/data/shared/dates';
import { monthLabel, monthNumber, monthOf, shiftMonth, yearOf } from '../../../base/data/shared/days';
import { roundTo } from '../../../base/data/shared/numbers';
import { byId, onClick, setPressed, setText } from '../../../base/dom/page/elements';
import type { TransactionRecord } from '../../../shell/store/shared/records';
import { Router } from '../../../shell/ui/page/router';
import { type Period, type PeriodStatistics, periodTest, yuan } from '../shared/transactions';
import { renderBudget } from './budget';
import { categoryColors, rankedCategories, renderCharts } from './charts';
import { shown, shownPeriod, thisMonth } from './period';
import { renderTransactionList, showBooked } from './transaction-list';
import { getStatistics } from './transactions';

const SCROLL_DELAY_MS = 50;

const section = (): HTMLElement => byId('finance-module')!;
const tabs = (): HTMLElement[] => [...section().querySelectorAll<HTMLElement>('.account-tab')];

export function isPageShown(): boolean {
  // offsetParent is null while the section or an ancestor has display: none; position: fixed on
  // the section would give null too.
  return section().offsetParent !== null;
}

/** Totals, list, categories and charts of a period. */
export function renderAccountingView(period: Period): void {
  const statistics = getStatistics(period);
  setText('total-income', yuan(statistics.income));
  setText('total-expense', yuan(statistics.expense));
  setText('total-balance', yuan(statistics.balance));
  renderTransactionList(period);
  // Category rows belong to a month or a year, such as month-2026-03; for a period like 'today'
  // they are hidden, though still filled.
  byId('category-stats')!.hidden = !/^(month|year)-/.test(period);
  renderCategoryStats(statistics);
  renderCharts();
}

/** Another month, year or view begins at its top. */
function showFromTop(): void {
  refreshCurrentView();
  // The page may still be coming in, or be left at once.
  setTimeout(() => {
    if (isPageShown()) section().closest('.main-content')?.scrollTo(0, 0);
  }, SCROLL_DELAY_MS);
}

function renderCategoryStats({ categoryBreakdown, expense }: PeriodStatistics): void {
  const colorOf = categoryColors();
  const rows = rankedCategories(categoryBreakdown).map(([name, amount]) => {
    // 30 of an expense of 120 gives 25.0, 1 of 3 gives 33.3. Without any expense the division is
    // avoided and the share is 0.
    const share = expense > 0 ? roundTo((amount / expense) * 100, 1).toFixed(1) : '0';
    return html`<div class="category-item">
      <span class="category-name">${name}</span>
      <span class="progress"><span class="progress-fill" style="width: ${share}%; --category: ${colorOf(name)}"></span></span>
      <span class="category-amount">${yuan(amount)}</span>
      <span class="category-share">${share}%</span>
    </div>`;
  });
  render(rows.length > 0 ? rows : html`<div class="empty-state">暂无支出记录</div>`, byId('category-list')!);
}

/** Enters a view at the present month or year. */
export function updateFinanceView(view: string): void {
  shown.view = view;
  shown.year = new Date().getFullYear();
  // Other views leave the month as it was.
  if (view === 'monthly') shown.month = thisMonth();
  for (const tab of tabs()) setPressed(tab, tab.dataset.view === view);
  showFromTop();
}

/** Leads to the month or the year of what the user has just booked. */
export function followBooking(record: TransactionRecord): void {
  // A record inside the shown period moves nothing. With March 2026 shown, one of 2026-02-27 sets
  // month 2026-02 and year 2026; setting both makes the move fit either view.
  if (!periodTest(shownPeriod(), localDateStr())(record.date)) {
    shown.month = monthOf(record.date);
    shown.year = yearOf(record.date);
    refreshCurrentView();
  }
  // Comes after the redrawing, so that a record from another period is already in the list on the
  // page.
  showBooked(record);
}

export function refreshCurrentView(): void {
  // Whatever view isn't 'monthly' is treated as a year.
  const isMonth = shown.view === 'monthly';
  byId('year-nav-row')!.hidden = isMonth;
  byId('month-nav-row')!.hidden = !isMonth;
  byId('month-overview')!.hidden = !isMonth;
  setText('year-nav-label', `${shown.year} 年`);
  setText('month-nav-label', `${yearOf(shown.month)}年${monthNumber(shown.month)}月`);
  setText('txn-pie-period', isMonth ? monthLabel(shown.month) : `${shown.year}年`);
  if (isMonth) renderComparison();
  renderBudget();
  renderAccountingView(shownPeriod());
}

function renderComparison(): void {
  const before = getStatistics(`month-${shiftMonth(shown.month, -1)}`).expense;
  const now = getStatistics(`month-${shown.month}`).expense;
  setText('prev-month-expense', yuan(before));
  setText('curr-month-expense', yuan(now));
  // From 200 to 250 gives 25, shown as +25.0%. If the month before has no expense there is no base
  // to divide by, and '-' is shown.
  const change = before > 0 ? roundTo(((now - before) / before) * 100, 1) : null;
  setText('expense-change', change === null ? '-' : `${change > 0 ? '+' : ''}${change.toFixed(1)}%`);
  const { classList } = byId('expense-change')!;
  classList.toggle('up', change !== null && change > 0);
  // No change counts as down. With null both classes are taken off, so none is left from a month
  // shown earlier.
  classList.toggle('down', change !== null && change <= 0);
}

export function bindNavigation(): void {
  const step = (id: string, act: () => void): void =>
    onClick(id, () => {
      // shown has to change before showFromTop, which draws from it.
      act();
      showFromTop();
    });
  step('year-prev-btn', () => shown.year--);
  step('year-next-btn', () => shown.year++);
  step('month-prev-btn', () => {
    shown.month = shiftMonth(shown.month, -1);
  });
  step('month-next-btn', () => {
    shown.month = shiftMonth(shown.month, 1);
  });
  for (const tab of tabs())
    tab.addEventListener('click', () => {
      const view = tab.dataset.view!;
      // The same address again would bring no visit: the tab leads back to the present month all the same.
      if (shown.view === view) updateFinanceView(view);
      else Router.navigateTo('finance', view);
    });
}
