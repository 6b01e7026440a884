import { type Dirent, readdirSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** What a folder holds; nothing for one that can't be listed. */
export function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}

export interface Found {
  /** Real, as long as the folder is and the entry is no link. */
  path: string;
  /** From the folder where the walk began, with "/" between the names. */
  below: string;
  entry: Dirent;
}

interface WalkOptions {
  /** What is neither given nor entered. */
  passesOver?(found: Found): boolean;
  /** Whether what a folder holds is given, too. All are entered unless told otherwise. */
  enters?(found: Found): boolean;
  /** What the folder itself holds, when that is known already. */
  entries?: Dirent[];
}

/**
 * All below a folder, in the order of the file system, each folder followed by what it holds. Links are given, but not
 * followed; what can't be listed holds nothing.
 */
export function* walk(folder: string, options: WalkOptions = {}): Generator<Found> {
  const { passesOver = () => false, enters = () => true, entries = entriesOf(folder) } = options;
  const open = [{ folder, below: '', entries: entries.values() }];
  for (let current = open.at(-1); current; current = open.at(-1)) {
    const { value: entry, done } = current.entries.next();
    if (done) {
      open.pop();
      continue;
    }
    const found = { path: join(current.folder, entry.name), below: current.below + entry.name, entry };
    if (passesOver(found)) continue;
    yield found;
    if (entry.isDirectory() && enters(found))
      open.push({ folder: found.path, below: `${found.below}/`, entries: entriesOf(found.path).values() });
  }
}

/** The same for the main process, which works on meanwhile. No link is followed, and no folder that is passed over. Rejects once the limit is reached. */
export async function entriesBelow(
  folder: string,
  limit?: AbortSignal,
  passesOver: (name: string) => boolean = () => false,
): Promise<{ path: string; isFolder: boolean; isLink: boolean }[]> {
  const entries: { path: string; isFolder: boolean; isLink: boolean }[] = [];
  const folders = [folder];
  for (const current of folders) {
    limit?.throwIfAborted();
    for (const entry of await readdir(current, { withFileTypes: true }).catch(() => [])) {
      const path = join(current, entry.name);
      const isFolder = entry.isDirectory();
      if (isFolder && passesOver(entry.name)) continue;
      entries.push({ path, isFolder, isLink: entry.isSymbolicLink() });
      if (isFolder) folders.push(path);
    }
  }
  return entries;
}

export const filesBelow = async (folder: string, limit?: AbortSignal): Promise<string[]> =>
  (await entriesBelow(folder, limit)).filter(({ isFolder }) => !isFolder).map(({ path }) => path);
