/*
 * Shows the list of backups and lets the user make one, go back to one, or fetch only lost data
 * from it. The buttons of a row lead to `restoreFromBackup` or `findLost`, and both hand the
 * change to `replaceData`, which makes the safety copy and reloads the page. Manual and automatic
 * backups use the same call, but the automatic one is silent when it succeeds.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { dayName } from '../../../base/data/shared/day-names';
import { byId } from '../../../base/dom/page/elements';
import { bridge } from '../../bridge/page/bridge';
import type { BackupFileInfo } from '../../bridge/shared/types';
import { emptyNote } from '../../settings/page/empty-note';
import { keyNames } from '../../store/page/key-names';
import { usesKeyFile } from '../../store/page/store';
import { diskReason } from '../../store/shared/disk-reason';
import { showConfirm } from '../../ui/page/dialogs';
import { nameInRow } from '../../ui/page/name-in-row';
import { showNotice } from '../../ui/page/notices';
import { showToast } from '../../ui/page/toast';
import { ENDS_WORK, replaceData } from './replace-data';

/**
 * Shared by the whole restore and by `findLost`; each adds its own `replace`.
 */
const RESTORE = {
  name: '恢复',
  refusal: '恢复前备份失败，已中止恢复',
  success: '数据已恢复',
  pauseMs: 1000,
} as const;

/** In the names of those that aren't the day's own. */
const KINDS = new Map([
  ['own', { tag: '手动备份', title: '你自己留下的' }],
  ['safety', { tag: '安全副本', title: '数据被替换之前自动留下的' }],
]);

/**
 * The trim keeps a stray space away when the day or the time is empty.
 */
export const momentOf = ({ date, time }: BackupFileInfo): string => `${dayName(date)} ${time}`.trim();

function row(file: BackupFileInfo): TemplateResult {
  const { name, sizeStr, lost } = file;
  // The kind is read from the end of the file name: one ending in '-own-12.json' gives 'own' and
  // its tag. Other names give no match, then '', which is not in the map, so no tag is shown.
  const kind = KINDS.get(/-(own|safety)-\d+\.json$/.exec(name)?.[1] ?? '');
  return html`<div class="list-row backup-row">
    <span class="backup-day">${momentOf(file)}</span>
    ${kind ? html`<span class="tag gold" title=${kind.title}>${kind.tag}</span>` : null}
    <span class="hint backup-size">${sizeStr}</span>
    ${lost.length > 0 ? recovery(name, lost) : null}
    <button class="btn btn-sm" type="button" aria-label=${nameInRow('恢复', momentOf(file))} @click=${() => restoreFromBackup(file)}>恢复</button>
  </div>`;
}

/** For the backup that is kept since a data file was damaged or has vanished. */
function recovery(name: string, lost: string[]): TemplateResult {
  // With four or more lost keys the button has a general label to stay short, while its title
  // still names each of them.
  return html`<button
    class="btn btn-sm btn-primary"
    type="button"
    title="只找回${keyNames(lost)}，其他数据不变"
    @click=${() => findLost(name)}
  >
    找回${lost.length > 3 ? '丢失的内容' : keyNames(lost)}
  </button>`;
}

/** Brings back what a backup is kept for; all else stays as it is. */
export const findLost = (name: string): Promise<void> =>
  replaceData({
    ...RESTORE,
    keepsWork: true,
    // 'lost' goes together with `keepsWork`: the main process doesn't end tasks for this part, so
    // the page must not treat them as ended either.
    replace: (ipc, copy) => ipc.invoke('restore-backup-file', name, 'lost', copy),
  });

async function contents(): Promise<TemplateResult | TemplateResult[]> {
  if (!bridge) return emptyNote('仅桌面端可用');
  try {
    // `true` asks for the backups on offer here; the banner leaves it out and gets the plain list.
    const files = await bridge.ipc.invoke('list-backup-files', true);
    return files?.length ? files.map(row) : emptyNote('暂无备份');
  } catch (error) {
    // A failure becomes a note in the list instead of being thrown, so `renderBackupList` can be
    // called without a catch.
    console.error('[Backup] 获取备份列表失败:', error);
    return emptyNote('获取备份列表失败');
  }
}

export async function renderBackupList(): Promise<void> {
  const list = byId('backup-list');
  if (!list) return;
  byId('backup-key-file')!.hidden = !usesKeyFile();
  // The loading note appears only in an empty list. Later refreshes keep the old rows until the
  // new ones have come.
  if (!list.firstElementChild) render(emptyNote('加载中...'), list);
  render(await contents(), list);
}

export async function manualBackup(): Promise<void> {
  if (!bridge) return showToast('仅桌面端可用', 'warning');
  try {
    await bridge.ipc.invoke('save-backup-file', 'own');
    showToast('备份成功', 'success');
    // Not awaited: the backup is already made, and the list reports its own failure.
    void renderBackupList();
  } catch (error) {
    console.error('手动备份失败:', error);
    showToast(`备份失败：${diskReason(error)}`, 'error');
  }
}

const QUESTION = `恢复此备份将覆盖当前所有数据，确定继续？${ENDS_WORK}`;

/** What can't be decrypted here, and what helps. */
export function sealedWarning(unreadable: readonly string[]): string {
  // Empty text lets the caller append the result without a check.
  if (unreadable.length === 0) return '';
  return `\n\n其中「${keyNames(unreadable)}」是在别的电脑或账户上加密的，在这里读不出来。想带过来的话，请在原来的电脑上「导出数据」，再到这里导入。`;
}

async function restoreFromBackup(file: BackupFileInfo): Promise<void> {
  if (!bridge) return;
  const { name } = file;
  try {
    // Read before the question is asked, so a damaged file stops here, with no task ended and no
    // safety copy made. It also tells which keys can't be decrypted, for the warning.
    const backup = await bridge.ipc.invoke('read-backup-file', name);
    if (!backup) return showToast('备份文件损坏，无法恢复', 'error');
    const question = `数据会回到${momentOf(file)}的样子。${QUESTION}${sealedWarning(backup.unreadable)}`;
    if (!(await showConfirm(question, '恢复备份'))) return;
  } catch (error) {
    console.error('读取备份失败:', error);
    return showToast('读取备份失败', 'error');
  }
  // Outside the try, since `replaceData` tells its own failures and a message about reading would
  // be wrong for them.
  await replaceData({ ...RESTORE, replace: (ipc, copy) => ipc.invoke('restore-backup-file', name, 'all', copy) });
}

/**
 * Lives as long as the page. Failure, failure, success, failure gives a notice for the first and
 * the last only.
 */
let isFailureTold = false;

/** One that fails is told, and those after it aren't until one has succeeded. */
export async function automaticBackup(): Promise<void> {
  try {
    // Passes no kind, unlike 'own' and 'safety'. Without a bridge nothing is called and the flag
    // is simply reset.
    await bridge?.ipc.invoke('save-backup-file');
    isFailureTold = false;
  } catch (error) {
    console.warn('自动备份失败:', error);
    if (!isFailureTold) void showNotice('今天的自动备份没能完成', diskReason(error));
    isFailureTold = true;
  }
}
