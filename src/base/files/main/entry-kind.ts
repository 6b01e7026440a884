import { statSync } from 'node:fs';
import { basename } from 'node:path';
import { RESERVED_NAME } from './paths';

/**
 * What lies at a path, behind all links; null for nothing. Others are pipes and devices: one that is opened may hold its
 * thread for ever, and with it the end of the application.
 */
export function kindOf(path: string, platform = process.platform): 'file' | 'folder' | 'other' | null {
  // On Windows such a name means the device in every folder, with any ending.
  if (platform === 'win32' && RESERVED_NAME.test(basename(path).split(/[.:]/)[0]!.trim())) return 'other';
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return null;
  return stats.isFile() ? 'file' : stats.isDirectory() ? 'folder' : 'other';
}
