import { copyText } from '../../../../base/dom/page/clipboard';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { initMessageMenu } from '../../../../shell/ui/page/conversation/message-menu';
import { showConfirm, showConfirmWith } from '../../../../shell/ui/page/dialogs';
import type { MenuRow } from '../../../../shell/ui/page/item-menu';
import { showToast } from '../../../../shell/ui/page/toast';
import { cutBehind, mayHaveChangedFiles, taskIds, tasksBehind } from '../../shared/taking-back';
import { estimateContext } from '../composer/context-ring';
import { conversation } from '../conversations/conversation';
import { forgetTasks } from '../tasks/offers';
import { tasks } from '../tasks/running-tasks';
import { workspace } from '../workspace/workspace';
import { redraw, transcript } from './message-list';

/** More files aren't named one by one. */
const MAX_SHOWN = 30;
/** So long what was taken away can be had back. */
const UNDO_MS = 12_000;

/** The user's own messages lead back to themselves, but for a click that chooses messages. */
export function initTakingBack(): void {
  const { list } = transcript;
  initMessageMenu(list, 'agent-msg-ctx-menu', (message) => {
    const hasMenu = message.classList.contains('user') && !list.classList.contains('ai-selecting');
    return hasMenu ? entriesOf(Number(message.dataset.id)) : [];
  });
}

function entriesOf(timestamp: number): MenuRow[] {
  const at = (act: (index: number) => unknown) => (): void => {
    const index = conversation.entries.findIndex((entry) => entry.timestamp === timestamp);
    if (index >= 0) act(index);
  };
  return [
    { label: '对话回退到此处', icon: '#i-undo-2', act: at(unlessBusy(rewindChat)) },
    { label: '对话和代码回退到此处', icon: '#i-history', act: at(unlessBusy(rewindAll)) },
    'line',
    { label: '复制这条消息', icon: '#i-copy', act: at(copyMessage) },
  ];
}

const unlessBusy =
  (act: (index: number) => Promise<void>) =>
  (index: number): unknown =>
    tasks.isLocked ? showToast('Agent 正在运行中，请等待完成', 'warning') : tasks.prepare(() => act(index));

/** Whether the disk has it. */
async function cut(index: number, isUndone = false): Promise<boolean> {
  const isKept = await conversation.keep(cutBehind(conversation.entries, index, isUndone));
  redraw();
  estimateContext();
  return isKept;
}

async function rewindChat(index: number): Promise<void> {
  const before = conversation.entries;
  if (!(await cut(index))) return;
  const after = conversation.entries;
  const left = taskIds(after);
  await forgetTasks(taskIds(before).filter((id) => !left.includes(id)));
  // Once something new was said, or another conversation is open, the old end fits nowhere.
  const undo = async (): Promise<void> => {
    if (conversation.entries !== after) return showToast('对话已经接着往下走了，收不回来了', 'info');
    if (!(await conversation.keep(before))) return;
    redraw();
    estimateContext();
  };
  showToast('对话已回退到选定位置', 'success', UNDO_MS, { label: '撤销', act: undo });
}

/** The files first: the way back to them is in what would be cut. */
async function rewindAll(index: number): Promise<void> {
  const ids = tasksBehind(conversation.entries, index);
  if (ids?.length === 0) {
    showToast('该消息没有文件快照，仅回退对话', 'info');
    return rewindChat(index);
  }
  const { kept, lost, others } = await keptOf(ids ?? []);
  const gone = ids?.filter((id) => !kept.includes(id) && mayHaveChangedFiles(conversation.entries, id));
  const loss = lossOf(gone?.length, kept.length, lost);
  const replaced = await chooseReplaced(loss, others);
  if (!replaced) return;
  const [first] = kept;
  if (!first) return rewindChat(index);
  const restored = await restoreFiles(first, replaced);
  if (!restored) return;
  if (await cut(index, gone?.length === 0)) await forgetTasks(ids!);
  // The last: whoever reads it goes on with the next task.
  showToast(restored.notice, restored.isWhole ? 'success' : 'warning');
}

/** Who can't tell lets the restoring find out. */
const keptOf = (ids: string[]): Promise<{ kept: string[]; lost: string; others: string[] }> =>
  bridge!.ipc.invoke('agent-kept-files', ids).catch((error) => {
    console.warn('[Agent] 查询文件快照失败:', error);
    return { kept: ids, lost: '', others: [] };
  });

/**
 * What the user has to know before anything is cut; "" when all of it comes back. `gone` and `kept` count tasks; undefined:
 * their changes are mixed with those of others.
 */
function lossOf(gone: number | undefined, kept: number, lost: string): string {
  if (gone === undefined) return '更早的任务当时也在改文件，改动混在一起分不开，文件会保持现在的样子。只回退对话吗？';
  if (gone === 0) return lost && `${lost}。其余的可以恢复，仍然回退吗？`;
  const why = '改动前的副本已经清掉了，它们最多留 30 天，太占地方时会早一些';
  if (kept === 0) return `这之后改过的文件恢复不了：${why}。只回退对话，文件保持现在的样子？`;
  return `这之后有 ${gone} 个任务改过的文件恢复不了：${why}。能恢复的只有另外 ${kept} 个任务改过的。仍然回退吗？`;
}

const TO_OLD_VERSION = '也换回旧版本。现在的内容会留在「设置 → 文件备份」或系统回收站里';

/**
 * One question for all that the user has to know. Gives those of the files with the work of others that are to be replaced;
 * null: nothing is taken back.
 */
async function chooseReplaced(loss: string, others: string[]): Promise<string[] | null> {
  if (others.length === 0) return !loss || (await showConfirm(loss, '有文件恢复不了')) ? [] : null;
  const names = others.map((path) => path.split(/[\\/]/).at(-1));
  const shown = names.slice(0, MAX_SHOWN).join('、') + (names.length > MAX_SHOWN ? ` 等 ${names.length} 个文件` : '');
  const stays = `${shown} 后来又改过，里面可能有你自己写的内容，回退时会保持现在的样子。`;
  const isReplaced = await showConfirmWith(
    TO_OLD_VERSION,
    [stays, loss].filter(Boolean).join('\n\n'),
    '有文件后来又改过',
  );
  return isReplaced === null ? null : isReplaced ? others : [];
}

/** To before this task. null: they can't be restored, and the user was told why. */
async function restoreFiles(id: string, replaced: string[]): Promise<{ isWhole: boolean; notice: string } | null> {
  const answer = await bridge!.ipc.invoke('agent-rewind-files', id, replaced).catch((error) => {
    console.warn('[Agent] 文件回退失败:', error);
    return null;
  });
  if (!answer?.success) {
    showToast(answer ? `文件恢复失败: ${answer.error || '未知错误'}` : '文件回退失败：主进程通信异常', 'error');
    return null;
  }
  const { length } = answer.filesChanged ?? [];
  if (length > 0) workspace.onFilesChange.emit();
  const { notUndone, stayed } = answer;
  const notice = length > 0 ? `已恢复 ${length} 个文件` : notUndone ? '没有能恢复的文件' : '没有需要恢复的文件';
  return { isWhole: !notUndone, notice: [notice, stayed, notUndone].filter(Boolean).join('。') };
}

async function copyMessage(index: number): Promise<void> {
  const entry = conversation.entries[index]!;
  if (entry.type === 'process') return;
  if (await copyText(entry.displayContent || entry.content)) showToast('已复制到剪贴板');
  else showToast('复制失败', 'error');
}
