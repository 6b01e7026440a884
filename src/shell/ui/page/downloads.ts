import { downloadText } from '../../../base/dom/page/download';
import { bridge } from '../../bridge/page/bridge';

const waiting: { name: string; tell: (isSaved: boolean) => void }[] = [];

// Of two files with one name each has its own end. One that was never offered holds up nobody.
bridge?.ipc.on('download-ended', ({ name, isSaved }) => {
  const place = waiting.findLastIndex((file) => file.name === name);
  if (place >= 0) waiting.splice(place, 1)[0]!.tell(isSaved);
});

/**
 * For a file that the page is about to offer under this name. False: it isn't there, since the user didn't want it after
 * all or the disk refused it.
 */
export function whenDownloaded(name: string): Promise<boolean> {
  return new Promise((tell) => {
    if (bridge) waiting.push({ name, tell });
    else tell(true);
  });
}

/** Offers a text to the user as a file. False: it isn't there. */
export function offerFile(name: string, text: string, type = 'application/json'): Promise<boolean> {
  const saved = whenDownloaded(name);
  downloadText(name, text, type);
  return saved;
}
