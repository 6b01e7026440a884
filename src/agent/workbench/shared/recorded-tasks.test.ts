/*
 * Checks which tasks are collected from several conversations, in what order and with which state,
 * and how their prompts are shortened for an export.
 */
import { expect, test } from 'vitest';
import type { AgentHistoryEntry, AgentHistoryMessage } from '../../../shell/store/shared/records';
import { exportedTasks, recordedTasks } from './recorded-tasks';

const say = (role: AgentHistoryMessage['role']): AgentHistoryEntry => ({ role, content: '', timestamp: 0 });
const work = (messageId: string, timestamp: number, prompt = messageId): AgentHistoryEntry => ({
  type: 'process',
  messageId,
  timestamp,
  prompt,
  steps: [],
});

test('tasks of all conversations, the newest first; only a reply before the next task ends one', () => {
  // The record of "done" stands directly behind "failed", so the reply belongs to "done" alone;
  // the system line between doesn't matter.
  const one = [say('user'), work('failed', 1), work('done', 5), say('system'), say('assistant')];
  // Three system lines use up the three entries that are looked at, so the reply behind them no
  // longer counts. The record without an id is dropped.
  const other = [work('late', 3, ''), say('system'), say('system'), say('system'), say('assistant'), work('', 9)];
  expect(recordedTasks([one, other]).map(({ taskId, prompt, isDone }) => [taskId, prompt, isDone])).toEqual([
    ['done', 'done', true],
    ['late', '(无内容)', false],
    ['failed', 'failed', false],
  ]);
});

test('an export names its tasks by the beginning of what was asked', () => {
  const [task] = exportedTasks(recordedTasks([[work('a', 1, '长'.repeat(300))]]));
  expect(task).toEqual({ taskId: 'a', ts: 1, prompt: '长'.repeat(200) });
});
