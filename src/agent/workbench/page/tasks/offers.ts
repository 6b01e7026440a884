import { cutText } from '../../../../base/data/shared/text';
import { byId, el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { ResumableSession } from '../../../../shell/bridge/shared/types';
import { Store } from '../../../../shell/store/page/store';
import { textButton } from '../../../../shell/ui/page/text-button';
import { showToast } from '../../../../shell/ui/page/toast';
import { agoText } from '../../shared/ago';
import { isOver, recordOfTask } from '../../shared/left-tasks';
import { composer } from '../composer/input-box';
import { conversation } from '../conversations/conversation';
import { getSessions, onForgotten, openSession } from '../conversations/sessions';
import { workspace } from '../workspace/workspace';
import type { Interrupted } from './interrupted';
import { leftTasks, takeOverLastTask, taskOfArchive } from './left-tasks';
import { forgetPrompt, returnPrompt } from './returned-prompt';
import { tasks } from './running-tasks';
import { startTask } from './start-task';
import { textOnly } from './task';

const PROMPT_LENGTH = 80;

interface Offer {
  title: string;
  prompt: string;
  ago: string;
  restore: () => unknown;
  ignore: () => unknown;
}

let card: HTMLElement | undefined;

/** At the page's start, once it is known what runs. */
export async function offerUnfinished(): Promise<void> {
  tasks.onStart.add(removeCard);
  // Whichever task has ended, the others that were cut off are on offer again. What it leaves itself is known.
  const isAnyLeft = (id: string): boolean => leftTasks.cutOff.some(({ taskId }) => taskId !== id);
  tasks.onEnd.add(({ id, facts }) => (facts.isRestored || isAnyLeft(id)) && offerArchive(id));
  conversation.onOpen.add(() => void takeOverLastTask().then(showOffer));
  onForgotten.add(() => offerArchive());
  workspace.onChange.add(leaveFolder);
  await takeOverLastTask();
  await offerArchive();
}

/** Elsewhere its prompt is that of another task. The card leads back. */
function leaveFolder(path: string | null): void {
  const { stopped } = leftTasks;
  if (stopped && stopped.workspace !== path) forgetPrompt(stopped.id);
}

function removeCard(): void {
  const hadFocus = card?.contains(document.activeElement);
  card?.remove();
  card = undefined;
  if (hadFocus) composer.box.focus({ preventScroll: true });
}

function showCard({ title, prompt, ago, restore, ignore }: Offer): void {
  card = el(
    'div',
    { class: 'agent-offer', role: 'group', 'aria-label': '未完成的任务' },
    el(
      'div',
      {},
      el('b', {}, title),
      el('p', { title: prompt }, cutText(prompt, PROMPT_LENGTH, '...')),
      el('p', {}, ago),
    ),
    textButton('恢复任务', restore, 'btn-primary'),
    textButton('忽略', ignore, 'btn-quiet'),
  );
  byId('agent-notices')?.append(card);
}

/** Offers a task that was paused while its user was away; at the end of the others, if any run. */
export function offerPaused(): void {
  if (!tasks.isLocked) showOffer();
  else followEnd();
}

function followEnd(): void {
  const leave = tasks.onChange.add(() => {
    if (tasks.isLocked) return;
    leave();
    showOffer();
  });
}

/** One card at most: what was cut off goes before what was stopped. */
function showOffer(): void {
  removeCard();
  if (tasks.isLocked) return;
  const [newest] = leftTasks.cutOff;
  const { stopped } = leftTasks;
  if (newest) showArchive(newest);
  else if (stopped) showStopped(stopped);
}

function showStopped(task: Interrupted): void {
  showCard({
    title: '🔄 发现未完成的任务',
    prompt: task.typed,
    ago: `${agoText(task.stoppedAt!, Date.now())}前中断`,
    restore() {
      if (task.workspace) workspace.path = task.workspace;
      removeCard();
      returnPrompt(task);
      showToast('任务已恢复，输入"继续"或直接发送原 prompt 即可继续');
    },
    ignore: () => forgetTasks([task.id]),
  });
}

function showArchive(session: ResumableSession): void {
  const { taskId, prompt, sessionId, turns, lastTurnAt, startedAt } = session;
  const ago = agoText(lastTurnAt || startedAt, Date.now());
  showCard({
    title: '🔄 发现中断的任务（可从断点续跑）',
    prompt: prompt || '（任务描述缺失）',
    ago: `${ago}前中断 · 已执行 ${turns || 0} 轮`,
    restore: () => restoreArchive(taskOfArchive(session), sessionId, turns || 0),
    ignore: () => forgetTasks([taskId]),
  });
}

/** Nobody goes on with these any more. */
export async function forgetTasks(ids: readonly string[]): Promise<void> {
  removeCard();
  for (const id of ids) {
    forgetPrompt(id);
    await leftTasks.drop(id);
  }
  // Nothing is offered while the conversation is being changed.
  if (tasks.isPreparing) void tasks.prepared.then(() => offerArchive());
  else await offerArchive();
}

/** Offers the newest task that was cut off. `except` is one whose end the user has just seen. */
async function offerArchive(except?: string): Promise<void> {
  const answer = await bridge!.ipc.invoke('agent-list-resumable-sessions').catch((error) => {
    console.warn('[Agent] 检测续跑存档失败:', error);
    return null;
  });
  const found: ResumableSession[] = [];
  for (const session of answer?.sessions ?? []) {
    if (session.taskId !== except && (await isCutOff(session))) found.push(session);
  }
  leftTasks.cutOff = found;
  showOffer();
}

/** What was stopped, or has its reply, is known to its conversation. */
async function isCutOff({ taskId, sessionId }: ResumableSession): Promise<boolean> {
  const isElsewhere = sessionId && sessionId !== conversation.id;
  // Whoever wants to go on in a conversation that can't be read is told then.
  const stored = isElsewhere
    ? await Store.read(`agentChatHistory_${sessionId}`).catch(() => null)
    : conversation.entries;
  const entries = stored ?? [];
  const record = recordOfTask(entries, taskId);
  const isStopped = record?.left && !record.left.isCutOff;
  return !record || !(isStopped || isOver(entries, record));
}

async function restoreArchive(task: Interrupted, sessionId: string | null, turns: number): Promise<void> {
  if (tasks.isLocked) return showToast('Agent 正在运行中，请等待完成', 'warning');
  const answer = await bridge!.ipc
    .invoke('agent-read-session-archive', task.id)
    .catch((error) => ({ success: false as const, error: `读取存档失败：${error.message}` }));
  if (!answer.success) return showToast(answer.error || '读取存档失败', 'error');
  if (answer.messages.length === 0) return showToast('存档损坏（无对话记录），请忽略该任务', 'error');
  const isElsewhere = sessionId && sessionId !== conversation.id && getSessions()[sessionId];
  if (isElsewhere && !(await openSession(sessionId))) return;
  leftTasks.cutOff = leftTasks.cutOff.filter(({ taskId }) => taskId !== task.id);
  removeCard();
  const content = textOnly(task.prompt || '请继续之前中断的任务');
  if (!(await startTask(content, { earlier: task, isRestored: true }))) return offerArchive();
  conversation.say(
    'system',
    `已从断点恢复：该任务此前执行了 ${turns} 轮，Lorwen将从中断处继续，不会重做已完成的步骤。`,
  );
}
