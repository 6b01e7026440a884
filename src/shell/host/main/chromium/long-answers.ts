import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import { isRecord } from '../../../../base/data/shared/objects';

const LONG_CHARS = 200_000;
const LONG_LIST = 1000;
const QUICKLY = { level: 1 };

/** JSON of lists that a page will soon ask for, zipped and in Base64. */
const prepared = new WeakMap<object, Promise<string>>();

const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length >= LONG_LIST;

async function zip(value: unknown): Promise<string> {
  return (await promisify(gzip)(JSON.stringify(value), QUICKLY)).toString('base64');
}

export function prepareValue(value: unknown): void {
  if (isLong(value)) prepared.set(value, zip(value));
}

/** As it was prepared, or made now. */
export function zippedList(list: unknown[]): Promise<string> {
  const zipped = prepared.get(list) ?? zip(list);
  prepared.delete(list);
  return zipped;
}

export interface LongList {
  /** The names that lead to it within the answer. */
  path: [string, string];
  list: unknown[];
}

/** The long lists in the fields of an answer's fields, and the answer without them. */
export function takeLongLists(answer: unknown): { lists: LongList[]; rest: unknown } {
  const lists: LongList[] = [];
  if (!isRecord(answer)) return { lists, rest: answer };
  const rest = { ...answer };
  for (const [name, record] of Object.entries(answer)) {
    if (!isRecord(record)) continue;
    const entries = Object.entries(record);
    const before = lists.length;
    for (const [key, value] of entries) if (isLong(value)) lists.push({ path: [name, key], list: value });
    if (lists.length > before) rest[name] = Object.fromEntries(entries.filter(([, value]) => !isLong(value)));
  }
  return { lists, rest: lists.length > 0 ? rest : answer };
}

/** An answer's JSON, zipped and in Base64; null when it is short enough to travel as it is. */
export function zippedAnswer(value: unknown): string | null {
  const text = JSON.stringify(value) ?? '';
  return text.length < LONG_CHARS ? null : gzipSync(text, QUICKLY).toString('base64');
}
