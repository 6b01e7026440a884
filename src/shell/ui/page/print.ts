import { bytesOf } from '../../../base/dom/page/base64';
import { bridge } from '../../bridge/page/bridge';

/** A PDF of what no page shows: A4, in the colours of the plain skin, whichever the pages have. */
export async function printToPdf(sheet: HTMLElement): Promise<Uint8Array<ArrayBuffer>> {
  sheet.classList.add('print-sheet', 'skin-classic');
  document.body.append(sheet);
  try {
    // One that doesn't load shows its text.
    await Promise.allSettled(Array.from(sheet.querySelectorAll('img'), (picture) => picture.decode()));
    await document.fonts.ready;
    return bytesOf(await bridge!.ipc.invoke('print-pdf'));
  } finally {
    sheet.remove();
  }
}
