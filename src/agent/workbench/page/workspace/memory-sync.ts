/*
 * Offers to take memories along when the user moves to another workspace. syncMemory() reads both
 * folders, decides from the two lists whether there is anything to ask, and puts the question
 * through ask() into one shared dialog; the target is written only on the answer 'copy'. The
 * buttons wired by initMemorySync() and the closing of the dialog all answer through `settle`,
 * which holds the resolver of the question asked last.
 */
import { byId, onClick, setText } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { notOk } from '../../../../shell/bridge/shared/failures';
import { Dialog } from '../../../../shell/ui/page/dialog';
import { showToast } from '../../../../shell/ui/page/toast';
import { isSameMemory, type Memory, memoriesOf, memoryFolder } from '../../shared/memory-sync';

/**
 * null: the dialog was closed without a choice, and nothing is written or said.
 */
type Choice = 'copy' | 'keep' | null;

interface Question {
  title: string;
  text: string;
  copy: string;
  /** Without it there is nothing to keep. */
  keep?: string;
  cancel: string;
}

/**
 * Does nothing until ask() puts a resolver here.
 */
let settle: (choice: Choice) => void = () => {};
const dialog = new Dialog('memory-sync-modal', { onClosed: () => settle(null) });

export function initMemorySync(): void {
  const choose = (choice: Choice) => () => {
    // Settles before closing, because closing calls settle(null). A promise keeps its first
    // result, so that null comes too late; the other way round it could win over the choice.
    settle(choice);
    dialog.close();
  };
  onClick('memory-sync-copy', choose('copy'));
  onClick('memory-sync-keep', choose('keep'));
}

function ask({ title, text, copy, keep = '', cancel }: Question): Promise<Choice> {
  setText('memory-sync-title', title);
  setText('memory-sync-text', text);
  setText('memory-sync-copy', copy);
  setText('memory-sync-keep', keep);
  setText('memory-sync-cancel', cancel);
  // The button stays in the page between questions, so it is shown or hidden anew each time.
  byId('memory-sync-keep')!.hidden = !keep;
  return new Promise((resolve) => {
    settle = resolve;
    // Enter alone replaces nothing.
    dialog.open(byId(keep ? 'memory-sync-keep' : 'memory-sync-copy'));
  });
}

/** When the user goes on in another folder: what the agent has learnt in the old one may come along. */
export async function syncMemory(from: string, to: string): Promise<void> {
  if (from === to) return;
  // A failed call comes back as { error } and doesn't reject, so one bad folder doesn't hide what
  // the other gave.
  const [own, other] = await Promise.all([read(from), read(to)]);
  if ('error' in own) console.warn('[Agent] 读取记忆目录失败，跳过同步:', own.error);
  if ('error' in own || own.memories.length === 0) return;
  // Not to be taken for an empty folder: offerCopy() would then say that there are no memories in
  // the target.
  if ('error' in other) return showToast(`没能读取新工作区的记忆，这次先不同步：${other.error}`, 'warning');
  if (isSameMemory(own.memories, other.memories)) return showToast('两个工作区记忆一致，无需同步');
  // Own memories aren't empty here, so only the target decides between the two questions.
  await (other.memories.length === 0 ? offerCopy(own.memories, to) : offerChoice(own.memories, other.memories, to));
}

async function read(workspace: string): Promise<{ memories: Memory[] } | { error: string }> {
  const answer = await bridge!.ipc
    .invoke('memory-bundle', { action: 'read', dirPath: memoryFolder(workspace) })
    .catch(notOk);
  return answer.ok ? { memories: memoriesOf(answer) } : { error: answer.error };
}

async function offerCopy(memories: Memory[], to: string): Promise<void> {
  const choice = await ask({
    title: '带记忆到新工作区？',
    text: `当前工作区有 ${memories.length} 条记忆，目标工作区「${to}」还没有记忆。\n是否把当前记忆拷贝过去，在新工作区继续学习？`,
    copy: '拷贝过去',
    cancel: '从空白开始',
  });
  if (choice === 'copy') await write(memories, to, `已拷贝 ${memories.length} 条记忆到新工作区`);
}

async function offerChoice(own: Memory[], other: Memory[], to: string): Promise<void> {
  const choice = await ask({
    title: '两个工作区记忆不同',
    text: `当前工作区记忆 ${own.length} 条，目标工作区「${to}」记忆 ${other.length} 条，内容存在差异。\n你想怎么处理目标工作区的记忆？`,
    copy: '用当前记忆覆盖目标',
    keep: '保留目标原有记忆',
    cancel: '取消',
  });
  if (choice === 'copy') await write(own, to, '已用当前记忆覆盖目标工作区，原来的留在它的 .lorwen/memory-replaced 里');
  if (choice === 'keep') showToast('已保留目标工作区原有记忆');
}

async function write(files: Memory[], to: string, done: string): Promise<void> {
  const answer = await bridge!.ipc
    .invoke('memory-bundle', { action: 'write', dirPath: memoryFolder(to), files })
    .catch(notOk);
  if (answer.ok) showToast(done);
  else showToast(`记忆没能写进新工作区：${answer.error}`, 'error');
}
