import { existsSync } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';
import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import { entriesBelow, entriesOf } from '../../../base/files/main/folder-entries';
import { isPathInside, meantPath } from '../../../base/files/main/paths';
import { rowOf } from '../../security/main/commands/programs/table';
import type { PathGuard } from '../../security/main/path-guard';
import { realTarget, type TargetPath } from '../../security/main/target-path';
import { nameFilter } from '../../tools/files/shared/name-filter';
import { entriesAt } from './file-history-copies';

/** Longer texts, such as scripts, name files all the same, and mostly at their beginning. */
const MAX_WORDS = 3000;
const MAX_COMMAND_WORDS = 200;
const MAX_TOP_FILES = 100;
const MB = 1024 * 1024;
const MAX_COPIED_BYTES = 200 * MB;
/** Of what lies in folders that are named, but for programs that take such a folder away as a whole. */
const MAX_WORKED_IN_BYTES = 20 * MB;
const MAX_TOP_BYTES = 5 * MB;
const FOLDER_MS = 1000;
/** What stands around names in commands, requests and addresses. */
const BETWEEN = /[\s"'`=:,;|&<>()[\]{}（）「」『』《》“”‘’，。；：、！？]+/;

/** What programs bring back themselves. */
const isMade = (folder: string): boolean => folder === 'node_modules' || folder === '.git';

/** The words of all texts in a call's arguments, also several that quotes hold together. */
export function wordsOf(args: unknown): string[] {
  const words = new Set<string>();
  mapStrings(args, (text) => {
    const spaced = text.replace(/\\ /g, '\0');
    const quoted = [...text.matchAll(/(["'`])(.+?)\1|[「《“‘『](.+?)[」》”’』]/g)].map(
      ([, , plain, wide]) => plain ?? wide!,
    );
    for (const word of [text, ...quoted, ...spaced.split(/\s+/), ...spaced.split(BETWEEN)])
      if (word && words.size < MAX_WORDS) words.add(word.replaceAll('\0', ' '));
    return text;
  });
  return [...words].filter((word) => word.length < 1000 && !word.includes('\n') && !word.startsWith('-'));
}

/** Whether a program works on when its call has ended: in a terminal, or in the background. */
export const worksOn = (tool: string, { command }: JsonRecord): boolean =>
  /^terminal$/i.test(tool) ||
  (process.platform !== 'win32' && typeof command === 'string' && /(?<![&>|])&(?![&>\d])/.test(command));

/** What a program may change. */
export interface NamedFiles {
  /** The files and folders that are there and that its call names, with all that it may take away as a whole. */
  asked: TargetPath[];
  /** What lies beside them. */
  beside: TargetPath[];
  /** Names in the workspace that nothing has yet. */
  free: string[];
}

/** Whatever a program does with what its call names: a copy too many does no harm. `workDir`: its real path. */
export async function namedFiles(args: unknown, workDir: string, guard: PathGuard): Promise<NamedFiles> {
  const words = wordsOf(args);
  const places = words.flatMap((word) => placesOf(workDir, word));
  const inWorkDir = await existing(places);
  // "cd src && rm a.ts" names a file in the folder that it names.
  const folders = words.length > MAX_COMMAND_WORDS ? [] : inWorkDir.filter(({ kind }) => kind === 'folder');
  const placesInFolders = folders.flatMap(({ path }) => words.flatMap((word) => placesOf(path, word)));
  const inFolders = await existing(placesInFolders);
  const takesAway = words.some((word) => rowOf(basename(word))?.does === 'delete');
  const named = new Map<string, TargetPath>();
  /** What lies in folders, by whether a program may take them away as a whole. */
  const [taken, workedIn] = [new Map<string, TargetPath>(), new Map<string, TargetPath>()];
  for (const found of [...inWorkDir, ...inFolders]) {
    const { kind } = found;
    const { level, canonicalPath } = guard.getAccessLevel(found.path);
    // A folder above may be a link, also that of the workspace.
    const { path } = realTarget({ path: found.path, operation: 'delete' }, guard);
    const isOwn = isPathInside(path, workDir);
    if (!canonicalPath || (level === 'blocked' && !isOwn)) continue;
    if (kind === 'link') named.set(path, { path, operation: 'delete' });
    named.set(canonicalPath, { path: canonicalPath, operation: kind === 'folder' ? 'delete' : 'write' });
    const isTaken = takesAway && !isPathInside(workDir, path);
    if (kind !== 'folder' || !(isTaken || isOwn) || isMade(basename(path))) continue;
    const below = await entriesBelow(path, AbortSignal.timeout(FOLDER_MS), isMade).catch(() => []);
    for (const entry of below) (isTaken ? taken : workedIn).set(entry.path, { path: entry.path, operation: 'delete' });
  }
  // Programs change settings and lists of packages that nobody names.
  const top = new Map<string, TargetPath>();
  for (const entry of entriesOf(workDir).slice(0, MAX_TOP_FILES))
    if (entry.isFile()) top.set(join(workDir, entry.name), { path: join(workDir, entry.name), operation: 'write' });
  const there = new Set([...inWorkDir, ...inFolders].map(({ path }) => path));
  const missing = [...places.slice(0, MAX_COMMAND_WORDS), ...placesInFolders].filter((path) => !there.has(path));
  const once = (targets: TargetPath[]): TargetPath[] => [
    ...new Map(targets.map((target) => [target.path, target])).values(),
  ];
  const asked = once([...(await affordable(named, MAX_COPIED_BYTES)), ...(await affordable(taken, MAX_COPIED_BYTES))]);
  const isAsked = new Set(asked.map(({ path }) => path));
  const beside = once([
    ...(await affordable(workedIn, MAX_WORKED_IN_BYTES)),
    ...(await affordable(top, MAX_TOP_BYTES)),
  ]);
  return {
    asked,
    beside: beside.filter(({ path }) => !isAsked.has(path)),
    free: [...new Set(missing.flatMap((path) => freeAt(path, workDir)))],
  };
}

/** Folders outside of the workspace that a call names: something may be moved there. */
export function foldersElsewhere(args: unknown, workDir: string): string[] {
  const places = wordsOf(args).map((word) => meantPath(workDir, word));
  return [...new Set(places.filter((path) => !isPathInside(path, workDir)))];
}

/** A place in the workspace and the folders above it, as far as they aren't there. */
function freeAt(path: string, workDir: string): string[] {
  if (!isPathInside(path, workDir) || path.split(sep).some(isMade)) return [];
  const free = [path];
  for (let folder = dirname(path); folder !== workDir && !existsSync(folder); folder = dirname(folder))
    free.push(folder);
  return free;
}

/** A word as a path, and what its wildcards stand for. */
function placesOf(folder: string, word: string): string[] {
  const path = meantPath(folder, word);
  if (!/[*?[{]/.test(word)) return [path];
  try {
    const { fits } = nameFilter(`/${basename(path)}`);
    const names = entriesOf(dirname(path)).map(({ name }) => name);
    return [path, ...names.filter(fits).map((name) => join(dirname(path), name))];
  } catch {
    return [path];
  }
}

async function existing(paths: readonly string[]): Promise<{ path: string; kind: string }[]> {
  const entries = await entriesAt([...new Set(paths)]);
  return [...entries].flatMap(([path, { kind }]) => (kind === 'missing' || kind === 'other' ? [] : [{ path, kind }]));
}

/** The smallest first, as far as there is room for copies. */
async function affordable(targets: ReadonlyMap<string, TargetPath>, maxBytes: number): Promise<TargetPath[]> {
  const entries = await entriesAt([...targets.keys()]);
  const sizeOf = ({ path }: TargetPath): number => (entries.get(path) as { size?: number }).size ?? 0;
  let left = maxBytes;
  return [...targets.values()]
    .sort((a, b) => sizeOf(a) - sizeOf(b))
    .filter((target) => {
      left -= sizeOf(target);
      return left >= 0;
    });
}
