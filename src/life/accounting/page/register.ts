/*
 * Connects bookkeeping with the rest of the program in one call. Functions for records,
 * statistics, categories, the budget and the view are published under their own names, so that
 * other modules can reach them without importing from here. The recycle bin, the page and the
 * settings get their entries in the same step.
 */
import { publish } from '../../../shell/modules/page/modules';
import { registerWayBack } from '../../../shell/recycle/page/trash';
import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { registerFinancePage } from './accounting';
import { saveBudget } from './budget';
import { openEditModal } from './edit-dialog';
import {
  addCustomCategory,
  addTransaction,
  deleteTransaction,
  findTransactionByDedupKey,
  getCategories,
  getStatistics,
  getTransactions,
  removeCustomCategory,
  restoredCategory,
  updateTransaction,
} from './transactions';
import { refreshCurrentView, renderAccountingView } from './view';

export function registerAccounting(): void {
  publish('getTransactions', getTransactions);
  publish('findTransactionByDedupKey', findTransactionByDedupKey);
  publish('addTransaction', addTransaction);
  publish('updateTransaction', updateTransaction);
  publish('deleteTransaction', deleteTransaction);
  publish('getStatistics', getStatistics);
  publish('getCategories', getCategories);
  publish('addCustomCategory', addCustomCategory);
  publish('removeCustomCategory', removeCustomCategory);
  publish('saveBudget', saveBudget);
  publish('refreshCurrentView', refreshCurrentView);
  publish('renderAccountingView', renderAccountingView);
  publish('openEditModal', openEditModal);
  // Deleted categories lie in the recycle bin under this type, and restoredCategory is what brings
  // them back.
  registerWayBack('category', restoredCategory);
  registerFinancePage();
  // The key is the id of the button that the categories dialog listens to; the second text holds
  // other words for the same card.
  registerSettingsCards({
    page: 'data',
    words: { 'settings-manage-categories': ['管理分类', '类别、记账分类、收支分类、账单分类'] },
  });
}
