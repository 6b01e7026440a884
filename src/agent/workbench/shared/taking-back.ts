import type { AgentHistoryEntry, AgentHistoryMessage, AgentProcessEntry } from '../../../shell/store/shared/records';
import { getToolMeta } from '../../security/shared/tool-meta';
import { hasReply } from './history';

type Entries = readonly AgentHistoryEntry[];

const recordsIn = (entries: Entries): AgentProcessEntry[] => entries.filter((entry) => entry.type === 'process');

/**
 * The record of each task by the message that asked for it. Where tasks ran side by side or waited, a record stands
 * further down, directly in front of its reply.
 */
function recordsByMessage(entries: Entries): Map<AgentHistoryEntry, AgentProcessEntry> {
  const free = new Set(recordsIn(entries));
  const found = new Map<AgentHistoryEntry, AgentProcessEntry>();
  const match = (fits: (record: AgentProcessEntry, asked: AgentHistoryMessage, index: number) => boolean): void => {
    for (const [index, entry] of entries.entries()) {
      if (entry.type === 'process' || entry.role !== 'user' || found.has(entry)) continue;
      const record = [...free].find((one) => fits(one, entry, index));
      if (!record) continue;
      free.delete(record);
      found.set(entry, record);
    }
  };
  match((record, asked) => record.timestamp === asked.timestamp + 1);
  match((record, _asked, index) => record === entries[index + 1]);
  match((record, asked) => record.timestamp > asked.timestamp && record.prompt.startsWith(asked.content));
  return found;
}

/**
 * The conversation up to a message. Whatever was asked until then keeps the record of its work, without steps where the
 * reply is gone; `isUndone`: its files are as they were before.
 */
export function cutBehind(entries: Entries, index: number, isUndone: boolean): AgentHistoryEntry[] {
  const records = recordsByMessage(entries);
  const kept = entries.slice(0, index + 1);
  return kept.flatMap((entry) => {
    const record = records.get(entry);
    if (!record || kept.includes(record)) return [entry];
    const steps = hasReply(entries, record) ? [] : record.steps;
    const taken: AgentProcessEntry = { ...record, steps, messageId: isUndone ? '' : record.messageId, isOver: true };
    return [entry, taken];
  });
}

const HARMLESS: readonly unknown[] = ['read', 'memory', 'appdata', 'network'];

/** Whether a task has called anything that may change files. */
export const mayHaveChangedFiles = (entries: Entries, taskId: string): boolean =>
  recordsIn(entries)
    .filter(({ messageId }) => messageId === taskId)
    .flatMap(({ steps }) => steps)
    .some((step) => step.kind === 'tool_start' && !HARMLESS.includes(getToolMeta(step.toolName)?.category));

/** Without an id a task hasn't begun, or was taken back. */
const begunIn = (entries: Entries): AgentProcessEntry[] => recordsIn(entries).filter(({ messageId }) => messageId);

export const taskIds = (entries: Entries): string[] => [...new Set(begunIn(entries).map(({ messageId }) => messageId))];

/**
 * The tasks behind a message, the earliest first: the first that has kept the files shows how they were. null: earlier
 * tasks have worked on beside them, and their changes can't be told apart.
 */
export function tasksBehind(entries: Entries, index: number): string[] | null {
  const behind = begunIn(entries.slice(index + 1)).sort((a, b) => a.timestamp - b.timestamp);
  const ids = taskIds(behind);
  const isMixed = begunIn(entries.slice(0, index + 1)).some(
    ({ messageId, timestamp }) =>
      ids.includes(messageId) || timestamp > (behind[0]?.timestamp ?? Number.POSITIVE_INFINITY),
  );
  return isMixed ? null : ids;
}
