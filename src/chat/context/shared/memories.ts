import { DAY_MS } from '../../../base/data/shared/dates';
import { newId, type Random, randomText } from '../../../base/data/shared/ids';
import { clamp, readNumber } from '../../../base/data/shared/numbers';
import { cutText, trimmed } from '../../../base/data/shared/text';
import type { MemoryEntry } from '../../../shell/store/shared/records';
import type { EmotionSignal } from './emotion';

const MAX_MEMORIES = 50;
const MAX_CONTENT = 150; // characters
const MAX_TAGS = 5;
/** Two memories that share this many characters tell the same. */
const SAME_START = 15;

/** A `save_memory` action as the model wrote it. */
export interface MemoryDraft {
  content?: unknown;
  memory_type?: unknown;
  valence?: unknown;
  importance?: unknown;
  emotion_tags?: unknown;
}

/** One point of importance weighs as much as ten days of age. */
const scoreOf = ({ importance, created_at }: MemoryEntry): number =>
  (importance || 1) * 10 + (created_at || 0) / DAY_MS;

/** The bank with a new memory, without the weakest once it is full; null for one that it knows already. */
export function withMemory(
  bank: readonly MemoryEntry[],
  draft: MemoryDraft,
  now: number,
  random: Random = Math.random,
): { bank: MemoryEntry[]; added: MemoryEntry } | null {
  const content = trimmed(draft.content);
  if (!content || bank.some((memory) => tellsTheSame(content, memory.content))) return null;
  let ms = now;
  const added: MemoryEntry = {
    id: newId(
      () => `mem_${ms++}_${randomText(6, random)}`,
      (id) => bank.some((memory) => memory.id === id),
    ),
    type: trimmed(draft.memory_type) || 'experience',
    content: cutText(content, MAX_CONTENT),
    valence: trimmed(draft.valence) || 'neutral',
    importance: clamp(readNumber(draft.importance) || 3, 1, 5),
    emotion_tags: Array.isArray(draft.emotion_tags)
      ? draft.emotion_tags.filter((tag) => typeof tag === 'string').slice(0, MAX_TAGS)
      : [],
    created_at: now,
  };
  const all = [...bank, added];
  return { bank: all.length > MAX_MEMORIES ? strongest(all, scoreOf, MAX_MEMORIES) : all, added };
}

/** Short texts are the same only when equal: "咖啡" must not keep out everything about coffee. */
function tellsTheSame(a: string, b: string): boolean {
  if (a.length < SAME_START || b.length < SAME_START) return a === b;
  return a.includes(b.slice(0, SAME_START)) || b.includes(a.slice(0, SAME_START));
}

function strongest(bank: readonly MemoryEntry[], score: (memory: MemoryEntry) => number, count: number): MemoryEntry[] {
  return [...bank].sort((a, b) => score(b) - score(a)).slice(0, count);
}

/** What to remind the model of: good moments when the user is low, overcome ones when the user is desperate. */
export function selectMemoriesForContext(
  bank: readonly MemoryEntry[],
  signal: EmotionSignal,
  limit = 5,
): MemoryEntry[] {
  const comfort = ({ type, valence }: MemoryEntry): number => {
    if (signal === 'neutral') return 0;
    if (signal === 'distress') return type === 'achievement' || type === 'tough_time' ? 200 : 0;
    return (valence === 'positive' ? 100 : 0) + (type === 'happy_moment' ? 200 : 0);
  };
  return strongest(bank, (memory) => scoreOf(memory) + comfort(memory), limit);
}
