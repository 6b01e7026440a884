import { downloadText } from '../../../base/dom/page/download';
import { bridge } from '../../bridge/page/bridge';

/**
 * For a file that the page is about to offer under this name. False: it isn't there, since the user didn't want it after
 * all or the disk refused it.
 */
export function whenDownloaded(name: string): Promise<boolean> {
  return new Promise((resolve) => {
    const forget = bridge?.ipc.on('download-ended', (download) => {
      if (download.name !== name) return;
      forget?.();
      resolve(download.isSaved);
    });
    if (!bridge) resolve(true);
  });
}

/** Offers a text to the user as a file. False: it isn't there. */
export function offerFile(name: string, text: string, type = 'application/json'): Promise<boolean> {
  const saved = whenDownloaded(name);
  downloadText(name, text, type);
  return saved;
}
