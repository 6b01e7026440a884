import { isRecord, ownValue } from '../../../base/data/shared/objects';
import { recTs } from '../../../shell/store/shared/record-time';
import { type Hashes, type HashValue, recordId } from './merge';

/**
 * The later time wins in a merge of records, but clocks differ and some dates lie ahead. So a record that only this side
 * has changed since the base gets a later time than the other side's.
 */
export async function withWinningTimes(
  hashValue: HashValue,
  list: readonly unknown[],
  others: readonly unknown[],
  base: Hashes,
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
    result.push(isRecord(record) && recTs(record) < otherTime ? { ...record, updatedAt: otherTime + 1 } : record);
  }
  return result;
}
