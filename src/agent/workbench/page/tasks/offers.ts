import { DAY_MS } from '../../../../base/data/shared/dates';
import { cutText } from '../../../../base/data/shared/text';
import { byId, el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { ResumableSession } from '../../../../shell/bridge/shared/types';
import { Store } from '../../../../shell/store/page/store';
import { textButton } from '../../../../shell/ui/page/text-button';
import { showToast } from '../../../../shell/ui/page/toast';
import { agoText } from '../../shared/ago';
import { formatTime } from '../../shared/durations';
import { hasReply } from '../../shared/history';
import { composer } from '../composer/input-box';
import { conversation } from '../conversations/conversation';
import { getSessions, onForgotten, openSession } from '../conversations/sessions';
import { workspace } from '../workspace/workspace';
import { discardArchive, type Interrupted } from './interrupted';
import { lastTask } from './last-task';
import { forgetPrompt, returnPrompt } from './returned-prompt';
import { tasks } from './running-tasks';
import { startTask } from './start-task';
import { textOnly } from './task';

const OFFERED_MS = DAY_MS;
const PROMPT_LENGTH = 80;

interface Offer {
  title: string;
  prompt: string;
  ago: string;
  restore: () => unknown;
  ignore: () => unknown;
}

let card: HTMLElement | undefined;
/**
 * They were cut off by the end of the application or the computer. The newest, which comes first, stays on offer until it
 * is taken or ignored.
 */
let cutOff: readonly ResumableSession[] = [];

/** At the page's start, once it is known what runs. */
export async function offerUnfinished(): Promise<void> {
  tasks.onStart.add(removeCard);
  // Whichever task has ended, the others that were cut off are on offer again. What it leaves itself is known.
  const isAnyLeft = (id: string): boolean => cutOff.some(({ taskId }) => taskId !== id);
  tasks.onEnd.add(({ id, facts }) => (facts.isRestored || isAnyLeft(id)) && offerArchive(id));
  conversation.onOpen.add(showOffer);
  onForgotten.add(() => offerArchive());
  workspace.onChange.add(leaveFolder);
  await offerArchive();
}

/** Going on elsewhere would be another task. */
function leaveFolder(path: string | null): void {
  const { task } = lastTask;
  if (!task || task.workspace === path) return;
  forgetPrompt(task.id);
  lastTask.drop();
  if (cutOff.length === 0) removeCard();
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
  if (!tasks.isLocked) return void showOffer();
  const leave = tasks.onChange.add(() => {
    if (tasks.isLocked) return;
    leave();
    void showOffer();
  });
}

/** One card at most: what was cut off goes before what was stopped. */
async function showOffer(): Promise<void> {
  lastTask.cutOff = cutOff.filter(isHere).map(taskOf);
  await lastTask.load();
  removeCard();
  if (tasks.isLocked) return;
  const [newest] = cutOff;
  if (newest) showArchive(newest);
  else showLastTask();
}

function showLastTask(): void {
  const { task, stoppedAt } = lastTask;
  const age = Date.now() - stoppedAt;
  if (!task || age >= OFFERED_MS) return;
  showCard({
    title: '🔄 发现未完成的任务',
    prompt: task.typed,
    ago: `${formatTime(age)} 前中断`,
    restore() {
      if (task.workspace) workspace.path = task.workspace;
      removeCard();
      returnPrompt(task);
      showToast('任务已恢复，输入"继续"或直接发送原 prompt 即可继续');
    },
    ignore: () => forgetTasks([task.id], conversation.id),
  });
}

const taskOf = ({ taskId, prompt, workDir }: ResumableSession): Interrupted => {
  return { id: taskId, typed: prompt, prompt, workspace: workDir, steps: [] };
};

/** Whether it goes on in the conversation on the page. */
const isHere = ({ sessionId }: ResumableSession): boolean =>
  !sessionId || sessionId === conversation.id || !getSessions()[sessionId];

function showArchive(session: ResumableSession): void {
  const { taskId, prompt, sessionId, turns, lastTurnAt, startedAt } = session;
  const ago = agoText(lastTurnAt || startedAt, Date.now());
  showCard({
    title: '🔄 发现中断的任务（可从断点续跑）',
    prompt: prompt || '（任务描述缺失）',
    ago: `${ago}前中断 · 已执行 ${turns || 0} 轮`,
    restore: () => restoreArchive(taskOf(session), sessionId, turns || 0),
    ignore: () => forgetTasks([taskId], sessionId),
  });
}

/** Nobody goes on with these any more. */
export async function forgetTasks(ids: readonly string[], sessionId: string | null): Promise<void> {
  removeCard();
  for (const id of ids) {
    forgetPrompt(id);
    await discardArchive(id);
    await lastTask.forget(id, sessionId);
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
    if (session.taskId === except) continue;
    if (await isAnswered(session)) await discardArchive(session.taskId);
    else found.push(session);
  }
  cutOff = found;
  await showOffer();
}

/** The application ended between the reply and the end of its memory work. */
async function isAnswered({ taskId, sessionId }: ResumableSession): Promise<boolean> {
  const isElsewhere = sessionId && sessionId !== conversation.id;
  // Whoever wants to go on in a conversation that can't be read is told then.
  const stored = isElsewhere
    ? await Store.read(`agentChatHistory_${sessionId}`).catch(() => null)
    : conversation.entries;
  const entries = stored ?? [];
  const record = entries.findLast((entry) => entry.type === 'process' && entry.messageId === taskId);
  return record?.type === 'process' && hasReply(entries, record);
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
  cutOff = cutOff.filter(({ taskId }) => taskId !== task.id);
  removeCard();
  const content = textOnly(task.prompt || '请继续之前中断的任务');
  if (!(await startTask(content, { earlier: task, isRestored: true }))) return offerArchive();
  conversation.say(
    'system',
    `已从断点恢复：该任务此前执行了 ${turns} 轮，Lorwen将从中断处继续，不会重做已完成的步骤。`,
  );
}
