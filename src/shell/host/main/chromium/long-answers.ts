import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';

const ZIP_FROM_CHARS = 200_000;
const QUICKLY = { level: 1 };

const ready = new WeakMap<object, string>();

/** Zips an answer that a page will soon ask for, while there is time. */
export async function prepareAnswer(value: object): Promise<void> {
  const zipped = await promisify(gzip)(JSON.stringify(value), QUICKLY);
  ready.set(value, zipped.toString('base64'));
}

/** An answer's JSON, zipped and in Base64; null when it is short enough to travel as it is. */
export function zippedAnswer(value: unknown): string | null {
  const prepared = ready.get(value as object);
  if (prepared) return prepared;
  const text = JSON.stringify(value) ?? '';
  return text.length < ZIP_FROM_CHARS ? null : gzipSync(text, QUICKLY).toString('base64');
}
