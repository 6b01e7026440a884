import { constants, readFileSync, type Stats, statSync, truncateSync, writeFileSync } from 'node:fs';
import { chown, copyFile, rename, stat, writeFile } from 'node:fs/promises';
import { replaceFileSync } from './atomic';
import { requireEpoch } from './epoch';
import { resolveRealPath } from './real-path';
import { withAside } from './unfinished';

/** No file may be made beside it, or take its place; it may still be written itself. */
const BARRED = new Set(['EACCES', 'EPERM', 'EBUSY']);

/**
 * Writes one of the user's own files, which keeps its rights, its owner and its other names. When that fails, as on a
 * full disk, the file is as it was, and one that would have been new isn't there. `mode`: the rights of a new one.
 */
export async function writeUserFile(path: string, content: string | Uint8Array, mode = 0o666): Promise<void> {
  const bytes = typeof content === 'string' ? Buffer.from(content) : content;
  const stats = await stat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error;
    return null;
  });
  if (stats && stats.nlink > 1) return writeInPlace(path, bytes);
  try {
    await withAside(path, async (aside) => {
      if (stats) {
        // A copy brings along what the system keeps besides the content.
        await copyFile(path, aside, constants.COPYFILE_FICLONE);
        const { uid, gid } = await stat(aside);
        if (uid !== stats.uid || gid !== stats.gid) await chown(aside, stats.uid, stats.gid);
      }
      await writeFile(aside, bytes, { flush: true, mode });
      await rename(aside, path);
    });
  } catch (error) {
    if (!stats || !fitsInPlace(error, stats, bytes)) throw error;
    writeInPlace(path, bytes);
  }
}

/** Whether what can't be written beside a file can be written into it. */
function fitsInPlace(error: unknown, { size }: Stats, bytes: Uint8Array): boolean {
  const { code = '' } = error as NodeJS.ErrnoException;
  return BARRED.has(code) || (code === 'ENOSPC' && bytes.length <= size);
}

/** The same at once, so that nobody else changes the text meanwhile. Where a link stands in its place, what it names is written. */
export function writeUserFileSync(link: string, content: string | Uint8Array): void {
  requireEpoch();
  const path = resolveRealPath(link) ?? link;
  const stats = statSync(path, { throwIfNoEntry: false });
  const bytes = Buffer.from(content);
  if (stats && stats.nlink > 1) {
    writeInPlace(path, bytes);
    return;
  }
  try {
    replaceFileSync(path, bytes);
  } catch (error) {
    if (!stats || !fitsInPlace(error, stats, bytes)) throw error;
    writeInPlace(path, bytes);
  }
}

function writeInPlace(path: string, bytes: Uint8Array): void {
  const before = readFileSync(path);
  // Not emptied first: on a full disk the old content has its room only as long as it stands there.
  const put = (content: Uint8Array): void => {
    writeFileSync(path, content, { flag: 'r+', flush: true });
    truncateSync(path, content.length);
  };
  try {
    put(bytes);
  } catch (error) {
    put(before);
    throw error;
  }
}
