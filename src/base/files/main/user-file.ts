import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { chown, copyFile, mkdir, readdir, readFile, rename, rm, stat, truncate, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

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
    const { code = '' } = error as NodeJS.ErrnoException;
    const hasRoom = stats && (BARRED.has(code) || (code === 'ENOSPC' && bytes.length <= stats.size));
    if (!hasRoom) throw error;
    await writeInPlace(path, bytes);
  }
}

/** Of each unfinished file a note, named like it, says in which folder it lies. */
let notes = '';
const unfinished = new Set<string>();
const asideIn = (folder: string, id: string): string => join(folder, `.tmp-${id}`);

/** Keeps notes in a folder from now on, and removes what a killed application has left beside the user's files. */
export async function removeLeftOvers(folder: string): Promise<void> {
  notes = folder;
  await mkdir(folder, { recursive: true });
  for (const id of await readdir(folder)) {
    if (unfinished.has(id)) continue;
    const note = join(folder, id);
    try {
      await rm(asideIn(await readFile(note, 'utf8'), id), { force: true });
      await rm(note);
    } catch {
      // Who holds it now may have let go at the next start.
    }
  }
}

/** Gives `work` a path beside a file, for what it puts in its place. Nothing stays there, also after a crash. */
export async function withAside(path: string, work: (aside: string) => Promise<void>): Promise<void> {
  const [folder, id] = [dirname(path), randomUUID()];
  const [aside, note] = [asideIn(folder, id), notes && join(notes, id)];
  unfinished.add(id);
  try {
    // On a full disk there may be no room for it.
    if (note) await writeFile(note, Buffer.from(folder)).catch(() => {});
    await work(aside);
  } catch (error) {
    await rm(aside, { force: true, maxRetries: 3 });
    throw Object.assign(error as Error, { message: (error as Error).message.replaceAll(aside, path) });
  } finally {
    // One that somebody holds just now goes at the next start.
    if (note) await rm(note, { force: true }).catch(() => {});
    unfinished.delete(id);
  }
}

async function writeInPlace(path: string, bytes: Uint8Array): Promise<void> {
  const before = await readFile(path);
  // Not emptied first: on a full disk the old content has its room only as long as it stands there.
  const put = async (content: Uint8Array): Promise<void> => {
    await writeFile(path, content, { flag: 'r+', flush: true });
    await truncate(path, content.length);
  };
  try {
    await put(bytes);
  } catch (error) {
    await put(before);
    throw error;
  }
}
