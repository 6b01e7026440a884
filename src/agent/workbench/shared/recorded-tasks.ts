/*
 * Collects the tasks found in stored conversations and prepares them for a diagnostics export.
 * Whether a task is done is read from the few entries behind its record; the list is then sorted
 * across conversations, can be tested against the last week, and is reduced to what an export
 * carries.
 */
import { DAY_MS } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';
import type { DiagnosticsRequest } from '../../../shell/bridge/shared/types';
import { hideLogins } from '../../../shell/log/shared/logins';
import type { AgentHistoryEntry } from '../../../shell/store/shared/records';

const WEEK_MS = 7 * DAY_MS;
const PROMPT_LENGTH = 200;

export interface RecordedTask {
  taskId: string;
  prompt: string;
  ts: number;
  /** Its reply stands in the conversation. */
  isDone: boolean;
}

/** Every task of these conversations that has begun, the newest first. */
export function recordedTasks(histories: readonly (readonly AgentHistoryEntry[])[]): RecordedTask[] {
  const tasks = histories.flatMap((entries) =>
    entries.flatMap((entry, index): RecordedTask[] => {
      if (entry.type !== 'process' || !entry.messageId) return [];
      const { messageId, prompt, timestamp } = entry;
      // Only the entries of the same conversation are passed on, so a reply in another one can't
      // end this task.
      const isDone = isAnswered(entries.slice(index + 1));
      return [{ taskId: String(messageId), prompt: String(prompt || '(无内容)'), ts: timestamp, isDone }];
    }),
  );
  return tasks.sort((a, b) => b.ts - a.ts);
}

/** Old records have up to two lines between the work and its reply. */
function isAnswered(behind: readonly AgentHistoryEntry[]): boolean {
  const next = behind.slice(0, 3);
  const end = next.findIndex(({ type }) => type === 'process');
  // If the next entry is a process record, `end` is 0 and the slice is empty: not answered.
  return next.slice(0, end < 0 ? 3 : end).some((entry) => entry.type !== 'process' && entry.role === 'assistant');
}

export const isOfLastWeek = ({ ts }: RecordedTask, now: number): boolean => ts >= now - WEEK_MS;

/**
 * Logins are hidden before the cut, as a cut through one could leave a piece that is no longer
 * recognised.
 */
export const exportedTasks = (tasks: readonly RecordedTask[]): NonNullable<DiagnosticsRequest['exportTasks']> =>
  tasks.map(({ taskId, ts, prompt }) => ({ taskId, ts, prompt: cutText(hideLogins(prompt), PROMPT_LENGTH) }));
