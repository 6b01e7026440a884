import { createHash } from 'node:crypto';
import { statSync } from 'node:fs';
import { homedir } from 'node:os';
import { type Found, walk } from '../../base/files/main/folder-entries';
import { normPath } from '../../base/files/main/paths';

const IGNORED_FOLDERS = new Set(['node_modules', 'dist', 'release', 'out', 'build', 'coverage', '__pycache__']);
/** In the home folder, where programs keep their own things on macOS and Windows: something changes there each minute. */
const FOLDERS_OF_PROGRAMS = new Set(['Library', 'AppData']);
const SHOWN_PATHS = 20;
/** In the workspace's root: what the user wants done, and below it how far that is. */
export const NOTE_FILE = 'jian.md';

/** By path below the workspace, with "/" on every system. */
export type Snapshot = ReadonlyMap<string, string>;

interface SnapshotDiff {
  added: string[];
  modified: string[];
  removed: string[];
}

/** 12 hexadecimal digits. */
export const quickHash = (text: string): string => createHash('md5').update(text).digest('hex').slice(0, 12);

/** All that lies in a workspace, but for what hidden folders and those of programs hold. */
export function entriesIn(root: string): Iterable<Found> {
  const isHome = normPath(root) === normPath(homedir());
  const isOfPrograms = ({ below, entry: { name } }: Found): boolean =>
    IGNORED_FOLDERS.has(name) || (isHome && FOLDERS_OF_PROGRAMS.has(below));
  return walk(root, { enters: (found) => !found.entry.name.startsWith('.') && !isOfPrograms(found) });
}

/** Whether a file's changes are worth telling. Office lays one that begins with "~" beside each text that is open. */
export const isShown = (name: string): boolean => !/^[.~]/.test(name) && name !== NOTE_FILE;

/** What tells a file's state without reading it. Hidden files, links, and what programs make are left out. */
export function buildFileSnapshot(root: string): [path: string, fingerprint: string][] {
  const files: [string, string][] = [];
  for (const { path, below, entry } of entriesIn(root)) {
    if (!entry.isFile() || !isShown(entry.name)) continue;
    const found = statSync(path, { throwIfNoEntry: false });
    if (found) files.push([below, quickHash(`${entry.name}:${found.size}:${found.mtimeMs}`)]);
  }
  return files;
}

/** The first look has nothing to compare with. */
export function diffSnapshots(before: Snapshot | null, now: Snapshot): SnapshotDiff {
  if (!before) return { added: [], modified: [], removed: [] };
  const paths = [...now.keys()];
  return {
    added: paths.filter((path) => !before.has(path)),
    modified: paths.filter((path) => before.has(path) && before.get(path) !== now.get(path)),
    removed: [...before.keys()].filter((path) => !now.has(path)),
  };
}

/** "" when nothing has changed. */
export function formatChangeSummary({ added, modified, removed }: SnapshotDiff): string {
  const part = (title: string, sign: string, paths: readonly string[]): string[] => [
    ...(paths.length > 0 ? [title] : []),
    ...paths.slice(0, SHOWN_PATHS).map((path) => `  ${sign} ${path}`),
    ...(paths.length > SHOWN_PATHS ? [`  … 共 ${paths.length} 个`] : []),
  ];
  return [...part('新增：', '+', added), ...part('修改：', '~', modified), ...part('删除：', '-', removed)].join('\n');
}
