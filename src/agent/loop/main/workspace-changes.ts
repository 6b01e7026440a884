import type { Stats } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';
import { MINUTE_MS } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import { statsAt } from '../../../base/files/main/entry-kind';
import { entriesOf } from '../../../base/files/main/folder-entries';
import { runJob } from '../../../base/process/main/jobs';
import { entriesIn, isShown, type Snapshot } from '../../main/workspace-snapshot';
import { fileStamp } from './file-history-copies';

const LOOK_MS = 3000;

/** A file or folder under another name or in another place. Paths are absolute. */
export interface Move {
  from: string;
  to: string;
  isFolder: boolean;
  /** Something stood there before. */
  isReplaced: boolean;
}

/** What a program has changed: absolute paths. */
export interface WorkspaceChanges {
  /** They were there before, and were neither moved nor copied. */
  lost: string[];
  added: string[];
  moved: Move[];
  /** New ones that hold what was moved. */
  folders: string[];
}

const FOLDER = 'folder ';

/** The number of a folder that is gone may belong to a new one. */
const stampOf = (stats: Stats): string =>
  stats.isDirectory() ? `${FOLDER}${stats.ino} ${stats.birthtimeMs}` : fileStamp(stats);

/** A job: by its stamp a file or folder is known again wherever it has gone. */
export function stampsIn(root: string): [path: string, stamp: string][] {
  const stamps: [string, string][] = [];
  for (const { path, below, entry } of entriesIn(root)) {
    const stats = entry.isFile() || entry.isDirectory() ? statsAt(path) : null;
    if (stats) stamps.push([below, stampOf(stats)]);
  }
  return stamps;
}

/** The disk may only have been asleep. */
const RETRY_MS = 10 * MINUTE_MS;
/** When listing the files of a workspace last took too long. */
const tooSlowAt = new Map<string, number>();

/**
 * Looks at a workspace now, and at the end again. null: it takes too long to tell. `named`: folders elsewhere, into which
 * something may be moved.
 */
export async function watchFolder(
  workDir: string,
  named: readonly string[] = [],
): Promise<() => Promise<WorkspaceChanges | null>> {
  const look = async (): Promise<Snapshot | null> => {
    if (performance.now() - (tooSlowAt.get(workDir) ?? Number.NEGATIVE_INFINITY) < RETRY_MS) return null;
    try {
      return new Map((await runJob('workspace-stamps', workDir, { timeoutMs: LOOK_MS })) as [string, string][]);
    } catch (error) {
      console.warn('[Agent] 看不出命令改了哪些文件:', errorMessage(error));
      tooSlowAt.set(workDir, performance.now());
      return null;
    }
  };
  const before = await look();
  return async () => {
    const now = before && (await look());
    return now && withMovedOut(changesBetween(before, now, workDir), before, { workDir, named });
  };
}

/** What is gone from the workspace may lie in one of the named folders. */
function withMovedOut(
  changes: WorkspaceChanges,
  before: Snapshot,
  { workDir, named }: { workDir: string; named: readonly string[] },
): WorkspaceChanges {
  const known = new Map([...before].map(([path, stamp]) => [stamp, join(workDir, path)]));
  const moved = named.flatMap((folder) =>
    entriesOf(folder).flatMap(({ name }): Move[] => {
      const to = join(folder, name);
      const stats = statsAt(to);
      const from = stats && known.get(stampOf(stats));
      return from && !statsAt(from) ? [{ from, to, isFolder: stats.isDirectory(), isReplaced: false }] : [];
    }),
  );
  const isOut = (path: string): boolean => moved.some(({ from }) => path === from || path.startsWith(from + sep));
  return {
    ...changes,
    lost: changes.lost.filter((path) => !isOut(path)),
    moved: [...changes.moved, ...moved],
  };
}

function changesBetween(before: Snapshot, now: Snapshot, workDir: string): WorkspaceChanges {
  const whole = (path: string): string => join(workDir, path);
  const changed = [...now].filter(([path, stamp]) => before.get(path) !== stamp);
  const places = new Map(changed.map(([path, stamp]) => [stamp, path]));
  const moves = new Map<string, string>();
  /** What lies in a moved folder went with it. */
  const goesAlong = (path: string): boolean => {
    for (let at = dirname(path); at !== '.'; at = dirname(at)) if (moves.has(at)) return true;
    return false;
  };
  for (const [path, stamp] of before)
    if (!now.has(path) && places.has(stamp) && !goesAlong(path)) moves.set(path, places.get(stamp)!);
  const arrived = new Set(moves.values());
  const folders = new Set<string>();
  for (const to of arrived) for (let at = dirname(to); at !== '.' && !before.has(at); at = dirname(at)) folders.add(at);
  const hasArrived = (path: string): boolean => {
    for (let at = path; at !== '.'; at = dirname(at)) if (arrived.has(at)) return true;
    return false;
  };
  const isTold = ([path, stamp]: readonly [string, string]): boolean =>
    !stamp.startsWith(FOLDER) && isShown(basename(path));
  const gone = [...before].filter(([path]) => !now.has(path) && !moves.has(path) && !goesAlong(path));
  const written = changed.filter(([path]) => before.has(path));
  const added = changed.filter(([path]) => !before.has(path) && !hasArrived(path));
  const pathsOf = (entries: [string, string][]): string[] => entries.filter(isTold).map(([path]) => whole(path));
  return {
    lost: pathsOf([...written, ...gone]),
    added: pathsOf(added),
    moved: [...moves].map(([from, to]) => {
      const isFolder = now.get(to)!.startsWith(FOLDER);
      return { from: whole(from), to: whole(to), isFolder, isReplaced: before.has(to) };
    }),
    folders: [...folders].map(whole),
  };
}
