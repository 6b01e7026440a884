/*
 * Adds the accounting page's functions to the shared `Modules` interface by declaration merging.
 * The types are taken from the functions themselves, so a changed signature carries over, and with
 * type-only imports nothing is loaded at run time.
 */
import type { saveBudget } from './budget';
import type * as dialog from './edit-dialog';
import type * as transactions from './transactions';
import type * as view from './view';

declare module '../../../shell/modules/page/modules' {
  interface Modules
    extends Pick<
        typeof transactions,
        | 'getTransactions'
        | 'findTransactionByDedupKey'
        | 'addTransaction'
        | 'updateTransaction'
        | 'deleteTransaction'
        | 'getStatistics'
        | 'getCategories'
        | 'addCustomCategory'
        | 'removeCustomCategory'
      >,
      Pick<typeof view, 'refreshCurrentView' | 'renderAccountingView'>,
      Pick<typeof dialog, 'openEditModal'> {
    saveBudget: typeof saveBudget;
  }
}
