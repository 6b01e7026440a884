import { cutText } from '../../../base/data/shared/text';
import type { AgentRunRequest, SentImage } from '../../../shell/bridge/shared/types';
import type { AgentHistoryEntry, AgentHistoryMessage, AgentProcessEntry } from '../../../shell/store/shared/records';
import { completedWork } from './completed-work';
import { leftText } from './left-behind';

type Sent = NonNullable<AgentRunRequest['history']>[number];

/** Part of the model's window that earlier messages may take. */
const SHARE = 0.8;
/** The newest go out whatever they cost. */
const ALWAYS = 4;
/** Of earlier messages. */
const MAX_PICTURES = 4;
const GONE = '（附带的图片现在看不到了，要用到时请用户再发一次。）';
const UNFINISHED = '（这个任务中断了，没有做完。）';
const DONE = '中断之前已经做了下面这些。要接着做的话，不用重做：';
/** It never began, or was taken back: nobody waits for it any more. */
const WITHDRAWN = '（这个任务没有做，用户再提起之前不用管它。）';

const SUMMARY = '【更早的对话，已经整理成摘要】';

export const costOf = ({ content }: Pick<Sent, 'content'>): number => Math.ceil(content.length / 3) + 4;

/** A task's record stands directly in front of its reply. */
export const hasReply = (entries: readonly AgentHistoryEntry[], record: AgentProcessEntry): boolean => {
  const next = entries[entries.indexOf(record) + 1];
  return next !== undefined && next.type !== 'process' && next.role === 'assistant';
};

/** Whether a task goes on further down. Without an id it hasn't begun, or was taken back. */
const goesOn = (entries: readonly AgentHistoryEntry[], record: AgentProcessEntry): boolean =>
  record.messageId !== '' &&
  entries.findLast((entry) => entry.type === 'process' && entry.messageId === record.messageId) !== record;

/** A task that was gone on with has several records under its id; one that waits has none yet. */
const isOf = (task: AgentProcessEntry, { messageId, timestamp }: AgentProcessEntry): boolean =>
  task.messageId ? task.messageId === messageId : task.timestamp === timestamp;

/**
 * What a task is told of the conversation: its own message last, nothing that other tasks still work on, and a word
 * behind each that wasn't finished. `busy` are the records of the other tasks that run or wait, `own` is the task's.
 */
export function historyFor(
  entries: readonly AgentHistoryEntry[],
  own: AgentProcessEntry,
  busy: readonly AgentProcessEntry[],
  contextWindow: number,
  picturesOf: (message: AgentHistoryMessage) => readonly SentImage[] = () => [],
): Sent[] {
  const told: Sent[] = [];
  let asked: Sent | undefined;
  const { summary, start } = summaryOf(entries);
  for (const entry of entries.slice(start))
    if (entry.type !== 'process') {
      if (entry.role !== 'system') told.push(sentOf(entry, picturesOf(entry)));
    } else if (isOf(own, entry)) {
      // Gone on with, it has records without a message of their own.
      if (told.at(-1)?.role === 'user') asked = told.pop();
    } else if (busy.some((task) => isOf(task, entry)) && !hasReply(entries, entry)) {
      // Behind an earlier answer it goes on by itself.
      if (told.at(-1)?.role === 'user') told.pop();
    } else if (!hasReply(entries, entry) && !goesOn(entries, entry))
      told.push({ role: 'assistant', content: entry.messageId ? unfinished(entry, told) : WITHDRAWN });
  const earlier = withPictures(withWork(told, entries));
  // Its own pictures go out with the task.
  const last = asked ? [{ role: asked.role, content: asked.content }] : [];
  const budget = Math.floor(contextWindow * SHARE) - summary.reduce((sum, message) => sum + costOf(message), 0);
  return [...summary, ...newest([...earlier, ...last], budget)];
}

/** "那个也修了吧" goes on from what the latest task has left. */
function withWork(told: readonly Sent[], entries: readonly AgentHistoryEntry[]): readonly Sent[] {
  const reply = entries.findLast((entry) => entry.type !== 'process' && entry.role === 'assistant');
  if (!reply || reply.type === 'process') return told;
  const at = told.findLastIndex(({ role, content }) => role === 'assistant' && content === reply.content) + 1;
  const left = leftText(reply.meta ?? {});
  return left && at > 0 ? [...told.slice(0, at), { role: 'user', content: left }, ...told.slice(at)] : told;
}

/** Whoever says "继续吧" or asks for the rest means a task whose work is known. */
function unfinished({ steps }: AgentProcessEntry, told: readonly Sent[]): string {
  const done = completedWork(steps);
  const [before, asked] = told.slice(-2);
  // Two tasks side by side: it must be clear which one is meant.
  const which =
    before?.role === 'user' && asked?.role === 'user' ? `说的是「${cutText(asked.content, 60, '……')}」。` : '';
  return [UNFINISHED + which, ...(done ? [DONE, done] : [])].join('\n\n');
}

/** What stands for the beginning of the conversation, and where the rest starts. */
export function summaryOf(entries: readonly AgentHistoryEntry[]): { summary: Sent[]; start: number } {
  const summary = entries.flatMap((entry) => (entry.type === 'process' ? [] : (entry.meta?.summary ?? []))).at(-1);
  if (!summary) return { summary: [], start: 0 };
  const start = entries.findIndex(({ timestamp }) => timestamp === summary.until) + 1;
  return { summary: [{ role: 'user', content: `${SUMMARY}\n${summary.text}` }], start };
}

function sentOf({ role, content, displayContent, meta }: AgentHistoryMessage, images: readonly SentImage[]): Sent {
  const said = { role: role as Sent['role'], content };
  if (images.length > 0) return { ...said, images: [...images] };
  // Where they were described, the words stay.
  const isLost = meta?.imageCount && content === displayContent;
  return isLost ? { ...said, content: `${content}\n\n${GONE}` } : said;
}

/** The newest ones stay, and a word says where others were. */
function withPictures(messages: readonly Sent[]): Sent[] {
  let left = MAX_PICTURES;
  const sent = messages.toReversed().map((message): Sent => {
    left -= message.images?.length ?? 0;
    if (left >= 0) return message;
    const { images, ...text } = message;
    return images ? { ...text, content: [text.content, GONE].join('\n\n') } : text;
  });
  return sent.toReversed();
}

function newest(messages: readonly Sent[], budget: number): Sent[] {
  let left = budget;
  let count = 0;
  for (const message of messages.toReversed()) {
    left -= costOf(message);
    if (left < 0 && count >= ALWAYS) break;
    count++;
  }
  return count === 0 ? [] : messages.slice(-count);
}
