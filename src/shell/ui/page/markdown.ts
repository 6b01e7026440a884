import purifier from 'dompurify';
import { el } from '../../../base/dom/page/elements';
import { publish } from '../../modules/page/modules';
import { ALLOWED_TAGS, handwriting, replies } from './markdown-rules';
import { escapeHtmlText } from './text';

/** None of them makes the browser load anything but `src`, which is left to pictures that bring themselves along. */
const ALLOWED_ATTR =
  'href src alt title class align target rel width height colspan rowspan start type checked disabled'.split(' ');
/** "C:\\a.md" and "file:///a.md" are told, though nothing leads there. */
const ALLOWED_URI_REGEXP = /^(?:(?:https?|mailto|file|[a-z]):|[^a-z]|[a-z+.-]+(?:[^a-z+.:-]|$))/i;
const ALLOWED = { ALLOWED_TAGS, ALLOWED_ATTR, ALLOWED_URI_REGEXP, ALLOW_DATA_ATTR: false, ALLOW_ARIA_ATTR: false };

// The application acts on class names: a text that brought its own could pose as one of its dialogs.
purifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
  if (attribute.attrName !== 'class') return;
  attribute.attrValue = attribute.attrValue
    .split(/\s+/)
    .filter((name) => name.startsWith('language-'))
    .join(' ');
  if (!attribute.attrValue) attribute.keepAttr = false;
});

const OUTSIDE = '[href^="http:" i], [href^="https:" i], [href^="mailto:" i]';

interface MarkdownOptions {
  /** Single line breaks show. */
  breaks?: boolean;
  /** Written by a person, not by a model: single line breaks show, and nothing vanishes that may not be markup. */
  byHand?: boolean;
}

/**
 * The only way from text that we did not write to markup. Nothing in it loads: a text that a model has read could make it
 * put the user's own words into a picture's address, and showing the picture would send them there. Such pictures are links.
 */
export function safeMarkdownNodes(
  text: string,
  { byHand = false, breaks = byHand }: MarkdownOptions = {},
): DocumentFragment {
  const markup = (byHand ? handwriting : replies).parse(text ?? '', { async: false, breaks });
  const nodes = purifier.sanitize(markup, { ...ALLOWED, RETURN_DOM_FRAGMENT: true })!;
  for (const picture of nodes.querySelectorAll('img:not([src^="data:image/"])')) picture.replaceWith(inWords(picture));
  // No text leads through the application.
  for (const link of nodes.querySelectorAll(`a[href]:not(${OUTSIDE})`)) {
    const address = link.getAttribute('href')!;
    if (!address.startsWith('#')) link.setAttribute('title', asWritten(address));
    link.removeAttribute('href');
  }
  // The ticks of a list; any other field could ask for a password.
  for (const field of nodes.querySelectorAll('input')) {
    if (field.type === 'checkbox') field.removeAttribute('src');
    else field.remove();
  }
  return nodes;
}

/** Markdown makes "%E5%9B%BE.png" of "图.png". */
function asWritten(address: string): string {
  try {
    return decodeURI(address);
  } catch {
    return address;
  }
}

/** A picture from elsewhere. Inside a link, that leads where its author wanted. One in a file says in which. */
function inWords(picture: Element): Node | string {
  const address = picture.getAttribute('src') ?? '';
  const isData = address.startsWith('data:');
  const text = picture.getAttribute('alt') || (isData ? '图片' : asWritten(address));
  if (!address || isData || picture.closest('a')) return text;
  return el(
    'a',
    /^https?:/i.test(address) ? { href: address } : { title: asWritten(address), 'data-picture': '' },
    text,
  );
}

/** The same as markup. */
export function safeMarkdownRender(text: string, options: MarkdownOptions = {}): string {
  // Where it can't work, the purifier would hand the markup back as it is.
  if (!purifier.isSupported) return escapeHtmlText(text);
  return el('div', {}, safeMarkdownNodes(text, options)).innerHTML;
}

/** Shows a text as Markdown, or as it stands when it cannot be rendered. */
export function showMarkdown(element: HTMLElement, text: string, options: MarkdownOptions = {}): void {
  try {
    element.replaceChildren(safeMarkdownNodes(text, options));
  } catch (error) {
    console.warn('[markdown] 渲染失败，按纯文本显示:', error);
    element.textContent = text;
  }
}

publish('safeMarkdownRender', safeMarkdownRender);
