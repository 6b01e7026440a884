/*
 * Gives the page one way to list, sort, label and delete the memories kept by the chat. They are
 * read from the store at each call, so callers don't work on an old list. Deleting goes through
 * the recycle bin.
 */
import { timeName } from '../../../base/data/shared/day-names';
import { ownValue } from '../../../base/data/shared/objects';
import { allMemories, changedMemories } from '../../../chat/context/shared/memories';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { discard } from '../../../shell/recycle/page/trash';
import { Store } from '../../../shell/store/page/store';
import type { MemoryEntry } from '../../../shell/store/shared/records';

const TYPE_LABELS = {
  happy_moment: '快乐时刻',
  tough_time: '艰难时刻',
  achievement: '成就',
  preference: '偏好',
  health: '健康',
  trait: '性格',
  person: '重要的人',
  dream: '梦想',
  experience: '经历',
  fact: '事实',
  mood: '情绪',
};

/**
 * A type without a label is shown as it is stored.
 */
export const typeLabel = ({ type }: MemoryEntry): string => ownValue<string>(TYPE_LABELS, type) ?? type;

/**
 * Gives '' for 0, undefined and NaN, so that a date that can't be parsed lets the caller fall
 * back.
 */
export const memoryTime = (ms: number | undefined): string => (ms ? timeName(ms) : '');

export const storedMemories = (): MemoryEntry[] => allMemories(Store.load);

/** Those without a time come last. */
export const newestFirst = (memories: readonly MemoryEntry[]): MemoryEntry[] =>
  [...memories].sort((a, b) => (b.created_at || 0) - (a.created_at || 0));

/** Whether the recycle bin has it. */
export async function forgetMemory(id: string): Promise<boolean> {
  const item = storedMemories().find((memory) => memory.id === id);
  if (!item) return false;
  // The list without this memory is worked out first and handed to `discard` together with the
  // memory itself.
  const others = changedMemories(Store.load, (memories) => memories.filter((memory) => memory.id !== id));
  const isGone = await discard([{ type: 'memory', item, label: item.content }], others);
  // Said only once the bin has taken it.
  if (isGone) tellDeleted('记忆已删除');
  return isGone;
}
