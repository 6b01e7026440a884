import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import type { Month } from '../../../shell/store/shared/records';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { focusLater, focusShown } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { Router, redirect } from '../../../shell/ui/page/router';
import { bindBudget } from './budget';
import { bindCategoriesDialog } from './categories-dialog';
import { bindCharts } from './charts';
import { bindEditDialog, openEditModal } from './edit-dialog';
import { bindEntryBar, entryBar } from './entry-bar';
import { shown, thisMonth } from './period';
import { bindTransactionList, updateFilterCategories } from './transaction-list';
import { bindNavigation, isPageShown, refreshCurrentView, updateFinanceView } from './view';

let visitedIn: Month | undefined;

/** Once, when the data are there. The page itself is drawn when it is entered. */
function start(): void {
  bindEntryBar();
  bindEditDialog();
  bindCategoriesDialog();
  bindBudget();
  bindNavigation();
  bindTransactionList(openEditModal);
  bindCharts();
  Store.on('customCategories', updateFilterCategories);
  Store.on('transactions', () => {
    if (isPageShown()) refreshCurrentView();
  });
  onNewDay(() => {
    entryBar.follow();
    // A page that has stood open into a new month would not show what is booked now.
    if (isPageShown() && visitedIn !== thisMonth()) enterFinance(shown.view);
  });
}

/** At every visit. */
function enterFinance(view: string): void {
  visitedIn = thisMonth();
  entryBar.follow();
  updateFinanceView(view);
}

const VIEWS = ['monthly', 'yearly'];

export function registerFinancePage(): void {
  registerPage({
    route: 'finance',
    section: 'finance-module',
    firstPart: 'monthly',
    start,
    // The chat names a daily view, which there is not.
    enter: (view = '') => (VIEWS.includes(view) ? enterFinance(view) : redirect('finance', 'monthly')),
    newRecord() {
      Router.navigateTo('finance', 'monthly');
      focusLater(() => byId('txn-amount'));
    },
    search: () => focusShown('filter-category'),
  });
}
