import { bridge } from '../../bridge/page/bridge';
import { notOk } from '../../bridge/shared/failures';
import { showToast } from './toast';

async function ask(channel: 'open-file' | 'show-item-in-folder', path: string): Promise<void> {
  const answer = await bridge!.ipc.invoke(channel, path).catch(notOk);
  if (!answer.ok) showToast(`打开失败：${answer.error}`, 'error');
}

/** A file or folder in the system's own program for it. */
export const openPath = (path: string): Promise<void> => ask('open-file', path);

/** The place of a file in the system's file manager; of a missing file, its folder. */
export const revealPath = (path: string): Promise<void> => ask('show-item-in-folder', path);
