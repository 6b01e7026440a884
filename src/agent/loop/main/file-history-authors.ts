import { sameName } from '../../../base/files/main/letter-case';
import { type Entry, entriesAt } from './file-history-copies';
import type { KeptFile, KeptFiles } from './file-history-restoring';

/**
 * Of these paths those where somebody else has written since tasks have. `all`: what these tasks have kept. `moved`: the
 * stamps of what they have moved and not copied, by where it lies.
 */
export async function writtenByOthers(
  paths: readonly string[],
  all: readonly KeptFiles[],
  moved: ReadonlyMap<string, string> = new Map(),
): Promise<string[]> {
  const known = paths.filter((path) => all.some((files) => Object.hasOwn(files, path)));
  const entries = await entriesAt(known);
  const changed = known.filter((path) => {
    const stamp = stampOf(entries.get(path)!);
    if (stamp === undefined || moved.get(path) === stamp) return false;
    return !all.some((files) => files[path] && isState(files[path], stamp));
  });
  if (changed.length === 0) return changed;
  // One that only has other letters by now is found by the old ones, too.
  const states = new Set(all.flatMap(statesIn));
  return changed.filter((path) => !states.has(`${sameName(path)} ${stampOf(entries.get(path)!)}`));
}

const statesIn = (files: KeptFiles): string[] =>
  Object.entries(files).flatMap(([path, kept]) =>
    [kept.after, 'stamp' in kept && kept.stamp].flatMap((stamp) => (stamp ? `${sameName(path)} ${stamp}` : [])),
  );

/** Whether a task has found or left a file as it is. */
const isState = (kept: KeptFile, stamp: string): boolean =>
  kept.after === stamp || ('stamp' in kept && kept.stamp === stamp);

/** Only files have one. */
export const stampOf = (entry: Entry): string | undefined => ('stamp' in entry ? entry.stamp : undefined);

/** What lies at these paths now is the work of the task that has kept `files`. */
export function sign(files: KeptFiles, entries: ReadonlyMap<string, Entry>): void {
  for (const [path, entry] of entries)
    if (Object.hasOwn(files, path)) files[path] = { ...files[path]!, after: stampOf(entry) };
}

/** What stood at some paths has come back there: it is as much the work of the other tasks as it was then. */
export function signAgain(
  all: readonly KeptFiles[],
  { rewound, oldest, now }: { rewound: ReadonlySet<KeptFiles>; oldest: KeptFiles; now: ReadonlyMap<string, Entry> },
): void {
  for (const [path, entry] of now) {
    const original = oldest[path]!;
    const before = 'stamp' in original ? original.stamp : undefined;
    for (const files of all) {
      const kept = Object.hasOwn(files, path) ? files[path]! : null;
      if (!kept || !(rewound.has(files) || kept.after === before)) continue;
      const isOver = rewound.has(files) && (kept.othersAt ?? 0) > original.at;
      files[path] = { ...kept, after: stampOf(entry), ...(isOver && { othersAt: undefined }) };
    }
  }
}
