import { closeSync, mkdirSync, openSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage, ownValue } from '../../../base/data/shared/objects';
import { removeFileSync } from '../../../base/files/main/atomic';

const REASONS: Readonly<Record<string, string>> = {
  ENOSPC: '磁盘已经满了。腾出一些空间，再打开一次就好。',
  EACCES: '没有写入它的权限。改好文件夹的权限，再打开一次就好。',
  EPERM: '没有写入它的权限。改好文件夹的权限，再打开一次就好。',
  EROFS: '它所在的磁盘是只读的。换成可以写入的磁盘，再打开一次就好。',
  ENOTDIR: '这个位置上有一个文件，挡住了文件夹。把它移开，再打开一次就好。',
  EEXIST: '这个位置上有一个文件，挡住了文件夹。把它移开，再打开一次就好。',
};

/** Throws when nothing can be written into the user folder. On a full disk the data can still be read, and tidied up. */
export function requireWritable(userData: string): void {
  const probe = join(userData, `.probe-${process.pid}`);
  try {
    mkdirSync(userData, { recursive: true });
    closeSync(openSync(probe, 'w'));
    removeFileSync(probe);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOSPC') throw error;
  }
}

const reasonOf = (error: unknown): string =>
  ownValue(REASONS, (error as NodeJS.ErrnoException).code) ?? errorMessage(error);

/** What the user reads when the application can't start. */
export const startFailureText = (userData: string, error: unknown): string =>
  `Lorwen用不了它的数据文件夹，所以没能打开：\n${userData}\n\n${reasonOf(error)}`;

/** The same when it has started, but the browser brings up no window. */
export const windowFailureText = (error: unknown): string => `Lorwen的窗口没能打开。\n\n${reasonOf(error)}`;
