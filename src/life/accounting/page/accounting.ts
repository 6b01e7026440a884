import type { TodayField } from '../../../base/dom/page/fields';
import { Store } from '../../../shell/store/page/store';
import { bindBudget } from './budget';
import { bindCategoriesDialog } from './categories-dialog';
import { bindCharts } from './charts';
import { bindEditDialog, openEditModal } from './edit-dialog';
import { bindEntryBar } from './entry-bar';
import { bindTransactionList, updateFilterCategories } from './transaction-list';
import { bindNavigation, isPageShown, refreshCurrentView, updateFinanceView } from './view';

let entryDate: TodayField | undefined;

/** Once, when the data are there. The page itself is drawn when it is entered. */
export function initAccounting(): void {
  entryDate = bindEntryBar();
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
}

/** At every visit. */
export function enterFinance(view: string): void {
  entryDate?.update();
  updateFinanceView(view);
}
