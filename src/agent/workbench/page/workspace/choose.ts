/*
 * Lets the user choose the agent's workspace folder and shows the chosen one. Both ways of
 * choosing, by a click or after the folder has vanished, end in `pickWorkspace`, which opens the
 * dialog, syncs the memory and hands the path to `workspace`. The badge isn't updated there:
 * `showFolder` listens to the workspace's changes.
 */
import { errorMessage } from '../../../../base/data/shared/objects';
import { byId, onClick } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { showQuestion } from '../../../../shell/ui/page/dialogs';
import { openPath } from '../../../../shell/ui/page/open-path';
import { showToast } from '../../../../shell/ui/page/toast';
import { composer } from '../composer/input-box';
import { conversation } from '../conversations/conversation';
import { tasks } from '../tasks/running-tasks';
import { syncMemory } from './memory-sync';
import { workspace } from './workspace';

export function initWorkspace(): void {
  onClick('agent-workspace-badge', () => void selectWorkspace());
  onClick('agent-choose-folder', () => void selectWorkspace());
  onClick('agent-open-workspace-btn', openWorkspace);
  workspace.onChange.add(showFolder);
  // Draws the state that is already there, without waiting for a change.
  showFolder();
}

function showFolder(): void {
  const { path } = workspace;
  const badge = byId('agent-workspace-badge')!;
  badge.title = path ?? '点击选择工作区';
  badge.classList.toggle('workspace-badge-empty', !path);
  // A path may end in a separator: "D:\work\app\" splits into "D:", "work", "app" and "", and the
  // last part that isn't empty is "app".
  byId('agent-workspace-path')!.textContent = path?.split(/[\\/]/).findLast(Boolean) ?? '未选择';
  byId('agent-choose-folder')!.hidden = path !== null;
  composer.changePlaceholder();
}

/** The system's dialog makes the folder one that the agent may work in. false: not while a task runs. */
export async function selectWorkspace(): Promise<boolean> {
  if (tasks.isLocked) {
    showToast('Agent 正在执行中，请等待完成后再切换工作区', 'warning');
    return false;
  }
  // The question is asked only if there is both a folder to leave and a conversation to carry
  // over.
  const isSwitch = workspace.path !== null && conversation.entries.length > 0;
  const question = '切换后，当前对话会在新的工作区里继续。是否切换？';
  if (!isSwitch || (await showQuestion(question, '切换工作区'))) await pickWorkspace();
  // Also true when the user declined or picked nothing; it says only that no running task stood in
  // the way. Callers have to look at `workspace.path` for the result.
  return true;
}

/** The folder was renamed, moved or deleted. What was typed waits in the box. */
export async function replaceWorkspace(gone: string): Promise<void> {
  const question = `工作区文件夹「${gone}」不在了，可能被改名、移走或删除了。任务还没有开始，输入的内容都在。现在重新选一个文件夹吗？`;
  if (await showQuestion(question, '找不到工作区')) await pickWorkspace();
}

async function pickWorkspace(): Promise<void> {
  try {
    const chosen = await bridge!.ipc.invoke('pick-file-or-folder');
    // No answer from the dialog and a file instead of a folder are met with the same warning, and
    // the workspace stays as it was.
    if (!chosen?.isFolder) return showToast('请选择一个文件夹作为工作区', 'warning');
    // Must come before `choose`, while `workspace.path` still names the old folder. If it fails,
    // the catch below is reached and the folder isn't switched.
    if (workspace.path) await syncMemory(workspace.path, chosen.path);
    // The same one again: what it holds may be readable only now.
    if (chosen.path === workspace.path) workspace.onChange.emit(chosen.path);
    // The promise is awaited only after the box has the focus, so typing can go on meanwhile;
    // success is told only if it yields true.
    const kept = workspace.choose(chosen.path);
    composer.box.focus({ preventScroll: true });
    if (await kept) showToast('工作区已设置');
  } catch (error) {
    showToast(`选择工作区失败: ${errorMessage(error)}`, 'error');
  }
}

function openWorkspace(): void {
  if (workspace.path) void openPath(workspace.path);
  else showToast('请先选择工作区', 'warning');
}
