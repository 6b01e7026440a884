import { bridge } from '../../../../shell/bridge/page/bridge';
import { notDone } from '../../../../shell/bridge/shared/failures';
import type { AgentRunRequest, AgentRunResult } from '../../../../shell/bridge/shared/types';
import { endStats } from '../../shared/task-stats';
import { storeLeft, storeReply } from './entries';
import { waitingRecords } from './queue';
import { type Asked, requestOf } from './request';
import { tasks } from './running-tasks';
import type { Task } from './task';

type Outcome = Partial<AgentRunResult> & { success: boolean };

/** Settles when the task has ended, however it ends. */
export async function runTask(task: Task, asked: Asked): Promise<void> {
  const outcome = await work(task, asked);
  // Whoever stops a task also ends it.
  if (!task.isStopped) endTask(task, outcome);
}

async function work(task: Task, asked: Asked): Promise<Outcome> {
  const others = tasks.working.filter((other) => other !== task).map(({ record }) => record);
  let request: AgentRunRequest;
  try {
    request = requestOf(task, asked, [...others, ...waitingRecords()]);
  } catch (error) {
    // No model is set up for it.
    return { ...notDone(error), end: 'refused' };
  }
  return bridge!.ipc.invoke('agent-run', request).catch(notDone);
}

/** For a task that nobody has stopped. */
export function endTask(task: Task, { success, result, error, end, ...more }: Outcome): void {
  const { turns, elapsedTime, filesChanged, work } = more;
  const isDone = success || task.isComplete;
  if (isDone && !task.hasReply) storeReply(task, result ?? '', { turns, elapsedTime, filesChanged, work });
  if (!isDone) {
    task.end = end;
    // Nobody has stopped it: the application ends.
    if (end === 'cancelled') storeLeft(task, true);
    else {
      storeLeft(task);
      task.error = error || '未知原因';
    }
  }
  endStats(task.stats, isDone ? 'complete' : end === 'cancelled' ? 'cancelled' : 'error', Date.now());
  tasks.remove(task);
}
