import type { Day, TransactionRecord } from '../../../shell/store/shared/records';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    getTransactions(): TransactionRecord[]; // newest date first
    addTransaction(
      type: 'expense' | 'income',
      category: string,
      amount: number | string,
      date: Day,
      note?: string,
      options?: { source?: string; dedupKey?: string } | null,
    ): TransactionRecord | false; // false: refused, nothing stored; category must be one of that type
    updateTransaction(
      id: string,
      type: 'expense' | 'income',
      category: string,
      amount: number | string,
      date: Day,
      note: string,
    ): TransactionRecord | false;
    deleteTransaction(id: string): boolean; // into the recycle bin
    findTransactionByDedupKey(dedupKey: string): TransactionRecord | null; // the first one
    getCategories(): { expense: string[]; income: string[] }; // what a transaction may be booked under
    addCustomCategory(type: 'expense' | 'income', name: string): boolean; // false: refused
    removeCustomCategory(type: 'expense' | 'income', name: string): boolean;
    /** "today", "month-YYYY-MM", "year-YYYY", else all. Read only. */
    getStatistics(period: string): {
      income: number;
      expense: number;
      balance: number;
      categoryBreakdown: Record<string, number>; // expenses
    };
    renderAccountingView(period: string): void; // as in getStatistics
    refreshCurrentView(): void;
    openEditModal(id: string): void; // a transaction
  }
}
