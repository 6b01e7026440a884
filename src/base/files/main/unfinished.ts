import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { attempt } from '../../data/shared/attempt';
import { whenFree } from './busy';
import { isPathInside } from './paths';
import { resolveRealPath } from './real-path';

/** Begins the names of what lies beside its target. A note of the same name says in which folder. */
const BESIDE = '.tmp-';
/** "" where nobody has named one, as in threads: then all lies beside its target. */
let folder = '';

/** Names the folder for what is half written, and throws away what a killed application has left. Nobody else may use it. */
export function keepUnfinishedIn(place: string): void {
  mkdirSync(place, { recursive: true });
  folder = resolveRealPath(place) ?? '';
  for (const name of readdirSync(place)) {
    if (name.startsWith(BESIDE)) void removeNoted(join(place, name));
    else attempt('清理残留文件', () => rmSync(join(place, name), { recursive: true, force: true }));
  }
}

async function removeNoted(note: string): Promise<void> {
  try {
    await rm(join(await readFile(note, 'utf8'), basename(note)), { recursive: true, force: true });
    await rm(note);
  } catch {
    // Who holds it now may have let go at the next start.
  }
}

/**
 * A path for what is to take the place of a file or folder. It lies beside one that isn't the application's own: there it
 * gets the rights that its folder gives, and is on the same disk.
 */
export function newAside(path: string): string {
  const [target, id] = [dirname(path), randomUUID()];
  if (folder) {
    mkdirSync(folder, { recursive: true });
    if (isPathInside(resolveRealPath(target), dirname(folder))) return join(folder, id);
    // On a full disk there may be no room for it.
    attempt('记下未写完的文件', () => writeFileSync(join(folder, BESIDE + id), target));
  }
  return join(target, BESIDE + id);
}

/** Nothing of it stays. What somebody holds just now goes at the next start. */
export function dropAside(aside: string): void {
  attempt('清理残留文件', () => {
    whenFree(() => rmSync(aside, { recursive: true, force: true }));
    if (folder) rmSync(join(folder, basename(aside)), { force: true });
  });
}

/** Gives `work` such a path, for what it puts in the file's place. */
export async function withAside<T>(path: string, work: (aside: string) => Promise<T>): Promise<T> {
  const aside = newAside(path);
  try {
    return await work(aside);
  } catch (error) {
    throw Object.assign(error as Error, { message: (error as Error).message.replaceAll(aside, path) });
  } finally {
    dropAside(aside);
  }
}
