import { changesSince } from '../../../base/data/shared/objects';

/** How two versions of a text are both kept: behind each other, below each other, or as one list of all their lines. */
export type TextKind = 'line' | 'text' | 'list';
export type Texts<V> = { readonly [K in keyof V]?: TextKind };

const linesOf = (text: string): string[] => text.split('\n').filter((line) => line.trim());

function both(kind: TextKind, mine: string, theirs: string): string {
  if (kind === 'list') return [...new Set([...linesOf(mine), ...linesOf(theirs)])].join('\n');
  if (mine.includes(theirs)) return mine;
  return theirs.includes(mine) ? theirs : [mine, theirs].join(kind === 'line' ? ' / ' : '\n\n');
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
