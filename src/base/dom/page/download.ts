import { el } from './elements';

/** Long enough for the browser to have read the file. */
const DOWNLOAD_MS = 60_000;

/** Offers a text to the user as a file. */
export function downloadText(name: string, text: string, type: string): void {
  const href = URL.createObjectURL(new Blob([text], { type }));
  el('a', { href, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_MS);
}
