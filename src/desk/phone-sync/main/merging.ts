/*
 * Decides what stays of a key that the desktop and a phone both may have changed. Lists of records
 * are merged record by record; two values that meet without a base may yield to the fuller one;
 * values with known parts are merged by part, and the engine handles the rest whole. Along with
 * the result goes which of the phone's changes were not taken.
 */
import { isRecord, ownValue } from '../../../base/data/shared/objects';
import { keyInfo, type StoreKey } from '../../../shell/store/shared/keys';
import { inKeyOrder } from '../../../shell/store/shared/order';
import { fullerSide } from '../shared/emptiness';
import { withLaterIds } from '../shared/later-ids';
import { elementHashes, type Hashes, type HashValue, type MergeTimes, recordId } from '../shared/merge';
import { mergeParts } from '../shared/merge-parts';
import { baseWithRaised, type Raised, withWinningTimes } from '../shared/one-sided';
import type { SyncEngine } from '../shared/sync-engine';
import { areRecords, type Base } from './common-base';

export interface Merged {
  /** undefined: the key is to be removed. */
  value: unknown;
  conflicts: number;
  /** What the phone had changed, and of which another version stays: ids of records, else the key. */
  refused: string[];
}

/** Makes one value of the desktop's and the phone's. */
export async function merge(
  engine: SyncEngine,
  key: StoreKey,
  local: unknown,
  remote: unknown,
  base: Base | undefined,
  times: Required<MergeTimes>,
  raised: Raised,
): Promise<Merged> {
  if (areRecords(key, local, remote))
    return mergeLists(engine, key, local as unknown[], remote as unknown[], base, raised);
  // Fullness decides just without a base: once there is one, an empty value may be what the user
  // wants.
  const fuller = base || local === undefined || remote === undefined ? null : fullerSide(key, local, remote);
  if (fuller) return { value: fuller === 'local' ? local : remote, conflicts: 0, refused: [] };
  const { parts } = keyInfo(key);
  const haveParts = (Array.isArray(local) && Array.isArray(remote)) || (isRecord(local) && isRecord(remote));
  // Of a value whose parts nobody knows any more, none can be told from one that was deleted.
  if (parts && haveParts && (!base || base.hashes)) {
    // With equal times the phone's value does not count as the later one.
    const remoteIsLater = times.remoteMtime > times.localMtime;
    // A set, so the key is named once however many of its parts are refused.
    const refused = new Set<string>();
    const onRefused = (): void => void refused.add(key);
    const options = { hashValue: engine.hashValue, base: base?.hashes, remoteIsLater, onRefused };
    const value = await mergeParts(options, local, remote, parts);
    return { value, conflicts: 0, refused: [...refused] };
  }
  const { merged, conflicts } = await engine.mergeKey(key, local, remote, base?.value, times);
  // Nothing was refused if the phone's value stays or the phone had not changed it. With base A,
  // phone A and result B the list is empty; with base A, phone B and result C it names the key.
  const [kept, theirs, before] = await Promise.all([merged, remote, base?.value].map(engine.hashValue));
  return { value: merged, conflicts: conflicts.length, refused: theirs === kept || theirs === before ? [] : [key] };
}

async function mergeLists(
  engine: SyncEngine,
  key: StoreKey,
  local: readonly unknown[],
  remote: readonly unknown[],
  base: Base | undefined,
  raised: Raised,
): Promise<Merged> {
  const { hashValue } = engine;
  const had = Array.isArray(base?.value) ? base.value : [];
  const lists = await withLaterIds(hashValue, { local, remote, base: had });
  // A base kept as a list is hashed after `withLaterIds`, whose ids the merge goes by. Otherwise
  // its stored hashes serve, or none.
  const known = had.length > 0 ? await elementHashes(lists.base, hashValue) : (base?.hashes ?? {});
  const hashes = await baseWithRaised(hashValue, lists.local, lists.remote, known, raised);
  // Both calls compare the lists as they were before any time was raised, so neither may be given
  // the other's result.
  const ours = await withWinningTimes(hashValue, lists.local, lists.remote, hashes, raised);
  const theirs = await withWinningTimes(hashValue, lists.remote, lists.local, hashes, raised);
  const { merged, conflicts } = await engine.mergeRecords(key, ours, theirs, hashes);
  const refused = await refusedIds(hashValue, merged, theirs, hashes);
  await hashValue.rest?.();
  return { value: inKeyOrder(key, merged), conflicts: conflicts.length, refused };
}

async function refusedIds(
  hashValue: HashValue,
  merged: readonly unknown[],
  theirs: readonly unknown[],
  base: Hashes,
): Promise<string[]> {
  const kept = new Map(merged.map((record) => [recordId(record), record]));
  const refused: string[] = [];
  for (const record of theirs) {
    const id = recordId(record);
    const stays = kept.get(id);
    // Without an id a record cannot be named, and the very same object needs no hashing to show
    // that it stays.
    if (id === undefined || stays === record) continue;
    const hash = await hashValue(record);
    // A record new on the phone has no hash in the base and so counts as changed. It is refused
    // unless an equal one stays.
    if (hash !== ownValue(base, id) && (stays === undefined || hash !== (await hashValue(stays)))) refused.push(id);
  }
  return refused;
}
