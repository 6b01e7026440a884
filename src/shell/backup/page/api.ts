/*
 * Adds three functions of `transfer` to `Modules`, as types only.
 */
import type * as transfer from './transfer';

declare module '../../modules/page/modules' {
  interface Modules extends Pick<typeof transfer, 'exportData' | 'importData' | 'clearAllData'> {}
}
