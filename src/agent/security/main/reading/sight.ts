import { readlinkSync, statSync } from 'node:fs';
import { join, posix, resolve } from 'node:path';
import { statsAt } from '../../../../base/files/main/entry-kind';
import { entriesOf } from '../../../../base/files/main/folder-entries';
import { inFolder } from './wildcards';

/** What the agent may see of the disk. */
export interface Sight {
  workDir: string;
  homeDir: string;
  platform: string;
  /** That of the application. */
  env: NodeJS.ProcessEnv;
  /**
   * Whether zones, secret names or the user's rules keep the agent from a file. The path is absolute. `isOnlyNamed`: nobody
   * looks into it, and what programs sign in with may be named.
   */
  isHidden(path: string, isOnlyNamed?: boolean): boolean;
  /** The same for what a walk finds in a folder that isn't hidden itself. */
  isHiddenEntry(path: string, isFolder: boolean): boolean;
  /** What is left of the time for the line. Throws when that is over. */
  msLeft(): number;
}

const MAX_LINKS = 40;
/** No system opens a longer one. */
const MAX_PATH = 4096;

export const isNullDevice = (path: string, platform: string): boolean =>
  (platform === 'win32' ? /^nul$/i : /^\/dev\/null$/).test(path);

/** Whether one of the files is hidden, by the name that it has there or by the one that links lead to. */
export function isAnyHidden(paths: readonly string[], folder: string, sight: Sight, isOnlyNamed = false): boolean {
  return paths.some((path) => {
    sight.msLeft();
    if (path === '' || isNullDevice(path, sight.platform)) return false;
    // Windows keeps a folder for each disk, where "d:name" is looked for.
    if (sight.platform === 'win32' && /^[a-z]:[^\\/]/i.test(path)) return true;
    const named = resolve(folder, path);
    const place = placeOf(path, folder, sight);
    if (place === null || sight.isHidden(place, isOnlyNamed)) return true;
    return named !== place && sight.isHidden(named, isOnlyNamed);
  });
}

/**
 * Where a path leads from a folder, as the system walks it: in "link/.." the dots belong to what the link names. Windows
 * looks at the dots before any link. null where that can't be told, as below `/proc`, whose links lead each program elsewhere.
 */
export function placeOf(path: string, folder: string, { platform }: Pick<Sight, 'platform'>): string | null {
  if (platform === 'win32') return resolve(folder, path);
  const whole = inFolder(folder, path);
  if (whole.length > MAX_PATH) return null;
  const waiting = whole.split('/');
  let links = 0;
  let at = '/';
  for (let name = waiting.shift(); name !== undefined; name = waiting.shift()) {
    if (name === '' || name === '.') continue;
    if (name === '..') {
      at = posix.dirname(at);
      continue;
    }
    const next = posix.join(at, name);
    const target = linkTarget(next);
    if (target === null) at = next;
    else if (++links > MAX_LINKS || /^\/(?:proc|dev)\//.test(next)) return null;
    else {
      waiting.unshift(...target.split('/'));
      if (target.startsWith('/')) at = '/';
    }
  }
  return at;
}

function linkTarget(path: string): string | null {
  try {
    return readlinkSync(path);
  } catch {
    return null;
  }
}

export const isFolder = (path: string): boolean => statsAt(path, statSync)?.isDirectory() ?? false;

interface Search {
  /** Also what links lead to counts. */
  followsLinks?: boolean;
  /** Nothing else counts. */
  onlyLinks?: boolean;
  passesOver?(folder: string): boolean;
}

/** A name on the disk that isn't written in Unicode: nobody can open the file by what is read of it. */
export const UNREADABLE = '\uFFFD';

/** What is hidden below a folder, by its name there. Of a hidden folder only itself is told. */
export function* hiddenBelow(folder: string, search: Search, sight: Sight): Generator<string> {
  const { followsLinks = false, onlyLinks = false, passesOver } = search;
  const waiting = [folder];
  const seen = new Set<string>();
  for (let current = waiting.pop(); current !== undefined; current = waiting.pop()) {
    sight.msLeft();
    if (seen.has(current) || passesOver?.(current)) continue;
    seen.add(current);
    for (const entry of entriesOf(current)) {
      const isLink = entry.isSymbolicLink();
      if (isLink && !followsLinks) continue;
      const named = join(current, entry.name);
      const path = isLink ? placeOf(entry.name, current, sight) : named;
      const hasEntries = isLink ? path !== null && isFolder(path) : entry.isDirectory();
      const counts = isLink || !onlyLinks;
      const isUnknown = path === null || (hasEntries && path.includes(UNREADABLE));
      if (counts && (isUnknown || sight.isHiddenEntry(path, hasEntries) || (isLink && sight.isHidden(path))))
        yield named;
      else if (hasEntries) waiting.push(path!);
    }
  }
}
