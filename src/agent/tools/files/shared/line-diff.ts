export type DiffEntry =
  | { type: 'context'; left_line: number; right_line: number; content: string }
  | { type: 'add'; right_line: number; content: string }
  | { type: 'delete'; left_line: number; content: string }
  | { type: 'modify'; left_line: number; right_line: number; old: string; new: string };

/** Where a line stands next on one side. Asked with growing positions only. */
class Places {
  private readonly places = new Map<string, number[]>();

  constructor(lines: readonly string[]) {
    for (let i = lines.length - 1; i >= 0; i--) {
      const places = this.places.get(lines[i]!);
      if (places) places.push(i);
      else this.places.set(lines[i]!, [i]);
    }
  }

  next(line: string, from: number): number {
    const places = this.places.get(line);
    while (places && places.length > 0 && places.at(-1)! < from) places.pop();
    return places?.at(-1) ?? Number.POSITIVE_INFINITY;
  }
}

/**
 * Greedy: where two lines differ, goes on at the nearer place where one of them stands on the other side. Of two as near
 * it is the longer line's: blank ones and brackets stand everywhere.
 */
export function computeDiff(left: readonly string[], right: readonly string[]): DiffEntry[] {
  const diff: DiffEntry[] = [];
  const [inLeft, inRight] = [new Places(left), new Places(right)];
  let i = 0;
  let j = 0;
  const addUpTo = (end: number): void => {
    for (; j < end; j++) diff.push({ type: 'add', right_line: j + 1, content: right[j]! });
  };
  const deleteUpTo = (end: number): void => {
    for (; i < end; i++) diff.push({ type: 'delete', left_line: i + 1, content: left[i]! });
  };
  while (i < left.length && j < right.length) {
    const [old, now] = [left[i]!, right[j]!];
    if (old === now) {
      diff.push({ type: 'context', left_line: ++i, right_line: ++j, content: old });
      continue;
    }
    const [added, deleted] = [inRight.next(old, j) - j, inLeft.next(now, i) - i];
    if (Math.min(added, deleted) === Number.POSITIVE_INFINITY)
      diff.push({ type: 'modify', left_line: ++i, right_line: ++j, old, new: now });
    else if (added < deleted || (added === deleted && old.length >= now.length)) addUpTo(j + added);
    else deleteUpTo(i + deleted);
  }
  deleteUpTo(left.length);
  addUpTo(right.length);
  return diff;
}

/** The changes with some lines around each, as far as the first `max` entries go. */
export function addContext(diff: readonly DiffEntry[], contextLines: number, max: number): DiffEntry[] {
  const chosen: DiffEntry[] = [];
  let end = 0;
  for (let k = 0; k < diff.length && chosen.length < max; k++) {
    if (diff[k]!.type === 'context') continue;
    const start = Math.max(end, k - contextLines);
    end = Math.min(diff.length, k + contextLines + 1);
    chosen.push(...diff.slice(start, Math.min(end, start + max)));
  }
  return chosen.slice(0, max);
}
