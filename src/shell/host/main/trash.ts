import { existsSync } from 'node:fs';
import { posix, win32 } from 'node:path';

/** The disk keeps no deleted files: deleting there is for good. */
export class NoTrashError extends Error {
  constructor() {
    super('这个位置没有回收站');
  }
}

/**
 * Throws for a disk without a trash: Windows and macOS would delete for good there, or ask the user about it.
 * Their own disks always have one.
 */
export function requireTrash(path: string, platform = process.platform, exists = existsSync): void {
  const volume = /^\/Volumes\/[^/]+/.exec(path)?.[0];
  const trash =
    platform === 'win32'
      ? win32.join(win32.parse(path).root, '$Recycle.Bin')
      : platform === 'darwin' && volume && posix.join(volume, '.Trashes');
  if (trash && !exists(trash)) throw new NoTrashError();
}
