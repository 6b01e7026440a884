import { bridge } from '../../../../shell/bridge/page/bridge';
import { endStats } from '../../shared/task-stats';
import { composer } from '../composer/input-box';
import { conversation } from '../conversations/conversation';
import { storeLeft } from './entries';
import { interruptedOf } from './interrupted';
import { returnPrompt } from './returned-prompt';
import { tasks } from './running-tasks';
import type { Task } from './task';

const BEHIND_ANSWER = '后台的子任务已经停下，前面的回答都在。';

/**
 * Stops this task and no other. What it has done so far is kept, and its prompt comes back. `line` is what the
 * conversation says of it.
 */
export async function stopTask(task: Task | undefined, line = ''): Promise<void> {
  if (!task || task.isStopped) return;
  task.isStopped = true;
  tasks.onChange.emit();
  // By its answer everything that the task had to say has come: maybe that it was done.
  await bridge!.ipc
    .invoke('agent-cancel', { taskId: task.id })
    .catch((error) => console.warn('[Agent] 取消任务失败:', error));
  if (!task.isComplete) keepForLater(task, line);
  endStats(task.stats, task.isComplete ? 'complete' : 'cancelled', Date.now());
  tasks.remove(task);
}

function keepForLater(task: Task, line: string): void {
  storeLeft(task);
  // What was answered isn't asked again.
  if (!task.hasAnswered && returnPrompt(interruptedOf(task))) composer.holdStopped();
  if (line) conversation.say('system', task.hasAnswered ? BEHIND_ANSWER : line);
}
