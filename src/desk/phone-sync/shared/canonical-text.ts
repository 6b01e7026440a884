import { isRecord } from '../../../base/data/shared/objects';

/** One text for each JSON value, whatever the order of its fields. Both ends hash it, so it never changes by a character. */
export function stableStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`;
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null';
  // By UTF-16 code units, as `sort` compares by itself.
  const names = Object.keys(value).sort();
  return `{${names.map((name) => `${JSON.stringify(name)}:${stableStringify(value[name])}`).join(',')}}`;
}
