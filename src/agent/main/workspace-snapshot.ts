import { createHash } from 'node:crypto';
import { type Dirent, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { entriesOf } from '../../base/files/main/folder-entries';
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

/** All that lies in a workspace, but for what hidden folders and those of programs hold. Paths are those of a `Snapshot`. */
export function eachEntry(root: string, visit: (path: string, entry: Dirent) => void): void {
  const isHome = normPath(root) === normPath(homedir());
  const walk = (folder: string): void => {
    for (const entry of entriesOf(join(root, folder))) {
      const { name } = entry;
      const path = folder ? `${folder}/${name}` : name;
      visit(path, entry);
      const isOfPrograms = IGNORED_FOLDERS.has(name) || (isHome && !folder && FOLDERS_OF_PROGRAMS.has(name));
      if (entry.isDirectory() && !name.startsWith('.') && !isOfPrograms) walk(path);
    }
  };
  walk('');
}

/** Whether a file's changes are worth telling. Office lays one that begins with "~" beside each text that is open. */
export const isShown = (name: string): boolean => !/^[.~]/.test(name) && name !== NOTE_FILE;

/** What tells a file's state without reading it. Hidden files, links, and what programs make are left out. */
export function buildFileSnapshot(root: string): [path: string, fingerprint: string][] {
  const files: [string, string][] = [];
  eachEntry(root, (path, entry) => {
    const { name } = entry;
    if (!entry.isFile() || !isShown(name)) return;
    const found = statSync(join(root, path), { throwIfNoEntry: false });
    if (found) files.push([path, quickHash(`${name}:${found.size}:${found.mtimeMs}`)]);
  });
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
