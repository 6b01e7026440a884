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

/** All that lies below a folder, at any depth. No link is followed, and no folder that is passed over. Rejects once the limit is reached. */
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
