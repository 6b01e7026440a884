import { byId } from '../../../base/dom/page/elements';
import { numericFilter, type TodayField } from '../../../base/dom/page/fields';
import { Store } from '../../../shell/store/page/store';
import { bindBudget, renderBudgetStatus } from './budget';
import { bindCategoriesDialog } from './categories-dialog';
import { bindCharts } from './charts';
import { bindEditDialog, openEditModal } from './edit-dialog';
import { bindEntryBar } from './entry-bar';
import { bindTransactionList, updateFilterCategories } from './transaction-list';
import { bindNavigation, isPageShown, refreshCurrentView, updateFinanceView } from './view';

/** Whole numbers in other features' forms. */
const WHOLE_NUMBER_FIELDS = ['task-repeat-interval', 'agent-max-turns', 'agent-timeout'];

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
  for (const id of WHOLE_NUMBER_FIELDS) numericFilter(byId(id, HTMLInputElement), false);
  Store.on('customCategories', updateFilterCategories);
  Store.on('transactions', () => {
    if (isPageShown()) drawPage();
  });
}

function drawPage(): void {
  refreshCurrentView();
  renderBudgetStatus();
}

/** At every visit. */
export function enterFinance(view: string): void {
  entryDate?.update();
  updateFinanceView(view);
  renderBudgetStatus();
}
