// A script of its own: the library is several times the size of the main window's script.
import html2pdf from 'html2pdf.js';

export type ElementToPdf = (element: HTMLElement, filename: string) => Promise<void>;

declare global {
  interface Window {
    elementToPdf?: ElementToPdf;
  }
}

const MARGIN_MM = 10;
const SCALE = 2;
/** Above the first line of a page: letters are drawn a little higher than they are measured. */
const HEADROOM_PX = 6;
/** Height of a page's content by its width: A4 without its margins. */
const PAGE_RATIO = (297 - 2 * MARGIN_MM) / (210 - 2 * MARGIN_MM);

window.elementToPdf = async (element, filename) => {
  const writer = html2pdf()
    .set({
      filename,
      margin: [MARGIN_MM, MARGIN_MM, MARGIN_MM, MARGIN_MM],
      image: { type: 'jpeg', quality: 0.98 },
      html2canvas: { scale: SCALE, useCORS: true, ignoreElements },
      jsPDF: { unit: 'mm', format: 'a4', orientation: 'portrait' },
    })
    .from(element)
    .toContainer();
  await writer.get('container', keepLinesWhole);
  await writer.save();
};

/** The whole page is copied before the picture is taken: everything but the paper itself is left out. */
function ignoreElements(element: Element): boolean {
  return element.parentElement === document.body && !element.classList.contains('html2pdf__overlay');
}

/** The picture of the text is cut into pages: a line that a cut would halve moves to the next page. */
function keepLinesWhole(container: HTMLElement): void {
  const { top, width } = container.getBoundingClientRect();
  const pageHeight = Math.floor(Math.ceil(width) * SCALE * PAGE_RATIO) / SCALE;
  const texts = document.createTreeWalker(container, NodeFilter.SHOW_TEXT);
  let pageEnd = top + pageHeight;
  let text = texts.nextNode() as Text | null;
  while (text) {
    const start = firstBeyond(text, pageEnd);
    if (start === text.length) {
      text = texts.nextNode() as Text | null;
      continue;
    }
    const rest = text.splitText(start);
    const space = document.createElement('span');
    space.style.cssText = `display:block;height:${Math.max(0, pageEnd - placeOf(rest, 0).top + HEADROOM_PX)}px`;
    rest.before(space);
    texts.currentNode = rest;
    text = rest;
    pageEnd += pageHeight;
  }
}

function placeOf(text: Text, index: number): DOMRect {
  const range = document.createRange();
  range.setStart(text, index);
  range.setEnd(text, index + 1);
  return range.getBoundingClientRect();
}

/** The first character whose line reaches beyond `end`; the text's length when none does. */
function firstBeyond(text: Text, end: number): number {
  let low = 0;
  let high = text.data.trim() ? text.length : 0;
  if (high === 0) return text.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (placeOf(text, middle).bottom > end) high = middle;
    else low = middle + 1;
  }
  return low;
}
