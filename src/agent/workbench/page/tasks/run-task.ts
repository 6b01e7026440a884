import { bridge } from '../../../../shell/bridge/page/bridge';
import { notDone } from '../../../../shell/bridge/shared/failures';
import type { AgentRunRequest, AgentRunResult } from '../../../../shell/bridge/shared/types';
import { CANCELLED } from '../../../tools/shared/cancelled';
import { isRetryable } from '../../shared/retry';
import { endStats } from '../../shared/task-stats';
import { storeLeft, storeReply } from './entries';
import { goOnByPrompt, readArchive } from './interrupted';
import { waitingRecords } from './queue';
import { type Asked, permissionsNow, requestOf } from './request';
import { tasks } from './running-tasks';
import type { Task } from './task';

/** Before the second try and the third, in ms. */
const PAUSES = [1000, 3000];

type Outcome = Partial<AgentRunResult> & { success: boolean };

/** Settles when the task has ended, however it ends. */
export async function runTask(task: Task, asked: Asked): Promise<void> {
  const outcome = await work(task, asked).catch((error) => {
    console.error('[Agent] sendMessage 执行失败:', error);
    return notDone(error);
  });
  // Whoever stops a task also ends it.
  if (!task.isStopped) endTask(task, outcome);
}

async function work(task: Task, asked: Asked): Promise<Outcome> {
  const others = tasks.working.filter((other) => other !== task).map(({ record }) => record);
  let request = requestOf(task, asked, [...others, ...waitingRecords()]);
  for (let tries = 0; ; tries++) {
    const outcome: Outcome = await bridge!.ipc.invoke('agent-run', request).catch(notDone);
    const isOver = outcome.success || outcome.retried || task.isComplete || task.isStopped;
    if (isOver || tries === PAUSES.length || !isRetryable(outcome.error ?? '')) return outcome;
    await pause(task, tries);
    request = await repeated(task, request);
    if (task.isStopped) return outcome;
  }
}

async function pause(task: Task, tries: number): Promise<void> {
  const { stats } = task;
  Object.assign(stats, { status: 'running', completedAt: null });
  stats.retryNote = `网络波动，自动重试中 (${tries + 1}/${PAUSES.length})`;
  tasks.onChange.emit();
  await new Promise((done) => setTimeout(done, PAUSES[tries]));
  stats.retryNote = '';
  tasks.onChange.emit();
}

/** Goes on from where the last try came to: what is done isn't done again. */
async function repeated(task: Task, first: AgentRunRequest): Promise<AgentRunRequest> {
  const resume = await readArchive(task.id, first.sessionId!);
  // The user may have withdrawn what the last try was allowed.
  const request = { ...first, ...permissionsNow() };
  if (resume) return { ...request, prompt: resume.prompt, resume, images: [] };
  const { prompt, rule } = goOnByPrompt(task.record.prompt, task.steps);
  if (!rule) return request;
  return { ...request, prompt, systemPrompt: [request.systemPrompt, rule].filter(Boolean).join('\n\n') };
}

/** For a task that nobody has stopped. */
export function endTask(task: Task, { success, result, error, ...more }: Outcome): void {
  const { turns, elapsedTime, filesChanged, work } = more;
  const isDone = success || task.isComplete;
  if (isDone && !task.hasReply) storeReply(task, result ?? '', { turns, elapsedTime, filesChanged, work });
  if (!isDone) {
    // Nobody has stopped it: the application ends.
    if (error === CANCELLED) storeLeft(task, true);
    else {
      storeLeft(task);
      task.error = error || '未知原因';
    }
  }
  endStats(task.stats, isDone ? 'complete' : error === CANCELLED ? 'cancelled' : 'error', Date.now());
  tasks.remove(task);
}
