import { localDateStr } from '../../../base/data/shared/dates';
import { byId, el } from '../../../base/dom/page/elements';
import { Store } from '../../store/page/store';
import { withoutCredentials } from '../../store/shared/snapshot';
import { showConfirm } from '../../ui/page/dialogs';
import { showToast } from '../../ui/page/toast';
import { readUserData, replaceData } from './replace-data';
import { buildExportPayload } from './snapshot';

/** Long enough for the browser to have read the file. */
const DOWNLOAD_MS = 60_000;

export async function exportData(): Promise<void> {
  const payload = await buildExportPayload('_exportDate');
  const withKeys = byId('settings-export-with-keys', HTMLInputElement)?.checked;
  const text = JSON.stringify(withKeys ? payload : withoutCredentials(payload), null, 2);
  const href = URL.createObjectURL(new Blob([text], { type: 'application/json' }));
  el('a', { href, download: `lorwen-backup-${localDateStr()}.json` }).click();
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_MS);
  showToast('数据导出成功', 'success');
}

/** Opens the file chooser. */
export function importData(): void {
  byId('import-file-input')?.click();
}

/** Takes the file that was chosen; the same one can be chosen again afterwards. */
export async function importChosenFile(input: HTMLInputElement): Promise<void> {
  const text = await input.files?.[0]?.text().catch(() => '');
  input.value = '';
  if (text === undefined) return;
  const data = readUserData(text);
  if (!data) return showToast('导入失败：文件格式错误', 'error');
  if (!(await showConfirm('导入数据会覆盖当前所有数据，确定继续吗？', '确认导入'))) return;
  await replaceData({
    data,
    name: '导入',
    refusal: '导入前备份失败，已中止导入。请先手动备份再试',
    success: '数据导入成功，页面将刷新',
    pauseMs: 500,
  });
}

/** Asks first. */
export async function clearAllData(): Promise<void> {
  if (!(await showConfirm('确定要清空所有数据吗？此操作不可恢复！', '清空数据'))) return;
  await replaceData({
    data: { appMode: Store.load('appMode', 'light') },
    name: '清空',
    refusal: '备份失败，已中止清空。请先手动备份再试',
    success: '所有数据已清空',
    pauseMs: 1500,
  });
}
