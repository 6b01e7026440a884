/** A line in both texts, or what stands in its place: null where one of them has none. */
interface DiffRow {
  before: string | null;
  after: string | null;
}

/** Side by side: what both begin and end with, and between these the old lines beside the new ones. */
export function diffLines(before: string, after: string): DiffRow[] {
  const [old, now] = [before.split('\n'), after.split('\n')];
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start++;
  let end = 0;
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  const changed = Math.max(old.length, now.length) - start - end;
  const same = (lines: string[]): DiffRow[] => lines.map((line) => ({ before: line, after: line }));
  const middle = Array.from({ length: changed }, (_, index): DiffRow => {
    const at = start + index;
    return {
      before: at < old.length - end ? old[at]! : null,
      after: at < now.length - end ? now[at]! : null,
    };
  });
  return [...same(old.slice(0, start)), ...middle, ...same(old.slice(old.length - end))];
}
