import html2pdf from 'html2pdf.js';
import { firstPlace } from '../../../base/data/shared/first-place';

const MARGIN_MM = 10;
const SCALE = 2;
/** Above the first line of a page: letters are drawn a little higher than they are measured. */
const HEADROOM_PX = 6;
/** Height of a page's content by its width: A4 without its margins. */
const PAGE_RATIO = (297 - 2 * MARGIN_MM) / (210 - 2 * MARGIN_MM);

/** A picture of more than 65,535 pixels stays blank: long texts take several. */
const PAGES_A_PICTURE = 25;

export async function elementToPdf(element: HTMLElement, filename: string): Promise<void> {
  const html2canvas = { scale: SCALE, useCORS: true, ignoreElements };
  const writer = html2pdf()
    .set({
      filename,
      margin: [MARGIN_MM, MARGIN_MM, MARGIN_MM, MARGIN_MM],
      image: { type: 'jpeg', quality: 0.98 },
      html2canvas,
      jsPDF: { unit: 'mm', format: 'a4', orientation: 'portrait' },
    })
    .from(element)
    .toContainer();
  const container: HTMLElement = await writer.get('container');
  const overlay = container.parentElement!;
  const pageHeight = await keepWhole(container);
  const end = container.offsetHeight;
  const step = PAGES_A_PICTURE * pageHeight;
  for (let y = 0; y < end; y += step) {
    if (y > 0) {
      // Each picture takes the paper off the page, and begins on the PDF's last one.
      document.body.append(overlay);
      await writer.get('pdf', (pdf) => pdf.addPage());
    }
    await writer
      .set({ html2canvas: { ...html2canvas, y, height: Math.min(step, end - y) } })
      .toCanvas()
      .toPdf();
  }
  await writer.save();
}

/** The whole page is copied before the picture is taken: everything but the paper itself is left out. */
function ignoreElements(element: Element): boolean {
  return element.parentElement === document.body && !element.classList.contains('html2pdf__overlay');
}

/**
 * The picture of the text is cut into pages: a line or a picture that a cut would halve moves to the next page. Gives the
 * height of a page.
 */
async function keepWhole(container: HTMLElement): Promise<number> {
  const pictures = [...container.querySelectorAll('img')];
  // They have no size before. One that doesn't load shows its text.
  await Promise.allSettled(pictures.map((picture) => picture.decode()));
  const { top, width } = container.getBoundingClientRect();
  const pageHeight = Math.floor(Math.ceil(width) * SCALE * PAGE_RATIO) / SCALE;
  for (const picture of pictures) picture.style.maxHeight = `${pageHeight - HEADROOM_PX}px`;

  const parts = document.createTreeWalker(container, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  let pageEnd = top + pageHeight;
  let part: Node | null = container;
  while (part) {
    const moved = beyond(part, pageEnd);
    if (!moved) {
      part = parts.nextNode();
      continue;
    }
    const space = document.createElement('span');
    space.style.cssText = `display:block;height:${Math.max(0, pageEnd - placeOf(moved).top + HEADROOM_PX)}px`;
    moved.before(space);
    parts.currentNode = moved;
    part = moved;
    pageEnd += pageHeight;
  }
  return pageHeight;
}

/** What of a text or a picture reaches beyond `end`, as a node of its own. */
function beyond(part: Node, end: number): Text | HTMLImageElement | null {
  if (part instanceof HTMLImageElement) return placeOf(part).bottom > end ? part : null;
  if (!(part instanceof Text)) return null;
  const start = firstBeyond(part, end);
  return start === part.length ? null : part.splitText(start);
}

/** Of a text, the place of one character. */
function placeOf(part: Text | HTMLImageElement, index = 0): DOMRect {
  if (part instanceof HTMLImageElement) return part.getBoundingClientRect();
  const range = document.createRange();
  range.setStart(part, index);
  range.setEnd(part, index + 1);
  return range.getBoundingClientRect();
}

/** The first character whose line reaches beyond `end`; the text's length when none does. */
function firstBeyond(text: Text, end: number): number {
  if (!text.data.trim()) return text.length;
  return firstPlace(text.length, (index) => placeOf(text, index).bottom > end);
}
