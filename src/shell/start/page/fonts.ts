import { el } from '../../../base/dom/page/elements';

/** A sheet that is added by a script holds up neither the page nor its scripts. Settles once the typefaces are known. */
export function loadFonts(): Promise<unknown> {
  const sheet = el('link', { rel: 'stylesheet', href: 'fonts.css' });
  document.head.append(sheet);
  return new Promise((done) => {
    sheet.onload = sheet.onerror = done;
  });
}
