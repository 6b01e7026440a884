import { DISK_WORDS } from '../../../base/data/shared/in-words';
import { errorMessage, ownValue } from '../../../base/data/shared/objects';

/** Why the disk refused something of the data folder, for the user. In every process the text begins with the system's name for it. */
export function diskReason(error: unknown): string {
  const message = errorMessage(error);
  const name = message.split(':')[0]!;
  if (name === 'ENOENT') return '数据文件夹不见了';
  return ownValue(DISK_WORDS, name) ?? (message || '未知错误');
}
