import { byId, onClick } from '../../../base/dom/page/elements';
import { publish } from '../../modules/page/modules';
import { manualBackup, renderBackupList } from './backups';
import { clearAllData, exportData, importChosenFile, importData } from './transfer';

/** Getting the data out, in, back and away. */
export function registerDataTransfer(): void {
  publish('exportData', exportData);
  publish('importData', importData);
  publish('clearAllData', clearAllData);
  publish('renderBackupList', renderBackupList);
  onClick('backup-now', manualBackup);
  const input = byId('import-file-input', HTMLInputElement);
  input?.addEventListener('change', () => importChosenFile(input));
}
