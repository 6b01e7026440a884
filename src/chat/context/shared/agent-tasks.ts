/*
 * Turns the Agent's conversations into a few lines that tell the companion what was done lately.
 * Each conversation is first split into pairs of question and reply; the pairs of all
 * conversations are then filtered by age, sorted by time and cut to the newest, and each becomes
 * one line.
 */
import { DAY_MS } from '../../../base/data/shared/dates';
import { timeName } from '../../../base/data/shared/day-names';
import { recordsOf } from '../../../base/data/shared/objects';
import { asText, cutText } from '../../../base/data/shared/text';
import type { AgentHistoryEntry, AgentHistoryMessage } from '../../../shell/store/shared/records';

const RECENT_MS = 7 * DAY_MS;
const MAX_TASKS = 4;
const MAX_FILES = 5;
const MAX_UNDONE = 3;
const MAX_ASKED = 80; // characters

interface AgentTask {
  asked: string;
  reply: AgentHistoryMessage;
}

/** Each reply with what the user asked last before it. */
function tasksIn(entries: readonly AgentHistoryEntry[]): AgentTask[] {
  let asked = '';
  // `asked` outlives a reply, so a second reply in a row is paired with the same question. A reply
  // before any question is dropped.
  return recordsOf<AgentHistoryEntry>(entries).flatMap((entry) => {
    if (entry.type === 'process') return [];
    if (entry.role === 'user') asked = asText(entry.displayContent || entry.content);
    return entry.role === 'assistant' && asked ? { asked, reply: entry } : [];
  });
}

function lineOf({ asked, reply }: AgentTask, now: Date): string {
  const { work, filesChanged } = reply.meta ?? {};
  const files = (filesChanged?.files ?? []).map(({ path }) => path);
  // The total is named only when the list is cut: seven files show five and 「等 7 个」.
  const more = files.length > MAX_FILES ? `等 ${files.length} 个` : '';
  return [
    `${timeName(reply.timestamp, now)}「${cutText(asked.replace(/\s+/g, ' ').trim(), MAX_ASKED, '…')}」`,
    // Whoever only looked or answered has left nothing undone.
    work?.undone.length && `没有做成：${work.undone.slice(0, MAX_UNDONE).join('、')}`,
    files.length > 0 && `动过的文件：${files.slice(0, MAX_FILES).join('、')}${more}`,
  ]
    .filter(Boolean)
    .join('，');
}

/** The latest tasks of the Agent, as the companion is told of them; "" for none. */
export function agentTaskLines(conversations: readonly (readonly AgentHistoryEntry[])[], now: Date): string {
  // Sorting has to come before the cut, as the tasks stem from several conversations: of six, the
  // third to sixth remain, oldest first. A task exactly seven days old is already out.
  const tasks = conversations
    .flatMap(tasksIn)
    .filter(({ reply }) => now.getTime() - reply.timestamp < RECENT_MS)
    .sort((a, b) => a.reply.timestamp - b.reply.timestamp)
    .slice(-MAX_TASKS);
  return tasks.length > 0 ? ['【Agent 最近替用户做的事】', ...tasks.map((task) => lineOf(task, now))].join('\n') : '';
}
