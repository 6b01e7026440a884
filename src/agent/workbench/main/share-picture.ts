/*
 * Checks a picture that arrives as a PNG data URL, asks the user for a place and writes the
 * decoded bytes there. The outcome is a path, a cancellation or an error text.
 */
import { basename } from 'node:path';
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { replaceFile } from '../../../base/files/main/atomic';
import type { Success } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';

/**
 * Stands in for a missing name, and for one with nothing left after its folders are cut off, such
 * as "/".
 */
const DEFAULT_NAME = 'Lorwen分享卡片.png';
const PREFIX = 'data:image/png;base64,';

/** A name that every system takes, without the folders before it. */
const safeName = (name: unknown): string =>
  basename(String(name || DEFAULT_NAME)).replace(/[\\/:*?"<>|\r\n]/g, '_') || DEFAULT_NAME;

/** Lets the user choose where the picture goes. */
export async function saveSharePicture(
  { host, log }: Pick<MainContext, 'host' | 'log'>,
  picture: unknown,
): Promise<Success<{ path: string }> | { success: false; cancelled: true }> {
  const { dataUrl, filename } = recordOf(picture);
  // A missing value becomes the text "undefined", which fails the prefix test below like any other
  // wrong input.
  const address = String(dataUrl);
  const data = address.slice(PREFIX.length);
  // Buffer.from skips characters that aren't base64 instead of failing, so they have to be refused
  // before decoding.
  if (!address.startsWith(PREFIX) || !data || /[^A-Za-z0-9+/=]/.test(data))
    return { success: false, error: '数据格式不合法（仅接受 PNG base64）' };
  try {
    const path = await host.dialog.save({
      title: '保存分享卡片',
      defaultPath: safeName(filename),
      filters: [{ name: 'PNG 图片', extensions: ['png'] }],
    });
    // Closing the dialog is no failure: the answer carries `cancelled` and no error text.
    if (!path) return { success: false, cancelled: true };
    await replaceFile(path, Buffer.from(data, 'base64'));
    return { success: true, path };
  } catch (error) {
    log.warn('[share] 保存分享卡片失败:', errorMessage(error));
    return { success: false, error: errorMessage(error) || '保存失败' };
  }
}
