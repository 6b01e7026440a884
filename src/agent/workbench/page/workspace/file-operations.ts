/*
 * Builds the context-menu rows for folders and entries of the workspace and carries out what they
 * offer. An action that alters files first asks for a name or a confirmation, then hands one
 * bridge call to change(), which lets a single call run at a time and tells the outcome in a
 * toast. At the end it emits workspace.onFilesChange, so that listeners such as the file tree read
 * the disk anew.
 */
import { bridge } from '../../../../shell/bridge/page/bridge';
import { notDone } from '../../../../shell/bridge/shared/failures';
import type { FileEntry, Success } from '../../../../shell/bridge/shared/types';
import { showConfirm, showPrompt } from '../../../../shell/ui/page/dialogs';
import type { MenuRow } from '../../../../shell/ui/page/item-menu';
import { revealPath } from '../../../../shell/ui/page/open-path';
import { showToast } from '../../../../shell/ui/page/toast';
import { workspace } from './workspace';

/** One change at a time; questions may stay open meanwhile. */
let isChanging = false;

export const folderMenu = (path: string): MenuRow[] => [
  { label: '新建文件', icon: '#i-file-plus', act: () => void create(path, false) },
  { label: '新建文件夹', icon: '#i-folder-plus', act: () => void create(path, true) },
];

export const entryMenu = (entry: FileEntry): MenuRow[] => [
  { label: '打开文件所在位置', icon: '#i-folder-open', act: () => void revealPath(entry.path) },
  { label: '重命名', icon: '#i-pencil', act: () => void rename(entry) },
  { label: '删除', icon: '#i-trash-2', danger: true, act: () => void remove(entry) },
];

/**
 * `run` is a function and not a promise, so that a refused change never reaches the bridge.
 */
async function change(what: string, done: string, run: () => Promise<Success>): Promise<void> {
  if (isChanging) return showToast('文件操作进行中，请稍候', 'warning');
  isChanging = true;
  // A rejected call is turned into an answer here; thrown on, it would skip the reset below and
  // block later changes.
  const answer = await run().catch(notDone);
  isChanging = false;
  if (answer.success) showToast(done);
  else showToast(`${what}失败：${answer.error}`, 'error');
  // Also after a failure: the list was out of date, or part of a folder is gone.
  workspace.onFilesChange.emit();
}

async function create(folder: string, isDirectory: boolean): Promise<void> {
  const kind = isDirectory ? '文件夹' : '文件';
  const name = await showPrompt(`新建${kind}`, '', `输入${kind}名`);
  // An empty name ends it without a call or a toast.
  if (name) await change('创建', `${kind}已创建`, () => bridge!.ipc.invoke('agent-create', folder, name, isDirectory));
}

async function rename({ name, path }: FileEntry): Promise<void> {
  const wanted = await showPrompt('重命名', name, '输入新名称');
  // The name as it was is no change, so the bridge isn't asked.
  if (wanted && wanted !== name)
    await change('重命名', '已重命名', () => bridge!.ipc.invoke('agent-rename', path, wanted));
}

async function remove({ name, path, isDirectory }: FileEntry): Promise<void> {
  const what = isDirectory ? `文件夹「${name}」及其所有内容` : `文件「${name}」`;
  if (await showConfirm(`确定删除${what}吗？此操作不可恢复。`, '永久删除'))
    await change('删除', '已删除', () => bridge!.ipc.invoke('agent-delete', path));
}
