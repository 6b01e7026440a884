import { cp, rename, rm } from 'node:fs/promises';

/** Moves a file, link or folder to a free place, also on another disk. Nothing of it stays there when that fails. */
export async function moveEntry(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    // Links stay what they are.
    await cp(from, to, {
      recursive: true,
      verbatimSymlinks: true,
      preserveTimestamps: true,
      errorOnExist: true,
      force: false,
    }).catch(async (error: NodeJS.ErrnoException) => {
      // Half a copy would keep the last space of a full disk.
      if (error.code !== 'ERR_FS_CP_EEXIST') await rm(to, { recursive: true, force: true });
      throw error;
    });
    await rm(from, { recursive: true });
  }
}
