import { downloadFile } from '../../../base/dom/page/download';
import { bridge } from '../../bridge/page/bridge';

const waiting: { name: string; tell: (isSaved: boolean) => void }[] = [];

// Of two files with one name each has its own end. One that was never offered holds up nobody.
bridge?.ipc.on('download-ended', ({ name, isSaved }) => {
  const place = waiting.findLastIndex((file) => file.name === name);
  if (place >= 0) waiting.splice(place, 1)[0]!.tell(isSaved);
});

/**
 * Offers a text or bytes to the user as a file. False: it isn't there, since the user didn't want it after all or the disk
 * refused it.
 */
export function offerFile(name: string, content: BlobPart, type = 'application/json'): Promise<boolean> {
  const saved = new Promise<boolean>((tell) => {
    if (bridge) waiting.push({ name, tell });
    else tell(true);
  });
  downloadFile(name, content, type);
  return saved;
}
