// What clicks need to know of the page, as text: the main process knows no documents.

import { REFERENCES } from './mark-script';
import { OWN_ADDRESS } from './page-scripts';

/** Why an element can't be pressed; "" when it can. */
export const OBSTACLE = `(element) => {
  const label = element.closest('label');
  const isDisabled = (part) => part?.closest(':disabled, [aria-disabled=true]');
  const disabled = '它现在还不能点（是灰的），可能要先勾选同意，或者把别的填完';
  if (isDisabled(element) || isDisabled(label?.control)) return disabled;
  element.scrollIntoView({ block: 'center', behavior: 'instant' });
  const { left, top, width, height } = element.getBoundingClientRect();
  const there = element.getRootNode().elementFromPoint(left + width / 2, top + height / 2);
  if (!there) return '它在看得见的范围外面，点不到';
  const isSkipped = getComputedStyle(element).pointerEvents === 'none';
  if (isSkipped && !there.closest('a, button, label, [role=button], [onclick]')) return disabled;
  const isOfOneLabel = there === label?.control || there.closest('label')?.control === element;
  if (element.contains(there) || there.contains(element) || isOfOneLabel) return '';
  // A card's own link may lie over its words.
  const link = there.closest('a');
  if (link?.offsetParent?.contains(element) && link.offsetParent !== document.body && !link.innerText.trim()) return '';
  let cover = there;
  while (cover.parentElement && !cover.parentElement.contains(element)) cover = cover.parentElement;
  // Some fields are made of layers, which bear no other link or button.
  const isLayer = [cover, cover.parentElement].every((part) => part?.getBoundingClientRect().height < 60);
  if (isLayer && !there.closest('a, button')?.innerText.trim()) return '';
  const words = cover.innerText?.trim().replace(/\\s+/g, ' ').slice(0, 40);
  return '它被' + (words ? '「' + words + '」' : '一层没有文字的东西') + '挡住了，要先把那个关掉';
}`;

/** What takes text. */
const TEXT_FIELDS =
  'textarea, [contenteditable]:not([contenteditable="false"]), input:not([type="button"], [type="submit"], ' +
  '[type="reset"], [type="image"], [type="checkbox"], [type="radio"], [type="file"], [type="hidden"])';
export const WANTED = { click: '*', type: TEXT_FIELDS, select: 'select' };
export type Use = keyof typeof WANTED;

/**
 * Which marked elements some words belong to, each with the words to press (-1: none). Where none is marked, the words
 * themselves, without a number. What is covered isn't meant while another is free, and two links to one address are one.
 */
export const MEANT = `(found, { use, within }) => {
  const { numbers } = ${REFERENCES};
  const wanted = ${JSON.stringify(WANTED)}[use];
  const ownerOf = (element) => {
    const control = element.closest('label')?.control;
    if (control && numbers.has(control)) return control;
    for (let part = element; part; part = part.parentElement ?? part.getRootNode().host) if (numbers.has(part)) return part;
  };
  const addressOf = ({ href }) => (/^http[^#]*(#.+)?$/.test(href) ? href : undefined);
  const meant = [];
  for (const [at, element] of found.entries()) {
    const owner = ownerOf(element);
    if (within && !element.closest(within)) continue;
    if (use !== 'click' && !owner?.matches(wanted)) continue;
    const isKnown = meant.some((one) => owner && (one.owner === owner || (addressOf(owner) && addressOf(owner) === addressOf(one.owner))));
    if (!isKnown) meant.push({ at, element, owner });
  }
  const better = (some, isBetter) => (some.some(isBetter) ? some.filter(isBetter) : some);
  const marked = better(meant, ({ owner }) => owner);
  const free = marked.length > 1 ? better(marked, ({ element }) => !(${OBSTACLE})(element)) : marked;
  return free.map(({ at, element, owner }) => ({
    number: numbers.get(owner),
    isButton: owner?.matches('button, [role=button], [type=submit], [type=button], [type=image]') === true,
    at: use === 'click' && getComputedStyle(element).pointerEvents !== 'none' ? at : -1,
  }));
}`;

/** The first of some elements, or while a dialog covers it, the first that is free. */
export const FIRST_FREE = `([first, ...others]) =>
  first.matches(':disabled, [aria-disabled=true]')
    ? 0
    : Math.max([first, ...others].findIndex((element) => !(${OBSTACLE})(element)), 0)`;

/** What a click on a link can't do. */
export const OUTCOME = `(element) => {
  const address = element.isConnected && element.closest('a')?.href;
  return address && !${OWN_ADDRESS}.test(address) ? '这个链接要用别的程序打开（' + address + '），这里打不开' : '';
}`;

/** Hears which fields the browser finds wrong, for which it doesn't send a form. */
export const WATCH_CHECKS = `() => {
  const wrong = [];
  const hear = ({ target }) => wrong.push(target);
  addEventListener('invalid', hear, true);
  const tell = () => {
    removeEventListener('invalid', hear, true);
    const [field] = wrong;
    return field ? '有一栏没有通过检查：' + '[e' + ${REFERENCES}.numbers.get(field) + ']：' + field.validationMessage : '';
  };
  return { tell };
}`;
