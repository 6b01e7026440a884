import { entriesBelow } from '../../../base/files/main/folder-entries';
import { isOtherSpelling } from '../../../base/files/main/letter-case';
import { eachWithBreaks } from '../../../base/process/main/breaks';
import { stampOf } from './file-history-authors';
import { type Entry, entriesAt } from './file-history-copies';
import type { TaskSnapshot } from './file-history-file';
import type { KeptFile, KeptFiles, MovedFile } from './file-history-restoring';
import type { Move } from './workspace-changes';

/** An entry whose content was moved. */
export interface Moved {
  files: KeptFiles;
  path: string;
  kept: MovedFile;
  /** Where it lies now. */
  place: string;
}

/** What these tasks have moved and not copied. */
export async function movedOf(
  tasks: readonly TaskSnapshot[],
  isWanted: (kept: MovedFile) => boolean = () => true,
): Promise<Moved[]> {
  const moved: Moved[] = [];
  for (const { trackedFileBackups: files } of tasks)
    for (const path in files) {
      const kept = files[path]!;
      if ('place' in kept && isWanted(kept)) moved.push({ files, path, kept, place: kept.place });
    }
  const entries = await entriesAt(moved.map(({ kept }) => kept.before));
  return Promise.all(
    moved.map(async (each) => {
      const { before, stamp, place } = each.kept;
      const entry = entries.get(before)!;
      const isUnmoved = 'stamp' in entry && entry.stamp === stamp && !(await isOtherSpelling(before, place));
      return isUnmoved ? { ...each, place: before } : each;
    }),
  );
}

/** The same that lies at one of these paths. */
export async function movedTo(paths: ReadonlySet<string>, tasks: readonly TaskSnapshot[]): Promise<Moved[]> {
  const moved = await movedOf(tasks, ({ before, place }) => paths.has(before) || paths.has(place));
  return moved.filter(({ place }) => paths.has(place));
}

/** What was moved to a path is about to change there. `kept`: what lies there now; undefined for what isn't kept. */
export function follow({ files, path, kept: moved, place }: Moved, kept: KeptFile | undefined): void {
  if (!kept) return;
  const isGone = 'missing' in kept || 'folder' in kept;
  if (isGone) files[path] = { ...moved, place: '', before: '' };
  else files[path] = { ...kept, at: moved.at, ...('hash' in kept && { went: place }) };
  if (files[place]) files[place] = { ...files[place], after: moved.stamp };
}

/** What stays as others have written it goes back to where it was moved from all the same. */
export async function takeAlong(paths: readonly string[], all: readonly KeptFiles[]): Promise<void> {
  const entries = await entriesAt(paths);
  for (const files of all)
    for (const [path, kept] of Object.entries(files)) {
      const entry = 'went' in kept && kept.went && entries.get(kept.went);
      const stamp = entry && stampOf(entry);
      if (!stamp) continue;
      const { at, went: place = '' } = kept as { went?: string } & KeptFile;
      files[path] = { at, place, before: place, stamp };
    }
}

/** A program has moved these: from now on, they are followed like what the agent's own tools move. */
export async function followMoves(files: KeptFiles, all: readonly KeptFiles[], moves: readonly Move[], at: number) {
  /** What was kept of each file, by the stamp that it had. */
  const known = new Map<string, [KeptFiles, string][]>();
  for (const each of all)
    for (const [path, kept] of Object.entries(each))
      if ('stamp' in kept && kept.stamp) known.set(kept.stamp, [...(known.get(kept.stamp) ?? []), [each, path]]);
  const arrived = new Map<string, string>();
  for (const { from, to, isFolder } of moves) {
    arrived.set(to, from);
    if (isFolder) for (const { path } of await entriesBelow(to)) arrived.set(path, from + path.slice(to.length));
  }
  const entries = await entriesAt([...arrived.keys()]);
  const replaced = new Set(moves.flatMap(({ to, isReplaced }) => (isReplaced ? to : [])));
  await eachWithBreaks(entries, ([to, entry]) => {
    const from = arrived.get(to)!;
    const stamp = stampOf(entry);
    for (const [each, path] of (stamp && known.get(stamp)) || [])
      each[path] = { ...signs(each[path]!), place: to, before: to, stamp: stamp! };
    const kept = files[from];
    if (!kept) files[from] = movedAs(entry, to, at);
    else if ('hash' in kept) files[from] = { ...kept, went: to };
    if (!replaced.has(to)) files[to] ??= { at, missing: true };
    if (files[to]) files[to] = { ...files[to], after: stamp };
  });
}

const signs = ({ at, after, othersAt }: KeptFile) => ({ at, after, othersAt });

function movedAs(entry: Entry, to: string, at: number): KeptFile {
  if (entry.kind === 'folder') return { at, folder: entry.mode };
  if (entry.kind === 'link') return { at, link: entry.link };
  return 'stamp' in entry ? { at, place: to, before: to, stamp: entry.stamp } : { at, missing: true };
}
