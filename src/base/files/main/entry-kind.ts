import { lstatSync, type Stats, statSync } from 'node:fs';
import { basename } from 'node:path';
import { RESERVED_NAME } from './paths';

/** Answers about the name itself: whole texts are looked up, too. Others, such as missing rights, leave open what lies there. */
const NOTHING_CALLED_SO = new Set([
  'ENOENT',
  'ENOTDIR',
  'ELOOP',
  'ENAMETOOLONG',
  // It holds a NUL.
  'ERR_INVALID_ARG_VALUE',
  ...(process.platform === 'win32' ? ['EINVAL'] : []),
  ...(process.platform === 'darwin' ? ['EILSEQ'] : []),
]);

/** What lies at a path, a link itself unless `look` follows it; null for nothing, also where no file can be called so. */
export function statsAt(path: string, look: typeof statSync = lstatSync): Stats | null {
  try {
    return look(path, { throwIfNoEntry: false }) ?? null;
  } catch (error) {
    if (NOTHING_CALLED_SO.has((error as NodeJS.ErrnoException).code!)) return null;
    throw error;
  }
}

/**
 * What lies at a path, behind all links; null for nothing. Others are pipes and devices: one that is opened may hold its
 * thread for ever, and with it the end of the application.
 */
export function kindOf(path: string, platform = process.platform): 'file' | 'folder' | 'other' | null {
  // On Windows such a name means the device in every folder, with any ending.
  if (platform === 'win32' && RESERVED_NAME.test(basename(path).split(/[.:]/)[0]!.trim())) return 'other';
  const stats = statsAt(path, statSync);
  if (!stats) return null;
  return stats.isFile() ? 'file' : stats.isDirectory() ? 'folder' : 'other';
}
