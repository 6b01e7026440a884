import { publish } from '../../../shell/start/page/modules';
import {
  addCustomCategory,
  addTransaction,
  deleteTransaction,
  findTransactionByDedupKey,
  getCategories,
  getStatistics,
  getTransactions,
  removeCustomCategory,
  updateTransaction,
} from './transactions';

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
}
