import { changesSince } from '../../../base/data/shared/objects';

/** What stands between two versions of a text that are both kept. Of lists, what both hold stays once. */
const BETWEEN = { line: ' / ', text: '\n\n', list: '\n', tags: ', ' } as const;
export type TextKind = keyof typeof BETWEEN;
export type Texts<V> = { readonly [K in keyof V]?: TextKind };

/** Both versions of a text that two have written at the same time. */
export function both(kind: TextKind, mine: string, theirs: string): string {
  const between = BETWEEN[kind];
  if (kind === 'list' || kind === 'tags') {
    const entries = [mine, theirs].flatMap((text) => text.split(between.trim() || between));
    return [...new Set(entries.map((entry) => entry.trim()).filter(Boolean))].join(between);
  }
  if (mine.includes(theirs)) return mine;
  return theirs.includes(mine) ? theirs : [mine, theirs].join(between);
}

export interface Edits<V> {
  /** What is to be written. */
  changes: Partial<V>;
  /** Two have written the same text, and it holds what both wrote. */
  isJoined: boolean;
}

/**
 * What the user has changed since the fields were `filled`, for a record that held what was `seen` then, and holds `now`
 * what others have made of it.
 */
export function editsOf<V extends object>(
  { filled, seen }: { filled: V; seen: V },
  typed: V,
  now: V,
  texts: Texts<V> = {},
): Edits<V> {
  const changes = changesSince(filled, typed);
  let isJoined = false;
  for (const [name, kind] of Object.entries(texts) as [keyof V, TextKind][]) {
    const [mine, theirs] = [changes[name], now[name]] as [string | undefined, string];
    if (mine === undefined || theirs === seen[name] || theirs === mine) continue;
    changes[name] = both(kind, mine, theirs) as V[keyof V];
    isJoined = true;
  }
  return { changes, isJoined };
}
