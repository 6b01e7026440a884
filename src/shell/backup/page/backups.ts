import { html, render, type TemplateResult } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { bridge } from '../../bridge/page/bridge';
import type { BackupFileInfo } from '../../bridge/shared/types';
import { Store, usesKeyFile } from '../../store/page/store';
import { showConfirm } from '../../ui/page/dialogs';
import { showToast } from '../../ui/page/toast';
import { readUserData, replaceData } from './replace-data';
import { buildExportPayload } from './snapshot';

/** The time of day in the name of a copy that was kept before the data were replaced. */
const SAFETY_TIME = /-safety-(\d\d)(\d\d)\d\d\.json$/;

function row({ name, date, sizeStr }: BackupFileInfo): TemplateResult {
  const [, hours, minutes] = SAFETY_TIME.exec(name) ?? [];
  return html`<div class="list-row backup-row">
    <span class="backup-day">${date}</span>
    ${hours ? html`<span class="tag gold" title="数据被替换之前自动留下的">${hours}:${minutes} 安全副本</span>` : null}
    <span class="hint backup-size">${sizeStr}</span>
    <button
      class="btn btn-sm"
      type="button"
      @click=${(event: Event) => {
        event.stopPropagation();
        void restoreFromBackup(name);
      }}
    >
      恢复
    </button>
  </div>`;
}

const note = (text: string): TemplateResult => html`<p class="hint">${text}</p>`;

async function contents(): Promise<TemplateResult | TemplateResult[]> {
  if (!bridge) return note('仅桌面端可用');
  try {
    const files = await bridge.ipc.invoke('list-backup-files');
    return files?.length ? files.map(row) : note('暂无备份');
  } catch (error) {
    console.error('[Backup] 获取备份列表失败:', error);
    return note('获取备份列表失败');
  }
}

export async function renderBackupList(): Promise<void> {
  const list = byId('backup-list');
  if (!list) return;
  byId('backup-key-file')!.hidden = !usesKeyFile();
  if (!list.firstElementChild) render(note('加载中...'), list);
  render(await contents(), list);
}

export async function manualBackup(): Promise<void> {
  if (!bridge) return showToast('仅桌面端可用', 'warning');
  try {
    await bridge.ipc.invoke('save-backup-file', JSON.stringify(await buildExportPayload('_backupDate')));
    showToast('备份成功', 'success');
    void renderBackupList();
  } catch (error) {
    console.error('手动备份失败:', error);
    showToast('备份失败', 'error');
  }
}

async function restoreFromBackup(name: string): Promise<void> {
  if (!(await showConfirm('恢复此备份将覆盖当前所有数据，确定继续？', '恢复备份'))) return;
  let text: string;
  try {
    text = (await bridge?.ipc.invoke('read-backup-file', name)) ?? '';
  } catch (error) {
    console.error('读取备份失败:', error);
    return showToast('读取备份失败', 'error');
  }
  const data = readUserData(text);
  if (!data) return showToast('备份文件损坏，无法恢复', 'error');
  await replaceData({
    data,
    name: '恢复',
    refusal: '恢复前备份失败，已中止恢复',
    success: '数据已恢复',
    pauseMs: 1000,
  });
}

/** The day's snapshot. One without the keys that were set aside at this start would replace their last copy. */
export async function automaticBackup(): Promise<void> {
  const missing = Store.getLoadCorruptKeys().join(', ');
  if (missing) {
    console.warn(`[Backup] 检测到损坏数据文件已隔离（${missing}），跳过本次自动备份以保护之前的恢复点`);
    return;
  }
  try {
    await bridge?.ipc.invoke('save-backup-file', JSON.stringify(await buildExportPayload('_backupDate')));
  } catch (error) {
    console.warn('自动备份失败:', error);
  }
}
