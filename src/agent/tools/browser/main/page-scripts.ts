// What runs in the page itself, as text: the main process knows no documents.

import { FORMULA, SIGN } from '../../web/main/signs';

/** The driver sends a function to the page as its text. */
export const pageFunction = <Given extends unknown[], Result>(text: string): ((...given: Given) => Result) =>
  Object.assign(() => undefined as Result, { toString: () => text });

/** What begins so opens in the browser itself. */
export const OWN_ADDRESS = /^(https?|about|blob|data|javascript|chrome-error):/;

/**
 * Keeps a page from opening other programs. The browser would ask the user, whom nobody sees, and take no more clicks.
 * Frames are held by a policy, which stays when the element that brought it goes.
 */
export const STAY_INSIDE = `(() => {
  window.navigation?.addEventListener('navigate', (event) => {
    if (!${OWN_ADDRESS}.test(event.destination.url)) event.preventDefault();
  });
  if (document.documentElement) return;
  const [html, head, meta] = ['html', 'head', 'meta'].map((name) => document.createElement(name));
  meta.httpEquiv = 'Content-Security-Policy';
  meta.content = 'frame-src http: https: data: blob:';
  head.append(meta);
  html.append(head);
  document.append(html);
  html.remove();
})()`;

/** Formulas and emotions that are pictures, and what no longer holds. */
const SIGNS = `
  const saysAlt = (node) => node.matches('img[alt]') && (${FORMULA}.test(node.className + ' ' + node.src) || ${SIGN}.test(node.alt));
  /** Often style alone keeps them apart: 16 and 5 are no 165. Single digits are those of one number. */
  const isBesideNumber = (node, before) =>
    before?.nodeType === Node.ELEMENT_NODE && !before.childElementCount && !node.childElementCount &&
    /\\d$/.test(before.textContent) && /^\\d/.test(node.textContent) && before.textContent.length + node.textContent.length > 2;
  const isStruck = (node) => getComputedStyle(node).textDecorationLine.includes('line-through');`;

/** The text that is seen, also in fields and inside components, which a page's text leaves out. */
export const VISIBLE_TEXT = `(() => {
  ${SIGNS}
  /** With signs that stand in the page only while it is read. */
  const textOf = (part) => {
    const nodes = [...part.querySelectorAll('*')].filter((node) => !node.isContentEditable);
    const pictures = nodes.filter((node) => saysAlt(node) && node.checkVisibility());
    const struck = nodes.filter((node) => isStruck(node) && node.innerText?.trim() && !isStruck(node.parentElement ?? part));
    const numbers = nodes.filter((node) => isBesideNumber(node, node.previousSibling));
    const signs = [];
    const sign = (text) => signs[signs.push(new Text(text)) - 1];
    try {
      for (const number of numbers) number.before(sign(' '));
      for (const picture of pictures) picture.after(sign(picture.alt));
      for (const node of struck) {
        node.prepend(sign('~~'));
        node.append(sign('~~'));
      }
      return part.innerText;
    } finally {
      for (const node of signs) node.remove();
    }
  };
  const texts = [document.body && textOf(document.body)];
  const inFields = [];
  const NO_TEXT = '[type=hidden], [type=password], [type=submit], [type=button], [type=reset], [type=image], [type=file], ' +
    '[type=range], [type=color]';
  const addField = (field) => {
    if (field.matches(NO_TEXT) || !field.checkVisibility({ visibilityProperty: true })) return;
    const isTick = field.matches('[type=checkbox], [type=radio]');
    const beside = isTick ? field.nextSibling : field.previousSibling;
    const names = [field.labels?.[0]?.innerText, field.ariaLabel, field.placeholder, beside?.textContent];
    const name = names.map((text) => (text ?? '').trim().split('\\n')[0]).find(Boolean) ?? '';
    const chosen = [...(field.selectedOptions ?? [])].map(({ text }) => text.trim()).join('、');
    const value = isTick ? (field.checked ? '✓' : '') : chosen || field.value.trim() || (field.placeholder && '（空）');
    if (value) inFields.push((name && name.slice(0, 40).replace(/[:：]$/, '') + '：') + value);
  };
  const addComponents = (root) => {
    for (const field of root.querySelectorAll('input, textarea, select')) addField(field);
    for (const { shadowRoot } of root.querySelectorAll('*')) {
      if (!shadowRoot) continue;
      for (const part of shadowRoot.children) if (part.checkVisibility()) texts.push(textOf(part));
      addComponents(shadowRoot);
    }
  };
  addComponents(document);
  if (inFields.length > 0) texts.push('【表单里】', ...inFields);
  return texts.filter((text) => text?.trim()).join('\\n');
})()`;

