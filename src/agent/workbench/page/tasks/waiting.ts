import { isWorkEnded } from '../../../../shell/backup/page/replace-data';
import { showToast } from '../../../../shell/ui/page/toast';
import { composer, giveContentBack } from '../composer/input-box';
import { conversation } from '../conversations/conversation';
import { openSession } from '../conversations/sessions';
import { workspace } from '../workspace/workspace';
import { dropWaiting } from './entries';
import { queue, type WaitingTask } from './queue';
import { tasks } from './running-tasks';
import { startTask } from './start-task';
import { type Task, type TaskContent, textOnly } from './task';

/** For whose end each remark waits. */
const remarkFor = new Map<string, Task>();

export function followEnds(): void {
  tasks.onRest.add((task) => tasks.isBusy || sendRemarks(task));
  tasks.onDone.add(sendRemarks);
  tasks.onChange.add(startNext);
}

export function addRemark(text: string, task: Task): void {
  remarkFor.set(text, task);
  composer.remarks.add(text);
  showToast('已排队插话，当前任务结束后自动发送');
}

/** What was said to a task goes out behind its answer, as one message, if there is one and nothing else is at work. */
function sendRemarks(task: Task): void {
  const { remarks } = composer;
  const said = remarks.items.filter((text) => (remarkFor.get(text) ?? task) === task);
  if (said.length === 0) return;
  remarks.items = remarks.items.filter((text) => !said.includes(text));
  for (const text of said) remarkFor.delete(text);
  const content = textOnly(said.join('\n\n'));
  const hasAnswered = task.stats.status === 'complete' || (task.isResting && !task.isDone);
  if (hasAnswered && !tasks.isBusy) void startOrGiveBack(content);
  else {
    giveContentBack(content);
    if (task.isStopped) composer.holdStopped();
    showToast('任务已结束，插话内容已退回输入框', 'info');
  }
}

async function startOrGiveBack(content: TaskContent, waiting?: WaitingTask): Promise<void> {
  if (await startTask(content, { waiting: waiting?.record, isRestored: waiting?.isLeft })) return;
  giveContentBack(content);
  if (waiting) dropWaiting(waiting.record);
}

/** What waited when the page or the application ended waits again. */
export function takeUpWaiting(): void {
  const { entries, id } = conversation;
  const left = entries.flatMap((record): WaitingTask[] => {
    if (record.type !== 'process' || !record.waits) return [];
    const { workspace: path, ...words } = record.waits;
    const pictures = conversation.picturesOf(record.timestamp - 1);
    return [{ content: { ...words, pictures }, conversation: id, workspace: path, record, isLeft: true }];
  });
  if (left.length === 0) return;
  queue.add(...left);
  startNext();
}

/** The queue moves on as soon as nothing runs, also after a stop or a failure. */
function startNext(): void {
  const [next, ...others] = queue.items;
  // Whoever still works writes into the conversation on the page.
  if (!next || isWorkEnded() || tasks.isBusy || (tasks.isRunning && next.conversation !== conversation.id)) return;
  queue.items = others;
  void begin(next);
}

async function begin(next: WaitingTask): Promise<void> {
  if (next.conversation !== conversation.id && !(await openSession(next.conversation)))
    return giveContentBack(next.content);
  workspace.path = next.workspace;
  await startOrGiveBack(next.content, next);
}
