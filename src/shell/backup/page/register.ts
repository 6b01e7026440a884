/*
 * Connects the backup and transfer functions to the page: it publishes three for other modules,
 * adds the data cards to the settings and binds the buttons. What needs stored data waits for
 * 'store-ready', so this must be registered before that event is sent, as a listener added later
 * would miss it.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { publish } from '../../modules/page/modules';
import { registerSettingsCards } from '../../settings/page/cards';
import { Store } from '../../store/page/store';
import { onNewDay } from '../../ui/page/new-day';
import { automaticBackup, manualBackup, renderBackupList } from './backups';
import { showLostBanner } from './lost-banner';
import { tellTakenBack } from './replace-data';
import { showSealedNotes } from './sealed-notes';
import { clearAllData, exportData, importChosenFile, importData } from './transfer';

/** The start is over by then. */
const FIRST_BACKUP_MS = 5000;

/** Getting the data out, in, back and away. */
export function registerDataTransfer(): void {
  publish('exportData', exportData);
  publish('importData', importData);
  publish('clearAllData', clearAllData);
  registerSettingsCards({
    page: 'data',
    fill: renderBackupList,
    words: {
      'settings-export': ['导出数据', '导出、备份、export'],
      'settings-import': ['导入数据', '导入、import、恢复数据'],
      'settings-trash': ['回收站', '回收站、trash、已删除'],
      'settings-clear': ['清空数据', '清空、删除全部'],
    },
  });
  onClick('backup-now', manualBackup);
  // The checks run side by side, each with its own catch, so one that fails holds up neither the
  // others nor the backup timer.
  document.addEventListener('store-ready', () => {
    showSealedNotes();
    tellTakenBack().catch((error) => console.warn('[Backup] 没能得知上次的替换是否完成:', error));
    showLostBanner().catch((error) => console.warn('[Backup] 没能得知有没有丢失的数据:', error));
    // The recycle bin comes later than all else.
    Store.read('trash').then(showSealedNotes, () => {});
    // One backup follows five seconds after the store is ready, and `onNewDay` covers a page that
    // stays open past the day.
    setTimeout(automaticBackup, FIRST_BACKUP_MS);
    onNewDay(automaticBackup);
  });
  const input = byId('import-file-input', HTMLInputElement);
  // The input itself is handed over, not its files. A page without it just gets no listener.
  input?.addEventListener('change', () => importChosenFile(input));
}
