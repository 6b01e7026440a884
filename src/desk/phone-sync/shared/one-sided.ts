import { isRecord, ownValue } from '../../../base/data/shared/objects';
import { recTs } from '../../../shell/store/shared/record-time';
import { type Hashes, type HashValue, recordId } from './merge';

/** Hashes of records whose time alone was raised here, with those that they had before. */
export type Raised = Map<string, string>;

/**
 * The later time wins in a merge of records, but clocks differ and some dates lie ahead. So a record that only this side
 * has changed since the base gets a later time than the other side's.
 */
export async function withWinningTimes(
  hashValue: HashValue,
  list: readonly unknown[],
  others: readonly unknown[],
  base: Hashes,
  raised: Raised,
): Promise<unknown[]> {
  const byId = new Map<string | undefined, unknown>();
  for (const record of others) {
    await hashValue.rest?.();
    byId.set(recordId(record), record);
  }
  const result: unknown[] = [];
  for (const record of list) {
    const id = recordId(record);
    const other = id === undefined ? undefined : byId.get(id);
    const before = ownValue(base, id);
    const isOurs = (await hashValue(record)) !== before && other !== undefined && (await hashValue(other)) === before;
    const otherTime = isOurs ? recTs(other) : 0;
    if (!isRecord(record) || recTs(record) >= otherTime) result.push(record);
    else {
      const later = { ...record, updatedAt: otherTime + 1 };
      raised.set(await hashValue(later), await hashValue(record));
      result.push(later);
    }
  }
  return result;
}

/**
 * Another device may still have a record as it was before its time was raised. Once it has changed or deleted that, ours
 * counts as what both had.
 */
export async function baseWithRaised(
  hashValue: HashValue,
  local: readonly unknown[],
  remote: readonly unknown[],
  base: Hashes,
  raised: Raised,
): Promise<Hashes> {
  if (raised.size === 0) return base;
  const theirs = new Set<string>();
  for (const record of remote) theirs.add(await hashValue(record));
  const same: [id: string, hash: string][] = [];
  for (const record of local) {
    const hash = await hashValue(record);
    const before = ownValue(base, recordId(record));
    let former = raised.get(hash);
    while (former && former !== before) former = raised.get(former);
    if (former && !theirs.has(former)) same.push([recordId(record)!, hash]);
  }
  return same.length === 0 ? base : Object.assign(Object.create(null), base, Object.fromEntries(same));
}
