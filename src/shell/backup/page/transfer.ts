import { localDateStr } from '../../../base/data/shared/dates';
import { byId } from '../../../base/dom/page/elements';
import { bridge } from '../../bridge/page/bridge';
import type { PageBridge } from '../../bridge/shared/page-bridge';
import { clearPageStorage } from '../../start/page/root-theme';
import { SECRET_PREFIX } from '../../store/shared/secret-parts';
import { readUserData } from '../../store/shared/snapshot';
import { showConfirm, showConfirmWith } from '../../ui/page/dialogs';
import { offerFile } from '../../ui/page/downloads';
import { showToast } from '../../ui/page/toast';
import { sealedWarning } from './backups';
import { ENDS_WORK, replaceData } from './replace-data';

export async function exportData(): Promise<void> {
  if (!bridge) return showToast('仅桌面端可用', 'warning');
  const keysBox = byId('settings-export-with-keys', HTMLInputElement);
  try {
    const { text, left } = await bridge.ipc.invoke('export-data', keysBox?.checked ?? false);
    const isSaved = await offerFile(`lorwen-backup-${localDateStr()}.json`, text);
    // It is meant for this file: the next one may be made weeks later, by a key, on another page.
    if (isSaved && keysBox) keysBox.checked = false;
    if (!isSaved) showToast('导出的文件没有存下来，再试一次吧', 'warning');
    else if (left === 0) showToast('数据导出成功');
    else showToast(`数据导出成功，只是思维链的图片或技能太大，有 ${left} 个没装下`, 'warning');
  } catch (error) {
    console.error('导出失败:', error);
    showToast('导出失败，请重试', 'error');
  }
}

/** Characters. One message holds some more, but far too long ones end the page. */
const MESSAGE_ROOM = 5_000_000;

async function bringImport({ ipc }: PageBridge, text: string): Promise<void> {
  for (let at = 0; at < text.length; at += MESSAGE_ROOM)
    await ipc.invoke('bring-import', text.slice(at, at + MESSAGE_ROOM), at === 0);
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
  if (!readUserData(text)) return showToast('导入失败：文件格式错误', 'error');
  if (bridge) await bringImport(bridge, text);
  const question = `导入数据会覆盖当前所有数据，确定继续吗？${ENDS_WORK}${sealedWarning(await unreadableIn(text))}`;
  if (!(await showConfirm(question, '确认导入'))) {
    void bridge?.ipc.invoke('bring-import', '', true);
    return;
  }
  await replaceData({
    name: '导入',
    replace: (ipc, copy) => ipc.invoke('import-data', null, copy),
    refusal: '导入前备份失败，已中止导入。请先手动备份再试',
    success: '数据导入成功，页面将刷新',
    pauseMs: 500,
  });
}

/** An export can be read everywhere, but a backup of another computer may have been chosen. */
async function unreadableIn(text: string): Promise<string[]> {
  if (!text.includes(SECRET_PREFIX)) return [];
  return (await bridge?.ipc.invoke('check-import', null))?.unreadable ?? [];
}

const CLEAR_QUESTION = `确定要清空所有数据吗？正在进行的任务和聊天会先停下来。日记、账单、聊天和设置以后还能用备份恢复；人格模板、敏感条目、手机配对、MCP 服务，还有 Agent 的记忆、准则和没做完的任务不在备份里，清掉就没有了。

会留下的：备份（连同恢复时要用的图片、文件备份和安全规则）、你自己的技能和音乐，还有界面的样子。

电脑要送人或卖掉的话，请把备份也删除，那样就只留下技能、音乐和界面的样子。`;

/** Asks first. */
export async function clearAllData(): Promise<void> {
  const withBackups = await showConfirmWith('备份也一起删除', CLEAR_QUESTION, '清空数据');
  if (withBackups === null) return;
  await replaceData({
    name: '清空',
    async replace(ipc, copy) {
      const refused = await ipc.invoke('clear-data', copy, withBackups);
      if (!refused || refused.othersReplaced) clearPageStorage();
      return refused;
    },
    refusal: '备份失败，已中止清空。请先手动备份再试',
    success: '所有数据已清空',
    pauseMs: 1500,
  });
}
