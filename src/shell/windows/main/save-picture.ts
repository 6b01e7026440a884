import { posix } from 'node:path';
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { resolveRealPath } from '../../../base/files/main/real-path';
import { writeUserFile } from '../../../base/files/main/user-file';
import type { Success } from '../../bridge/shared/types';
import type { MainContext } from '../../start/main/context';

const PREFIX = 'data:image/png;base64,';

/** A name that every system takes, without the folders before it. To Windows itself "a:" would be a drive. */
const safeName = (name: unknown, otherwise: string): string =>
  posix.basename(String(name || otherwise)).replace(/[\\/:*?"<>|\r\n]/g, '_') || otherwise;

/** Lets the user choose where a picture that a page has drawn goes. `name` is for one that comes without. */
export async function savePicture(
  { host, log }: Pick<MainContext, 'host' | 'log'>,
  picture: unknown,
  { title, name }: { title: string; name: string },
): Promise<Success<{ path: string }> | { success: false; cancelled: true }> {
  const { dataUrl, filename } = recordOf(picture);
  const address = String(dataUrl);
  const data = address.slice(PREFIX.length);
  if (!address.startsWith(PREFIX) || !data || /[^A-Za-z0-9+/=]/.test(data))
    return { success: false, error: '数据格式不合法（仅接受 PNG base64）' };
  try {
    const path = await host.dialog.save({
      title,
      defaultPath: safeName(filename, name),
      filters: [{ name: 'PNG 图片', extensions: ['png'] }],
    });
    if (!path) return { success: false, cancelled: true };
    await writeUserFile(resolveRealPath(path) ?? path, Buffer.from(data, 'base64'));
    return { success: true, path };
  } catch (error) {
    log.warn(`${title}失败:`, errorMessage(error));
    return { success: false, error: errorMessage(error) || '保存失败' };
  }
}
