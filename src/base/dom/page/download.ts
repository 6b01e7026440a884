import { el } from './elements';

/** Long enough for the browser to have read the file. */
const DOWNLOAD_MS = 60_000;

/** Offers a text or bytes to the user as a file. */
export function downloadFile(name: string, content: BlobPart, type: string): void {
  const href = URL.createObjectURL(new Blob([content], { type }));
  el('a', { href, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_MS);
}
