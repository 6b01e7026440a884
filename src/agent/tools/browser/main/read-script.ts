// What reads a page in the page itself, as text: the main process knows no documents.

import { FORMULA, SIGN } from '../../web/main/signs';
import { MARKS } from './mark-script';

/** Stands around a frame's number where its text belongs. */
export const FRAME = '\uFFFC';

/**
 * The text that is seen, as `innerText` gives it, but with components, and with a mark where something can be used:
 * "姓名 [e5 输入框＝小满] [e6 按钮]提交". `inView`: only what stands in the window. New marks are numbered from `next`.
 * Frames leave their place to what is in them.
 */
export const READ_PAGE = String.raw`({ next, inView }) => {
  ${MARKS}
  const FRAMES = 'iframe, frame';
  const NOT_READ = 'object, audio, video, canvas, svg title, svg desc';
  const MAX_LINE = 60; // px

  // The text in pieces, with what has to stand before the next words.
  const pieces = [];
  let [end, breaks, isApart, isJoined] = ['\n', 0, false, false];
  const push = (piece) => {
    pieces.push(piece);
    end = piece.at(-1);
  };
  const addSign = (sign) => {
    push(sign);
    [breaks, isApart, isJoined] = [0, false, false];
  };
  const add = (words) => {
    if (!words) return;
    const isBegun = end !== '\n' && end !== '\t';
    if (isBegun && breaks && !isJoined) push('\n'.repeat(breaks));
    else if (isBegun && isApart && end !== ' ') push(' ');
    addSign(words);
  };

  const placeOf = (node, start, end) => {
    const range = document.createRange();
    range.setStart(node, start);
    range.setEnd(node, end);
    return range.getBoundingClientRect();
  };
  const isInWindow = ({ top, bottom, left, right }) => bottom > 0 && top < innerHeight && right > 0 && left < innerWidth;
  /** The first letter that is beyond a height. */
  const firstBelow = (node, height) => {
    let [from, to] = [0, node.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if (placeOf(node, middle, middle + 1).bottom > height) to = middle;
      else from = middle + 1;
    }
    return from;
  };
  const partInView = (node) => {
    const place = placeOf(node, 0, node.length);
    if (!isInWindow(place)) return '';
    const isWhole = place.top >= 0 && place.bottom <= innerHeight;
    return isWhole ? node.data : node.data.slice(firstBelow(node, 0), firstBelow(node, innerHeight));
  };
  const addText = (node, { visibility, whiteSpace }) => {
    if (visibility !== 'visible') return;
    // Signs of an icon's font say nothing.
    const data = (inView ? node.data.trim() && partInView(node) : node.data).replace(/[\uE000-\uF8FF]/g, '');
    if (/^(pre|break)/.test(whiteSpace)) return add(data);
    const words = data.replace(/[ \t\n\r\f]+/g, ' ');
    isApart ||= words.startsWith(' ');
    add(words.replace(/^ | $/g, ''));
    isApart ||= words.endsWith(' ');
  };

  // What says something besides its letters.
  const saysAlt = (node) =>
    node.matches('img[alt]') && (${FORMULA}.test(node.className + ' ' + node.src) || ${SIGN}.test(node.alt));
  const isStruck = (node) => node !== null && getComputedStyle(node).textDecorationLine.includes('line-through');
  /** Often style alone keeps them apart: 16 and 5 are no 165. Single digits are those of one number. */
  const isBesideNumber = (node, before) =>
    before?.nodeType === Node.ELEMENT_NODE && !before.childElementCount && !node.childElementCount &&
    /\d$/.test(before.textContent) && /^\d/.test(node.textContent) && before.textContent.length + node.textContent.length > 2;
  /** A field stands beside its name, whatever boxes they are in. */
  const isBeside = (element) => {
    const isEmpty = (part) =>
      !part.getBoundingClientRect().height || !(part.textContent.trim() || part.matches(FIELDS) || part.querySelector(FIELDS));
    const other = element.getBoundingClientRect();
    if (other.height > MAX_LINE) return false;
    let before = element.previousElementSibling;
    while (before && isEmpty(before)) before = before.previousElementSibling;
    const one = before?.getBoundingClientRect();
    if (!one || one.height > MAX_LINE) return false;
    return Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top) > Math.min(one.height, other.height) / 2;
  };

  /** The last mark: its piece, and where the words that belong to it end. */
  let last = { kind: '', at: -1, end: -1 };
  let fields = 0;
  const isBlank = (from, to) => pieces.slice(from, to).every((piece) => !piece.trim());
  const readMarked = (element, kind) => {
    const isField = element.matches(FIELDS);
    const isButton = isField && kind === '按钮';
    isApart ||= kind !== '';
    add(markOf(element, kind, isField && !(isButton && element.value) ? nameOf(element) : ''));
    isJoined = true;
    const [at, begun, before] = [pieces.length - 1, pieces.length, fields];
    if (isButton) add(element.value.trim());
    else if (!isField) readInside(element);
    isApart ||= isField;
    isJoined = false;
    const isSame = last.at >= begun && isBlank(begun, last.at) && isBlank(last.end);
    const isFrame = !isField && fields > before;
    if (isSame && kind && !last.kind) pieces[last.at] = '';
    else if (isSame || isFrame) {
      // What only surrounds something that can be used needs no mark.
      pieces[at] = '';
      if (pieces[at - 1] === ' ' && pieces[begun] === ' ') pieces[begun] = '';
      if (isSame) return;
    } else if (!isField && isBlank(begun)) pieces[at] = markOf(element, kind, nameOf(element));
    if (kind === '输入框' || (isField && !isButton)) fields++;
    last = { kind, at, end: pieces.length };
  };
  const readInside = (element) => {
    const slotted = element.assignedNodes?.() ?? [];
    for (const child of slotted.length > 0 ? slotted : (element.shadowRoot ?? element).childNodes) read(child);
  };
  const read = (node) => {
    if (node.nodeType === Node.TEXT_NODE) {
      const parent = node.parentElement ?? node.getRootNode().host;
      return addText(node, getComputedStyle(parent));
    }
    if (node.nodeType !== Node.ELEMENT_NODE || node.matches(NOT_READ)) return;
    if (node.localName === 'br') return addSign('\n');
    const style = getComputedStyle(node);
    const { display } = style;
    if (display !== 'contents' && !node.checkVisibility()) return;
    const { width, height } = node.getBoundingClientRect();
    if (style.overflow !== 'visible' && !(width && height)) return;
    if (saysAlt(node)) return !inView || isInWindow(node.getBoundingClientRect()) ? add(node.alt) : undefined;

    const isBlock = !/^(inline|contents|ruby|table-cell)/.test(display);
    const isInLine = /^inline-/.test(display) && height < MAX_LINE;
    const joins = isBlock && isBeside(node);
    const [begun, outerBreaks] = [pieces.length, breaks];
    const gap = isBlock ? (node.localName === 'p' ? 2 : 1) : 0;
    if (display === 'table-cell' && node.previousElementSibling) addSign('\t');
    else if (joins) isApart = isJoined = true;
    else if (display === 'table-row' && end !== '\n') addSign('\n');
    else breaks = Math.max(breaks, gap);
    isApart ||= isBesideNumber(node, node.previousSibling);
    const isFirstStruck = isStruck(node) && !isStruck(node.parentElement);
    if (isFirstStruck) add('~~');
    const struck = pieces.length;

    const kind = kindOf(node, style);
    if (node.matches(FRAMES) && isShown(node)) {
      isApart = true;
      add('${FRAME}' + numberOf(node) + '${FRAME}');
      isApart = true;
    }
    const isUsable = kind !== undefined && isShown(node) && (!inView || isInWindow(node.getBoundingClientRect()));
    if (isUsable) readMarked(node, kind);
    else if (!node.matches(FIELDS + ', ' + FRAMES)) readInside(node);

    if (isFirstStruck && isBlank(struck)) pieces[struck - 1] = '';
    else if (isFirstStruck) push('~~');
    if (joins) isJoined = false;
    if (isInLine) breaks = pieces.length > begun ? 0 : outerBreaks;
    else breaks = Math.max(breaks, gap);
  };
  if (document.body) read(document.body);
  const text = pieces.join('').replace(/[^\S\n]+\n/g, '\n').replace(/\n{3,}/g, '\n\n').trim();
  return { text, next, title: document.title, began: performance.timeOrigin };
}`;
