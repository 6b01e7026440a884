import { cutText } from '../../../base/data/shared/text';
import type { AgentHistoryEntry, AgentProcessEntry } from '../../../shell/store/shared/records';
import { hasReply } from './history';

type Entries = readonly AgentHistoryEntry[];

const MAX_SAID = 10;
const MAX_LENGTH = 2000; // characters of each message
const SAID_SINCE = '任务停下以后，对话里又说了下面这些。和原来的要求不一样时，以这里为准：';

/** The latest record of a task. One that was gone on with has several. */
export const recordOfTask = (entries: Entries, taskId: string): AgentProcessEntry | undefined =>
  entries.findLast((entry): entry is AgentProcessEntry => entry.type === 'process' && entry.messageId === taskId);

/**
 * Whether nobody goes on with a task any more. What its user has stopped is over once they have asked for something else and
 * got it; what was cut off waits for them.
 */
export function isOver(entries: Entries, record: AgentProcessEntry): boolean {
  if (record.isOver || hasReply(entries, record)) return true;
  const { left } = record;
  if (!left || left.isCutOff) return false;
  const next = entries.findIndex(
    (entry) => entry.type !== 'process' && entry.role === 'user' && entry.timestamp > left.at,
  );
  return next >= 0 && entries.slice(next).some((entry) => entry.type !== 'process' && entry.role === 'assistant');
}

/** The records of the tasks that were stopped or have failed and can be gone on with, the newest first. */
export function leftRecords(entries: Entries): AgentProcessEntry[] {
  const records = entries.filter((entry) => entry.type === 'process').toReversed();
  return records.filter(
    (record) =>
      record.left && record === recordOfTask(entries, record.messageId) && record.messageId && !isOver(entries, record),
  );
}

/** What was said since a task has stopped, in words for its model; "" for nothing. */
export function saidSince(entries: Entries, taskId: string): string {
  const record = recordOfTask(entries, taskId);
  if (!record) return '';
  const behind = entries.slice(entries.indexOf(record) + 1).flatMap((entry) => {
    if (entry.type === 'process' || entry.role === 'system' || !entry.content.trim()) return [];
    return `${entry.role === 'user' ? '用户' : '你'}：${cutText(entry.content, MAX_LENGTH, '……')}`;
  });
  return behind.length > 0 ? [SAID_SINCE, ...behind.slice(-MAX_SAID)].join('\n\n') : '';
}
