import { DAY_MS } from '../../../base/data/shared/dates';
import { newId, type Random, randomText } from '../../../base/data/shared/ids';
import { clamp } from '../../../base/data/shared/numbers';
import { recordsOf } from '../../../base/data/shared/objects';
import { readNumber } from '../../../base/data/shared/quantities';
import { saysAll } from '../../../base/data/shared/sayings';
import { cutText, trimmed } from '../../../base/data/shared/text';
import type { MemoryEntry } from '../../../shell/store/shared/records';
import type { EmotionSignal } from './emotion';

const MAX_MEMORIES = 50;
const MAX_CONTENT = 150; // characters
const MAX_TAGS = 5;
const TURNING_POINT = 5; // importance
/** What was said last isn't the first to go, however little it weighs. */
const FRESH = 10;
/** Two memories that share this beginning are about the same. */
const SAME_START = 15;

type ReadMemories = (key: 'aiMemories' | 'aiTurningPoints') => unknown;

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

/** All that she remembers. A memory stands in the bank, or has become a turning point. */
export function allMemories(read: ReadMemories): MemoryEntry[] {
  const bank = recordsOf<MemoryEntry>(read('aiMemories'));
  const isElsewhere = ({ id }: MemoryEntry): boolean => bank.some((memory) => memory.id === id);
  return [...bank, ...recordsOf<MemoryEntry>(read('aiTurningPoints')).filter((memory) => !isElsewhere(memory))];
}

/** What is to be saved when `change` goes through all of them, wherever each one stands. */
export const changedMemories = (
  read: ReadMemories,
  change: (memories: MemoryEntry[]) => MemoryEntry[],
): { aiMemories: MemoryEntry[]; aiTurningPoints: MemoryEntry[] } => ({
  aiMemories: change(recordsOf(read('aiMemories'))),
  aiTurningPoints: change(recordsOf(read('aiTurningPoints'))),
});

/** The turning points with those among the memories that the bank has no more room for. */
export function withTurningPoints(known: readonly MemoryEntry[], crowdedOut: readonly MemoryEntry[]): MemoryEntry[] {
  const more = crowdedOut.filter(({ importance }) => importance >= TURNING_POINT);
  return [...known.filter(({ content }) => !more.some((memory) => saysAll(memory.content, content))), ...more];
}

/**
 * The bank with a new memory; once it is full, without the weakest, which are `crowdedOut`. null for one that it knows
 * already.
 */
export function withMemory(
  bank: readonly MemoryEntry[],
  draft: MemoryDraft,
  now: number,
  random: Random = Math.random,
): { bank: MemoryEntry[]; added: MemoryEntry; crowdedOut: MemoryEntry[] } | null {
  const content = cutText(trimmed(draft.content), MAX_CONTENT);
  // One that tells everything another does makes that one a double.
  if (!content || bank.some((memory) => saysAll(memory.content, content))) return null;
  let ms = now;
  const added: MemoryEntry = {
    id: newId(
      () => `mem_${ms++}_${randomText(6, random)}`,
      (id) => bank.some((memory) => memory.id === id),
    ),
    type: trimmed(draft.memory_type) || 'experience',
    content,
    valence: trimmed(draft.valence) || 'neutral',
    importance: clamp(readNumber(draft.importance) || 3, 1, 5),
    emotion_tags: Array.isArray(draft.emotion_tags)
      ? draft.emotion_tags.filter((tag) => typeof tag === 'string').slice(0, MAX_TAGS)
      : [],
    created_at: now,
  };
  const all = [...bank.filter((memory) => !saysAll(content, memory.content)), added];
  const kept = all.length > MAX_MEMORIES ? trimmedBank(all) : all;
  return { bank: kept, added, crowdedOut: all.filter((memory) => !kept.includes(memory)) };
}

/** Without the weakest of those that are known for longer. */
function trimmedBank(bank: readonly MemoryEntry[]): MemoryEntry[] {
  const newest = strongest(bank, ({ created_at }) => created_at || 0, FRESH);
  const older = bank.filter((memory) => !newest.includes(memory));
  return strongest([...newest, ...strongest(older, scoreOf, MAX_MEMORIES - FRESH)], scoreOf, MAX_MEMORIES);
}

function strongest(bank: readonly MemoryEntry[], score: (memory: MemoryEntry) => number, count: number): MemoryEntry[] {
  return [...bank].sort((a, b) => score(b) - score(a)).slice(0, count);
}

const isAboutTheSame = (a: MemoryEntry, b: MemoryEntry): boolean =>
  a.content.length >= SAME_START && a.content.slice(0, SAME_START) === b.content.slice(0, SAME_START);

/**
 * What to remind the model of: good moments when the user is low, overcome ones when the user is desperate. Of two that
 * begin alike the newer one comes first, since it may be what has become of the other.
 */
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
  const weigh = (memory: MemoryEntry): number => scoreOf(memory) + comfort(memory);
  const newerFirst = (memory: MemoryEntry): number =>
    Math.max(
      ...bank.filter((other) => isAboutTheSame(memory, other) && other.created_at <= memory.created_at).map(weigh),
      weigh(memory),
    );
  return strongest(
    strongest(bank, ({ created_at }) => created_at || 0, bank.length),
    newerFirst,
    limit,
  );
}
