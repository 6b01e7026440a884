import { isRecord } from '../../../../base/data/shared/objects';

/** A copy of a JSON value in which its texts, keys and numbers went through a change, all at once. */
export async function mapTexts(value: unknown, change: (texts: string[]) => Promise<string[]>): Promise<unknown> {
  const texts = new Set<string>();
  const collect = (item: unknown): void => {
    if (typeof item === 'string' || typeof item === 'number') texts.add(String(item));
    else if (Array.isArray(item)) item.forEach(collect);
    else if (isRecord(item)) Object.entries(item).forEach(collect);
  };
  collect(value);
  const before = [...texts];
  const after = await change(before);
  const changed = new Map(before.map((text, at) => [text, after[at]!]));
  const rebuild = (item: unknown): unknown => {
    if (typeof item === 'string') return changed.get(item);
    // A number that holds nothing to change stays one.
    if (typeof item === 'number') return changed.get(String(item)) === String(item) ? item : changed.get(String(item));
    if (Array.isArray(item)) return item.map(rebuild);
    if (!isRecord(item)) return item;
    return Object.fromEntries(Object.entries(item).map(([key, member]) => [changed.get(key), rebuild(member)]));
  };
  return rebuild(value);
}
