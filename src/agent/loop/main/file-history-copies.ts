import { createHash, randomUUID } from 'node:crypto';
import {
  closeSync,
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  openSync,
  readlinkSync,
  readSync,
  type Stats,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { moveFileSync, removeFileSync } from '../../../base/files/main/atomic';
import { statsAt } from '../../../base/files/main/entry-kind';
import { portionsOf, severalAtOnce } from '../../../base/process/main/breaks';
import { runJob } from '../../../base/process/main/jobs';

/** What lies at a path. `mode`: its permissions. */
export type Entry =
  /** `stamp`: another file has another one, and so has this one once somebody has changed it. */
  | { kind: 'file' | 'other'; size: number; stamp: string; mode: number }
  | { kind: 'folder'; mode: number }
  | { kind: 'link'; link: string }
  | { kind: 'missing' };

const CHUNK_BYTES = 1024 * 1024;
const THREADS = 4;

/** It stays the same when the file is moved on its disk. */
export const fileStamp = ({ ino, size, mtimeMs }: Stats): string => `${ino} ${size} ${mtimeMs}`;

/** A job. */
export const lookAt = (paths: readonly string[]): Entry[] =>
  paths.map((path) => {
    const stats = statsAt(path);
    if (!stats) return { kind: 'missing' };
    const mode = stats.mode & 0o7777;
    if (stats.isSymbolicLink()) return { kind: 'link', link: readlinkSync(path) };
    if (stats.isDirectory()) return { kind: 'folder', mode };
    return { kind: stats.isFile() ? 'file' : 'other', size: stats.size, stamp: fileStamp(stats), mode };
  });

interface CopyRequest {
  paths: readonly string[];
  /** Where the copies go, each under its SHA-256. */
  folder: string;
  /** In the same folder: an unfinished copy. */
  aside: string;
}

/** A job: copies files, and gives their SHA-256. It may be ended at any time: a copy has its name only once it is whole. */
export function copyByHash({ paths, folder, aside }: CopyRequest): string[] {
  mkdirSync(folder, { recursive: true });
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES);
  let clones = true;
  return paths.map((path) => {
    clones &&= isCloned(path, aside);
    const hash = clones ? hashOf(aside, chunk) : hashOf(path, chunk, aside);
    const place = join(folder, hash);
    if (existsSync(place)) removeFileSync(aside);
    else moveFileSync(aside, place);
    return hash;
  });
}

/** Where the disk can share the content of two files, a copy takes neither time nor room. */
function isCloned(path: string, copy: string): boolean {
  try {
    copyFileSync(path, copy, constants.COPYFILE_FICLONE_FORCE);
    return true;
  } catch {
    return false;
  }
}

/** The SHA-256 of a file, which is copied as it is read. */
function hashOf(path: string, chunk: Buffer, copy?: string): string {
  const hash = createHash('sha256');
  const from = openSync(path, 'r');
  const to = copy === undefined ? null : openSync(copy, 'w', 0o600);
  try {
    for (let count = readSync(from, chunk); count > 0; count = readSync(from, chunk)) {
      const piece = chunk.subarray(0, count);
      hash.update(piece);
      if (to !== null) writeFileSync(to, piece);
    }
    return hash.digest('hex');
  } finally {
    closeSync(from);
    if (to !== null) closeSync(to);
  }
}

/** What lies at each path. */
export const entriesAt = (paths: readonly string[], signal?: AbortSignal): Promise<Map<string, Entry>> =>
  inSlices(paths, (slice) => runJob('look-at', slice, { signal }) as Promise<Entry[]>);

/** Copies files into a folder, each under its SHA-256, and gives that for each. Nothing half done stays. */
const copyAll = (paths: readonly string[], folder: string, signal?: AbortSignal): Promise<Map<string, string>> =>
  inSlices(paths, async (slice) => {
    const aside = join(folder, randomUUID());
    try {
      return (await runJob('copy-by-hash', { paths: slice, folder, aside } satisfies CopyRequest, {
        signal,
      })) as string[];
    } catch (error) {
      void rm(aside, { force: true, maxRetries: 5 }).catch(() => {});
      throw error;
    }
  });

/** Of files that haven't changed since they were copied last: programs work in the same folders again and again. */
const copies = new Map<string, { stamp: string; place: string; hash: string }>();
const MAX_COPIES = 20_000;
/** Some disks tell times no finer. */
const SETTLED_MS = 2000;

/** Copies what has changed since its last copy, as `entries` knows, and gives the SHA-256 of all. */
export async function copyChanged(
  paths: readonly string[],
  entries: ReadonlyMap<string, Entry>,
  contents: string,
  signal?: AbortSignal,
): Promise<Map<string, string>> {
  const stampOf = (path: string): string => (entries.get(path) as { stamp: string }).stamp;
  const known = paths.flatMap((path): [string, string][] => {
    const copy = copies.get(path);
    const isThere =
      copy && copy.stamp === stampOf(path) && copy.place === contents && existsSync(join(contents, copy.hash));
    return isThere ? [[path, copy.hash]] : [];
  });
  const found = new Map(known);
  const copied = await copyAll(
    paths.filter((path) => !found.has(path)),
    contents,
    signal,
  );
  if (copies.size > MAX_COPIES) copies.clear();
  for (const [path, hash] of copied) {
    found.set(path, hash);
    const changedAt = Number(stampOf(path).split(' ').at(-1));
    if (Date.now() - changedAt > SETTLED_MS) copies.set(path, { stamp: stampOf(path), place: contents, hash });
  }
  return found;
}

/** Several threads share long work; what they have found comes a little at a time. */
async function inSlices<T>(
  paths: readonly string[],
  work: (slice: readonly string[]) => Promise<T[]>,
): Promise<Map<string, T>> {
  const found = new Map<string, T>();
  await severalAtOnce(portionsOf(paths), THREADS, async (slice) => {
    for (const [i, one] of (await work(slice)).entries()) found.set(slice[i]!, one);
  });
  return found;
}
