import type { Day, TransactionRecord } from '../../../shell/store/shared/records';

declare module '../../../shell/start/page/modules' {
  interface Modules {
    initAccounting(): void;
    getTransactions(): TransactionRecord[]; // newest date first
    addTransaction(
      type: 'expense' | 'income',
      category: string,
      amount: number | string,
      date: Day,
      note?: string,
      options?: { source?: string; dedupKey?: string } | null,
    ): TransactionRecord | false; // false: refused, nothing stored; category must be one of that type
    updateFinanceView(view: 'monthly' | 'yearly'): void;
    renderAccountingView(period: string): void; // "today", "YYYY-MM" or "YYYY"
    refreshCurrentView(): void;
    openEditModal(id: string): void; // a transaction
  }
}
