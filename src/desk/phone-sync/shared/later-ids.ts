import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { isSame } from '../../../shell/store/shared/changes';
import { type HashValue, recordId } from './merge';

interface Lists {
  local: readonly unknown[];
  remote: readonly unknown[];
  /** What both had. */
  base: readonly unknown[];
}

const isNameless = (element: unknown): element is JsonRecord => isRecord(element) && recordId(element) === undefined;

/**
 * Early records have no id, and each device gives them one when it needs it. Puts the record that got one in the place of
 * each that is otherwise the same; when both devices did so, this computer's id counts.
 */
export async function withLaterIds(hashValue: HashValue, lists: Lists): Promise<Lists> {
  const { local, remote, base } = lists;
  const nameless = new Map<string, JsonRecord>();
  for (const list of [base, local, remote]) {
    await hashValue.rest?.();
    for (const element of list) if (isNameless(element)) nameless.set(await hashValue(element), element);
  }
  if (nameless.size === 0) return lists;

  const [ours, theirs] = [local, remote].map(
    (list) => new Set(list.filter(isRecord).filter((one) => !isNameless(one))),
  );
  const standIns = new Map<unknown, unknown>();
  for (const [hash, early] of nameless) {
    await hashValue.rest?.();
    const [our, their] = [takeHolder(ours!, early), takeHolder(theirs!, early)];
    if (our ?? their) standIns.set(hash, our ?? their);
    if (our && their) standIns.set(their, { ...their, id: our.id });
  }
  const replaced = async (list: readonly unknown[]): Promise<unknown[]> => {
    const result: unknown[] = [];
    for (const element of list)
      result.push(standIns.get(isNameless(element) ? await hashValue(element) : element) ?? element);
    return result;
  };
  return { local: await replaced(local), remote: await replaced(remote), base: await replaced(base) };
}

/** Finds the record that holds all of another, and leaves it to no other. */
function takeHolder(records: Set<JsonRecord>, early: JsonRecord): JsonRecord | undefined {
  const fields = Object.entries(early);
  for (const record of records) {
    if (!fields.every(([name, field]) => name === 'id' || isSame(record[name], field))) continue;
    records.delete(record);
    return record;
  }
  return undefined;
}
