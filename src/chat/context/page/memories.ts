/*
 * Stores a new memory, and passes what the bank has no more room for to the turning points. Both
 * lists go into one `keep` call; a draft that `withMemory` turns down changes neither.
 */
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { MemoryEntry } from '../../../shell/store/shared/records';
import { type MemoryDraft, withMemory, withTurningPoints } from '../shared/memories';

/** Stores a `save_memory` action; undefined: something like it is known already. */
export function addMemory(draft: MemoryDraft): MemoryEntry | undefined {
  const result = withMemory(Store.load('aiMemories', []), draft, Date.now());
  if (!result) return undefined;
  const aiTurningPoints = withTurningPoints(Store.load('aiTurningPoints', []), result.crowdedOut);
  void keep({ aiTurningPoints, aiMemories: result.bank });
  return result.added;
}
