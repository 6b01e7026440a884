/*
 * Ties the events of tasks to what the page shows of them. From its start to its end a task has
 * one TaskWork, which hears its events and draws the cards; an assistant's message then clears the
 * stream. The handlers are never taken off, so `showWork` should run once: a second call would add
 * them again.
 */
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { toolLabel } from '../../../tools/shared/tool-card';
import { conversation } from '../conversations/conversation';
import { tasks } from '../tasks/running-tasks';
import type { Task } from '../tasks/task';
import { failureNotice } from './failure-notice';
import { transcript } from './message-list';
import { initProgressLine } from './progress-line';
import { followCompression } from './status-bar';
import { TaskWork } from './task-work';
import { workStream } from './work-stream';

const works = new Map<Task, TaskWork>();

/** Shows what running tasks do, each in its own cards. */
export function showWork(): void {
  tasks.onStart.add((task) => works.set(task, new TaskWork(task)));
  tasks.onEvent.add((event, task) => works.get(task)?.hear(event));
  // `end` closes what is still open before the entry goes; an event that came later would find no
  // TaskWork and draw no card.
  tasks.onEnd.add((task) => {
    works.get(task)?.end();
    works.delete(task);
    if (task.stats.status === 'error') transcript.append([failureNotice(task)]);
  });
  tasks.onChange.add(() => workStream.showBadges());
  conversation.onMessage.add(({ role }) => role === 'assistant' && workStream.clear());
  tasks.onEvent.add(logFailure);
  initProgressLine();
  followCompression();
}

/** The page itself makes no fuss about them: the cards tell, and the task's end. */
function logFailure(event: AgentProgressEvent): void {
  if (event.type === 'error' && !event.agentId) console.warn('任务错误(页面静默):', event.message);
  // A completed call can carry an error too. Unlike task errors, those of sub-agents' tools are
  // logged as well.
  const error = event.type === 'tool_error' || event.type === 'tool_complete' ? event.error : '';
  if (error && 'toolName' in event)
    console.warn(`工具错误(页面静默): ${toolLabel(event.toolName)}出错：${error.split('\n')[0]}`);
}
