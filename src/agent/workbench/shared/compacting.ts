import type { AgentHistoryEntry, AgentProcessEntry, Ms } from '../../../shell/store/shared/records';
import { costOf, historyFor, summaryOf } from './history';

/** So many of the newest entries stay as they are, with all that belongs to the first of them. */
const KEPT = 5;
/** Tokens; a summary would hardly be shorter. */
const LEAST = 600;
const NO_TASK: AgentProcessEntry = { type: 'process', timestamp: -1, prompt: '', messageId: '', steps: [] };

interface OldPart {
  /** As models are told of it. */
  messages: { role: 'user' | 'assistant'; content: string }[];
  until: Ms;
  tokens: number;
  /** How much of it nobody has summed up yet: messages, tasks and their steps. */
  counts: { messages: number; tasks: number; steps: number };
}

/** What a summary could stand for; null: there is too little of it. */
export function oldPartOf(entries: readonly AgentHistoryEntry[]): OldPart | null {
  const end = entries.findLastIndex(
    (entry, place) => place <= entries.length - KEPT && entry.type !== 'process' && entry.role === 'user',
  );
  const { summary, start } = summaryOf(entries);
  const old = entries
    .slice(start, Math.max(start, end))
    .filter((entry) => entry.type === 'process' || entry.role !== 'system');
  const told = [...summary, ...historyFor(old, NO_TASK, [], Number.POSITIVE_INFINITY)];
  const messages = told.map(({ role, content }) => ({ role, content }));
  const tokens = messages.reduce((sum, message) => sum + costOf(message), 0);
  if (old.length === 0 || tokens < LEAST) return null;
  const works = old.filter((entry) => entry.type === 'process');
  const steps = works.reduce((sum, work) => sum + work.steps.length, 0);
  const counts = { messages: old.length - works.length, tasks: works.length, steps };
  return { messages, until: old.at(-1)!.timestamp, tokens, counts };
}

export const summaryLine = ({ messages, tasks, steps }: OldPart['counts']): string =>
  `[已压缩] 之前的 ${messages} 条消息（含 ${tasks} 个任务、${steps} 个工具调用）已整理成摘要。页面上的对话都还在，之后的任务只带上这份摘要。`;
