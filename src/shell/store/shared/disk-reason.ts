import { errorMessage, ownValue } from '../../../base/data/shared/objects';

/** What users can mend, by the system's name for it, which begins the error's text in every process. */
const REASONS: Readonly<Record<string, string>> = {
  ENOSPC: '磁盘空间不足',
  EACCES: '没有写入权限',
  // Windows says so, too, where another program has the file open.
  EPERM: '没有写入权限，或者文件正被其他程序占用',
  EROFS: '磁盘是只读的',
  EBUSY: '文件正被其他程序占用',
  EISDIR: '它的位置上有一个同名的文件夹',
  ENOENT: '数据文件夹不见了',
};

/** Why the disk refused something, for the user. */
export function diskReason(error: unknown): string {
  const message = errorMessage(error);
  return ownValue(REASONS, message.split(':')[0]) ?? (message || '未知错误');
}
