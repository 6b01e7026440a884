import { cutText } from '../../../../base/data/shared/text';
import { byId, el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { ResumableSession } from '../../../../shell/bridge/shared/types';
import { Store } from '../../../../shell/store/page/store';
import type { AgentHistoryEntry } from '../../../../shell/store/shared/records';
import { showToast } from '../../../../shell/ui/page/toast';
import { agoText } from '../../shared/continuing';
import { hasReply } from '../../shared/history';
import { formatTime } from '../../shared/labels';
import { conversation } from '../conversations/conversation';
import { getSessions } from '../conversations/sessions';
import { workspace } from '../workspace/workspace';
import { discardArchive, type Interrupted, interruptedOf } from './interrupted';
import { lastTask } from './last-task';
import { forgetPrompt, returnPrompt, withdrawPrompt } from './returned-prompt';
import { tasks } from './running-tasks';
import { startTask } from './start-task';
import { type Task, textOnly } from './task';

const OFFERED_MS = 86_400_000; // 24 hours
const PROMPT_LENGTH = 80;

interface Offer {
  title: string;
  prompt: string;
  ago: string;
  task: Interrupted;
  restore: () => void;
}

let card: HTMLElement | undefined;

export function followOffers(): void {
  tasks.onStart.add(removeCard);
  tasks.onEnd.add((task) => void offerNext(task));
  conversation.onOpen.add(() => void offerLastTask());
  workspace.onChange.add((path) => {
    const { state } = lastTask;
    if (!state || state.workspace === path) return;
    forgetPrompt(state.completedWork?.messageId);
    lastTask.drop();
    removeCard();
  });
}

function removeCard(): void {
  card?.remove();
  card = undefined;
  lastTask.offered = null;
}

function showCard({ title, prompt, ago, task, restore }: Offer): void {
  removeCard();
  const button = (label: string, kind: string, act: () => void): HTMLElement => {
    const element = el('button', { class: `btn btn-sm ${kind}`, type: 'button' }, label);
    element.addEventListener('click', act);
    return element;
  };
  const about = el('div', {}, el('b', {}, title), el('p', { title: prompt }, cutText(prompt, PROMPT_LENGTH, '...')));
  about.append(el('p', {}, ago));
  const buttons = [button('恢复任务', 'btn-primary', restore), button('忽略', 'btn-quiet', () => void dismiss(task))];
  card = el('div', { class: 'agent-offer', role: 'group', 'aria-label': '未完成的任务' }, about, ...buttons);
  byId('agent-notices')?.append(card);
}

async function dismiss({ id }: Interrupted): Promise<void> {
  await discardArchive(id);
  if (lastTask.state?.completedWork?.messageId === id) lastTask.drop();
  forgetPrompt(id);
  removeCard();
  if (!(await offerArchive())) showLastTask();
}

/** A restored task made room for the next one; what it leaves itself is known. */
async function offerNext({ id, facts }: Task): Promise<void> {
  if (facts.isRestored) await offerArchive(id);
}

/** The conversation was opened: what was left there unfinished. */
async function offerLastTask(): Promise<void> {
  removeCard();
  await lastTask.load();
  showLastTask();
}

function showLastTask(): void {
  const { state } = lastTask;
  const task = state && interruptedOf(state);
  if (!task || card || tasks.isLocked || Date.now() - state.timestamp >= OFFERED_MS) return;
  showCard({
    title: '🔄 发现未完成的任务',
    prompt: state.prompt,
    ago: `${formatTime(Date.now() - state.timestamp)} 前中断`,
    task,
    restore() {
      if (task.workspace) workspace.path = task.workspace;
      removeCard();
      returnPrompt(task);
      showToast('任务已恢复，输入"继续"或直接发送原 prompt 即可继续');
    },
  });
}

/** Offers the newest task that was cut off. `except` is one whose end the user has just seen. */
export async function offerArchive(except?: string): Promise<boolean> {
  if (tasks.isLocked) return false;
  const answer = await bridge!.ipc.invoke('agent-list-resumable-sessions').catch((error) => {
    console.warn('[Agent] 检测续跑存档失败:', error);
    return null;
  });
  for (const session of answer?.sessions ?? []) {
    if (session.taskId === except) continue;
    if (await isAnswered(session)) await discardArchive(session.taskId);
    else return showArchive(session);
  }
  return false;
}

/** Killed between its reply and the end of its memory work. */
async function isAnswered({ taskId, sessionId }: ResumableSession): Promise<boolean> {
  const stored =
    sessionId && sessionId !== conversation.id
      ? await Store.read(`agentChatHistory_${sessionId}`)
      : conversation.entries;
  const entries = (Array.isArray(stored) ? stored : []) as readonly AgentHistoryEntry[];
  const record = entries.findLast((entry) => entry.type === 'process' && entry.messageId === taskId);
  return record?.type === 'process' && hasReply(entries, record);
}

function showArchive({ taskId, prompt, workDir, sessionId, turns, lastTurnAt, startedAt }: ResumableSession): boolean {
  if (tasks.isLocked) return false;
  const task = { id: taskId, typed: prompt, prompt, workspace: workDir, steps: [] };
  const ago = agoText(lastTurnAt || startedAt, Date.now());
  showCard({
    title: '🔄 发现中断的任务（可从断点续跑）',
    prompt: prompt || '（任务描述缺失）',
    ago: `${ago}前中断 · 已执行 ${turns || 0} 轮`,
    task,
    restore: () => void restoreArchive(task, sessionId, turns || 0),
  });
  if (!sessionId || sessionId === conversation.id) lastTask.offered = task;
  return true;
}

async function restoreArchive(task: Interrupted, sessionId: string | null, turns: number): Promise<void> {
  if (tasks.isLocked) {
    showToast('Agent 正在运行中，请等待完成', 'warning');
    return;
  }
  const answer = await bridge!.ipc
    .invoke('agent-read-session-archive', task.id)
    .catch((error) => ({ success: false as const, error: `读取存档失败：${error.message}` }));
  if (!answer.success) return showToast(answer.error || '读取存档失败', 'error');
  if (answer.messages.length === 0) return showToast('存档损坏（无对话记录），请忽略该任务', 'error');
  const isElsewhere = sessionId && sessionId !== conversation.id && getSessions()[sessionId];
  if (isElsewhere) await conversation.open(sessionId);
  removeCard();
  withdrawPrompt(task.id);
  conversation.say(
    'system',
    `已从断点恢复：该任务此前执行了 ${turns} 轮，Lorwen将从中断处继续，不会重做已完成的步骤。`,
  );
  await startTask(textOnly(task.prompt || '请继续之前中断的任务'), { restores: task });
}