/** The part of the text that stands in the window, also of a single long one. */
export const TEXT_IN_VIEW = `(() => {
  ${SIGNS}
  const range = document.createRange();
  const placeOf = (node, start, end) => {
    range.setStart(node, start);
    range.setEnd(node, end);
    return range.getBoundingClientRect();
  };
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
  let [seen, line] = ['', 0];
  const look = (root) => {
    const nodes = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    while (nodes.nextNode()) {
      const node = nodes.currentNode;
      if (node.shadowRoot) look(node.shadowRoot);
      if (node.nodeType !== Node.TEXT_NODE) {
        const place = saysAlt(node) && node.checkVisibility() && node.getBoundingClientRect();
        if (place && place.bottom > 0 && place.top < innerHeight) seen += ' ' + node.alt;
        continue;
      }
      if (!node.data.trim() || !node.parentElement?.checkVisibility()) continue;
      const { top, bottom, left, right } = placeOf(node, 0, node.length);
      if (bottom <= 0 || top >= innerHeight || right <= 0 || left >= innerWidth) continue;
      const isWhole = top >= 0 && bottom <= innerHeight;
      const text = isWhole ? node.data : node.data.slice(firstBelow(node, 0), firstBelow(node, innerHeight));
      const mark = isStruck(node.parentElement) ? '~~' : '';
      seen += (Math.abs(bottom - line) < 3 ? ' ' : '\\n') + mark + text.trim() + mark;
      line = bottom;
    }
  };
  look(document);
  return seen.trim();
})()`;

/**
 * Where to turn the wheel by [right, down]: in the middle, unless nothing there can move and neither can the page; then
 * over the largest box that can.
 */
export const wheelPlace = (right: number, down: number): string => `(() => {
  const canMove = (way, at, room) => (way > 0 ? at < room - 1 : way < 0 && at > 0);
  const isBox = (element) => {
    const { overflowX, overflowY } = getComputedStyle(element);
    const moves = (overflow) => element === document.scrollingElement || /auto|scroll/.test(overflow);
    return (
      (moves(overflowY) && canMove(${down}, element.scrollTop, element.scrollHeight - element.clientHeight)) ||
      (moves(overflowX) && canMove(${right}, element.scrollLeft, element.scrollWidth - element.clientWidth))
    );
  };
  const middle = { x: innerWidth / 2, y: innerHeight / 2 };
  const there = document.elementFromPoint(middle.x, middle.y);
  for (let element = there; element; element = element.parentElement)
    if (isBox(element) || element.shadowRoot || element.tagName === 'IFRAME') return middle;
  const { scrollHeight, clientHeight, scrollWidth, clientWidth } = document.scrollingElement ?? {};
  if (${down} ? scrollHeight > clientHeight : scrollWidth > clientWidth) return middle;
  let [best, most] = [middle, 0];
  for (const element of document.querySelectorAll('*')) {
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const [x, y] = [Math.max(left, 0), Math.max(top, 0)];
    const [width, height] = [Math.min(right, innerWidth) - x, Math.min(bottom, innerHeight) - y];
    if (width <= 0 || height <= 0 || width * height <= most || !isBox(element)) continue;
    [best, most] = [{ x: x + width / 2, y: y + height / 2 }, width * height];
  }
  return best;
})()`;
