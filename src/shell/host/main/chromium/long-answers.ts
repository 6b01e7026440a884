import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import { isRecord } from '../../../../base/data/shared/objects';

const LONG_CHARS = 200_000;
const LONG_LIST = 1000;
/** `chunkSize`: for every chunk that it fills, zipping waits until the process is free. */
const QUICKLY = { level: 1, chunkSize: 1024 * 1024 };

export const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length >= LONG_LIST;

export async function zippedList(list: unknown[], json?: Uint8Array): Promise<string> {
  return (await promisify(gzip)(json ?? JSON.stringify(list), QUICKLY)).toString('base64');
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
