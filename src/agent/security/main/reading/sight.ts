import { readdir, readlink, stat } from 'node:fs/promises';
import { join, posix, resolve } from 'node:path';
import { setImmediate as pause } from 'node:timers/promises';
import { filesBelow } from '../../../../base/files/main/folder-entries';
import { eachWithBreaks } from '../../../../base/process/main/breaks';
import { type Secret, secretIn } from '../../shared/secret-files';
import { shellOf } from './line-parts';
import { wholeAnswer } from './whole-answer';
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
  /** Whether something hidden can lie below a folder, other than by its name. */
  mayHide(folder: string): boolean;
}

/** A search through more files than this isn't looked over in advance. */
const MAX_ENTRIES = 50_000;
/** A list of all files below a folder, and the time for it: a search through so many takes far longer. */
const MAX_LISTING = 50 * 1024 * 1024; // bytes
const LISTING_MS = 10_000;
const MAX_LINKS = 40;
/** No system opens a longer one. */
const MAX_PATH = 4096;
/** Between two pauses, in which the main process does its other work. */
const AT_ONCE = 20;

/** Whether one of the files is hidden, by the name that it has there or by the one that links lead to. */
export async function isAnyHidden(
  paths: readonly string[],
  folder: string,
  sight: Sight,
  isOnlyNamed = false,
): Promise<boolean> {
  const start = paths.length > 0 ? await placeOf('.', folder, sight) : folder;
  if (start === null) return true;
  for (const [at, path] of paths.entries()) {
    if (at % AT_ONCE === AT_ONCE - 1) await pause();
    if (path === '' || shellOf(sight.platform).nullDevice.test(path)) continue;
    // Windows keeps a folder for each disk, where "d:name" is looked for.
    if (sight.platform === 'win32' && /^[a-z]:[^\\/]/i.test(path)) return true;
    const named = resolve(folder, path);
    const place = sight.platform === 'win32' ? named : await behindLinks(path, start);
    if (place === null || sight.isHidden(place, isOnlyNamed)) return true;
    if (named !== place && sight.isHidden(named, isOnlyNamed)) return true;
  }
  return false;
}

/** Where a path really leads; null where that can't be told. Windows looks at the dots before any link. */
export const placeOf = async (path: string, folder: string, { platform }: Sight): Promise<string | null> =>
  platform === 'win32' ? resolve(folder, path) : behindLinks(inFolder(folder, path), '/');

/**
 * Where a path leads from a folder, as the system walks it: in "link/.." the dots belong to what the link names. null
 * where that can't be told, as below `/proc`, whose links lead each program elsewhere.
 */
async function behindLinks(path: string, start: string): Promise<string | null> {
  if (start.length + path.length > MAX_PATH) return null;
  const waiting = path.split('/');
  let links = 0;
  let at = path.startsWith('/') ? '/' : start;
  for (let name = waiting.shift(); name !== undefined; name = waiting.shift()) {
    if (name === '' || name === '.') continue;
    if (name === '..') {
      at = posix.dirname(at);
      continue;
    }
    const next = posix.join(at, name);
    const target = await readlink(next).catch(() => null);
    if (target === null) at = next;
    else if (++links > MAX_LINKS || /^\/(?:proc|dev)\//.test(next)) return null;
    else {
      waiting.unshift(...target.split('/'));
      if (target.startsWith('/')) at = '/';
    }
  }
  return at;
}

interface Search {
  /** Also what links lead to counts. */
  followsLinks: boolean;
  /** Nothing else counts. */
  onlyLinks?: boolean;
  passesOver?(folder: string): boolean;
}

/** Whether a search that leaves out secret files would still come upon something hidden. */
export async function hidesBelow(folder: string, search: Search, sight: Sight): Promise<boolean> {
  const { followsLinks, onlyLinks, passesOver } = search;
  const waiting = [folder];
  const seen = new Set<string>();
  let count = 0;
  for (let current = waiting.pop(); current !== undefined; current = waiting.pop()) {
    if (seen.has(current) || passesOver?.(current) || !(followsLinks || sight.mayHide(current))) continue;
    seen.add(current);
    const entries = await readdir(current, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      if (++count > MAX_ENTRIES) return true;
      if (count % AT_ONCE === 0) await pause();
      const isLink = entry.isSymbolicLink();
      const named = join(current, entry.name);
      const { secrecy = 'maybe' } = secretIn(named) ?? {};
      if (secrecy !== 'maybe' || (isLink && !followsLinks)) continue;
      const path = isLink ? await placeOf(entry.name, current, sight) : named;
      if (path === null || ((isLink || !onlyLinks) && sight.isHidden(path))) return true;
      const isFolder = isLink ? (await stat(path).catch(() => null))?.isDirectory() : entry.isDirectory();
      if (isFolder) waiting.push(path);
    }
  }
  return false;
}

/** The secrets that lie below a folder; null where there is too much to tell. */
export async function secretsBelow(
  folder: string,
  followsLinks: boolean,
  env: NodeJS.ProcessEnv,
  sight: Sight,
): Promise<Secret[] | null> {
  if (sight.platform === 'win32') {
    const files = await listedBelow(folder);
    return files && secretsAmong(files, sight);
  }
  const options = { env, timeoutMs: LISTING_MS, maxBytes: MAX_LISTING };
  const listed = await wholeAnswer('find', [followsLinks ? '-L' : '-P', folder, '-print0'], options);
  return listed && secretsAmong(listed.out.split('\0'), sight);
}

/** For Windows, which has no `find`. null: it takes too long. */
export const listedBelow = (folder: string): Promise<string[] | null> =>
  filesBelow(folder, AbortSignal.timeout(LISTING_MS)).catch(() => null);

/** The secrets to which some paths lead. */
export async function secretsAmong(paths: readonly string[], sight: Sight): Promise<Secret[]> {
  const secrets = new Map<string, Secret>();
  await eachWithBreaks(paths, (path) => {
    const secret = secretIn(path);
    if (secret && !secrets.has(secret.place) && sight.isHidden(path)) secrets.set(secret.place, secret);
  });
  return [...secrets.values()];
}
