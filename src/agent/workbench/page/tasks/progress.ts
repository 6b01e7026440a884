import { bridge } from '../../../../shell/bridge/page/bridge';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { stepOf } from '../../shared/steps';
import { countEvent } from '../../shared/task-stats';
import { conversation } from '../conversations/conversation';
import { showLine } from '../transcript/message-list';
import { tellElsewhere } from './end-notice';
import { storeAnswer, storeReply } from './entries';
import { offerPaused } from './offers';
import { endTask } from './run-task';
import { tasks } from './running-tasks';
import { stopTask } from './stop-task';
import type { Task } from './task';

/** What comes in while the page doesn't know yet which tasks run. */
let early: AgentProgressEvent[] | null = [];

export function followProgress(): void {
  bridge?.ipc.on('agent-progress', (event) => (early ? early.push(event) : hear(event)));
}

/** The page knows what runs. */
export function hearAll(): void {
  const events = early ?? [];
  early = null;
  for (const event of events) hear(event);
}

/** Events of a task that has ended mean nothing any more; one without an id can only belong to the only one. */
function taskOf({ taskId, type }: AgentProgressEvent): Task | undefined {
  const task = taskId ? tasks.byId(taskId) : tasks.list.length === 1 ? tasks.list[0] : undefined;
  if (!task && type !== 'notify') console.info('[Agent] 事件不属于运行中的任务，丢弃:', taskId, type);
  return task;
}

function hear(event: AgentProgressEvent): void {
  const task = taskOf(event);
  if (!task) return;
  countEvent(task.stats, event, Date.now());
  const step = stepOf(event, Date.now());
  if (step) task.steps.push(step);
  // Whoever shows the work puts it away before the reply comes.
  tasks.onEvent.emit(event, task);
  if (event.agentId) hearSubAgent(event);
  else answer(event, task);
}

function hearSubAgent({ type, agentId }: AgentProgressEvent): void {
  if (type === 'confirm_timeout')
    conversation.say('system', `⏱️ 子任务（${agentId}）确认超时（10 分钟未响应），该子任务已停止，主任务不受影响。`);
}

/** While a task that has answered does its memory work, another conversation may be open. */
function say(task: Task, text: string): void {
  const isHere = conversation.entries.some((entry) => entry.type === 'process' && entry.messageId === task.id);
  if (isHere || !task.isDone) conversation.say('system', text);
}

/** A page that has just loaded may hear the same answer twice. */
function isStored({ message, turns }: Extract<AgentProgressEvent, { type: 'answer' }>, { record }: Task): boolean {
  const { entries } = conversation;
  const before = entries[entries.findIndex(({ timestamp }) => timestamp === record.timestamp) - 1];
  return before?.type !== 'process' && before?.content === message && before.meta?.turns === turns;
}

/** What the task's own events change in the conversation. */
function answer(event: AgentProgressEvent, task: Task): void {
  if (event.type === 'turn_start') tasks.wake(task);
  else if (event.type === 'complete') {
    const { message, turns, elapsedMs, filesChanged, work } = event;
    task.isComplete = true;
    if (!message?.trim() || task.hasReply) return;
    storeReply(task, message, { turns, elapsedMs, filesChanged, work });
    tasks.finish(task);
  } else if (event.type === 'answer') {
    if (isStored(event, task)) return;
    storeAnswer(task, event.message, { turns: event.turns, work: event.work });
    tasks.rest(task);
  } else if (event.type === 'auto_compress') say(task, event.message || '上下文已自动压缩');
  else if (event.type === 'notice') say(task, event.message);
  else if (event.type === 'confirm_timeout') {
    showLine('=== ⏱️ 确认超时，任务已暂停 ===');
    conversation.say(
      'system',
      '⏱️ 确认超时（10 分钟未响应），任务已暂停。已完成的步骤已保存，下次回来可点「恢复任务」继续。',
    );
    tellElsewhere('⏱️ 等你确认超过 10 分钟，任务已暂停', task);
    void stopTask(task).then(offerPaused);
  } else if (event.type === 'error') Object.assign(task, { error: event.message, end: event.end });
  else if (event.type === 'token_usage' && !event.utility) task.usage = event;
  else if (event.type === 'stats' && task.facts.isTakenUp) endTakenUp(task);
}

function endTakenUp(task: Task): void {
  if (task.isStopped) return;
  const { isComplete, error, end = 'cancelled' } = task;
  endTask(task, { success: isComplete, error, end });
}
