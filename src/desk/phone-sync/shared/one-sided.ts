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
  const byId = new Map(others.map((record) => [recordId(record), record]));
  const result: unknown[] = [];
  for (const record of list) {
    const id = recordId(record);
    const other = id === undefined ? undefined : byId.get(id);
    const [time, otherTime] = [recTs(record), recTs(other)];
    const mustWin =
      isRecord(record) &&
      time < otherTime &&
      (await hashValue(other)) === ownValue(base, id) &&
      (await hashValue(record)) !== ownValue(base, id);
    result.push(mustWin ? { ...record, updatedAt: otherTime + 1 } : record);
  }
  return result;
}
