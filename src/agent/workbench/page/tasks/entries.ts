// A task in the conversation: its message, directly behind it the record of its work, and in the end the reply.
import type { AgentHistoryMessage, AgentProcessEntry } from '../../../../shell/store/shared/records';
import { leftBehind } from '../../shared/left-behind';
import { shortSteps } from '../../shared/steps';
import { conversation } from '../conversations/conversation';
import { askedText, type Task, type TaskContent } from './task';

interface AskedMessage {
  content: string;
  displayContent: string;
  pictures: TaskContent['pictures'];
}

/** `messageId` is "" while the task waits. null: the disk didn't take it, and it stands nowhere. */
export async function storeTask(
  { content, displayContent, pictures }: AskedMessage,
  about: Pick<AgentProcessEntry, 'prompt' | 'messageId' | 'waits'>,
): Promise<AgentProcessEntry | null> {
  const timestamp = conversation.nextTimestamp();
  const meta = pictures.length > 0 ? { imageCount: pictures.length } : {};
  const message: AgentHistoryMessage = { type: 'message', role: 'user', content, meta, timestamp, displayContent };
  const record: AgentProcessEntry = { type: 'process', timestamp: timestamp + 1, ...about, steps: [] };
  if (!(await conversation.keep([...conversation.entries, message, record]))) return null;
  conversation.keepPictures(timestamp, [...pictures]);
  const shown = pictures.map(({ dataUrl }) => dataUrl);
  conversation.onMessage.emit(message, shown);
  return record;
}

/** What waited begins. */
export function beginWaiting(
  waiting: AgentProcessEntry,
  about: Pick<AgentProcessEntry, 'prompt' | 'messageId'>,
): AgentProcessEntry {
  const { waits: _, ...known } = waiting;
  const record = { ...known, ...about, timestamp: conversation.nextTimestamp() };
  replaceRecord(waiting, record);
  return record;
}

/** Nobody waits for it any more. */
export function dropWaiting(waiting: AgentProcessEntry): void {
  const { waits: _, ...record } = waiting;
  replaceRecord(waiting, record);
}

/** It goes on without a new message; null as in `storeTask`. */
export async function storeMore(about: Pick<AgentProcessEntry, 'prompt' | 'messageId'>) {
  const record: AgentProcessEntry = { type: 'process', timestamp: conversation.nextTimestamp(), ...about, steps: [] };
  return (await conversation.keep([...conversation.entries, record])) ? record : null;
}

export const changeRecord = (record: AgentProcessEntry, change: Partial<AgentProcessEntry>): void =>
  replaceRecord(record, { ...record, ...change });

/** The task has ended without a reply. `isCutOff`: by the end of the application, so that its user hasn't seen it. */
export function storeLeft({ record, steps, facts }: Task, isCutOff?: true): void {
  const left = { at: Date.now(), typed: askedText(facts.content), workspace: facts.workspace };
  changeRecord(record, { steps: [...steps], left: { ...left, ...(isCutOff && { isCutOff }) } });
}

export function storeReply(task: Task, content: string, meta: AgentHistoryMessage['meta']): void {
  const { record, facts } = task;
  const work = { ...record, steps: shortSteps(task.steps) };
  const timestamp = conversation.nextTimestamp();
  const about = { ...meta, workspace: facts.workspace, leftBehind: leftBehind(task.steps) };
  const reply: AgentHistoryMessage = { type: 'message', role: 'assistant', content, meta: about, timestamp };
  const others = conversation.entries.filter((entry) => entry.timestamp !== record.timestamp);
  conversation.entries = [...others, work, reply];
  task.hasReply = true;
  conversation.onMessage.emit(reply, []);
}

/** A reply after which the task goes on: what it still does has a record of its own. */
export function storeAnswer(task: Task, content: string, meta: AgentHistoryMessage['meta']): void {
  storeReply(task, content, meta);
  task.record = { ...task.record, timestamp: conversation.nextTimestamp() };
  task.steps = [];
  conversation.entries = [...conversation.entries, task.record];
  Object.assign(task, { hasReply: false, hasAnswered: true });
}

function replaceRecord(old: AgentProcessEntry, record: AgentProcessEntry): void {
  conversation.entries = conversation.entries.map((entry) => (entry.timestamp === old.timestamp ? record : entry));
}
