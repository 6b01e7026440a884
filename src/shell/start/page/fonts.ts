import { el } from '../../../base/dom/page/elements';

/** A sheet that is added by a script holds up neither the page nor its scripts. */
export function loadFonts(): void {
  document.head.append(el('link', { rel: 'stylesheet', href: 'fonts.css' }));
}
