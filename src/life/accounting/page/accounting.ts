import { byId } from '../../../base/dom/page/elements';
import { whenRestored } from '../../../shell/recycle/page/trash';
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
import { beginWithExpense, bindEntryBar } from './entry-bar';
import { shown, thisMonth } from './period';
import { bindTransactionList, updateFilterCategories } from './transaction-list';
import { bindNavigation, followBooking, isPageShown, refreshCurrentView, updateFinanceView } from './view';

let visitedIn: Month | undefined;
/** Until it is left: whoever draws it anew stays in the month that is shown. */
let isOpen = false;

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
  whenRestored('transaction', (record) => {
    if (isPageShown()) followBooking(record);
  });
  onNewDay(() => {
    beginWithExpense();
    if (!isPageShown()) return;
    // A page that has stood open into a new month would not show what is booked now.
    if (visitedIn !== thisMonth()) enterFinance(shown.view);
    else refreshCurrentView();
  });
}

function enterFinance(view: string): void {
  isOpen = true;
  visitedIn = thisMonth();
  beginWithExpense();
  updateFinanceView(view);
}

const VIEWS = ['monthly', 'yearly'];

export function registerFinancePage(): void {
  registerPage({
    route: 'finance',
    section: 'finance-module',
    firstPart: 'monthly',
    start,
    enter(view = '') {
      if (isOpen && view === shown.view) refreshCurrentView();
      else if (VIEWS.includes(view)) enterFinance(view);
      // The chat names a daily view, which there is not.
      else {
        isOpen = false;
        redirect('finance', 'monthly');
      }
    },
    leave() {
      isOpen = false;
    },
    newRecord() {
      Router.navigateTo('finance', 'monthly');
      focusLater(() => byId('txn-amount'));
    },
    search: () => focusShown('filter-category'),
  });
}
