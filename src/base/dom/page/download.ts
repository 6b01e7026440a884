import { el } from './elements';

/** Long enough for the browser to have read the file. */
const DOWNLOAD_MS = 60_000;

/** Offers a JSON text to the user as a file. */
export function downloadJson(name: string, text: string): void {
  const href = URL.createObjectURL(new Blob([text], { type: 'application/json' }));
  el('a', { href, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_MS);
}
