import purifier from 'dompurify';
import { Marked, type MarkedExtension, Tokenizer } from 'marked';
import { withoutTextBehind } from '../../../base/data/shared/links';
import { el } from '../../../base/dom/page/elements';
import { publish } from '../../modules/page/modules';
import { escapeHtmlText } from './text';

/** Elements whose content a page doesn't show as text, and those whose content the purifier throws away. */
const HIDING_ELEMENTS = (
  'title style script xmp iframe noembed noframes plaintext textarea template noscript audio video frameset ' +
  'selectedcontent svg desc foreignobject math annotation-xml mi mn mo ms mtext'
).replaceAll(' ', '|');

/**
 * What a page would hide together with the text behind it: such elements, comments without an end, instructions. In a
 * diary or a reply they are meant to be read.
 */
const HIDING = [`/?(?:${HIDING_ELEMENTS})(?:[\\s/>]|$)`, '!--(?![^]*?-->)', '!\\[|![a-z]|\\?'].join('|');
const BEGINS_HIDING = new RegExp(`^ {0,3}<(?:${HIDING})`, 'i');
const HIDING_MARKS = new RegExp(`<(?=${HIDING})`, 'gi');

const LESS_THAN = { type: 'html', raw: '<', text: '&lt;', inLink: false, inRawBlock: false, block: false } as const;

const rules: MarkedExtension = {
  gfm: true,
  tokenizer: {
    // undefined: it is no markup. false: as usual.
    html: (source) => (BEGINS_HIDING.test(source) ? undefined : false),
    tag: (source) => (BEGINS_HIDING.test(source) ? LESS_THAN : false),
    url(source) {
      return Tokenizer.prototype.url.call(this, withoutTextBehind(source));
    },
  },
  renderer: {
    html: ({ text }) => text.replace(HIDING_MARKS, '&lt;'),
  },
};
const markdown = new Marked(rules);
const handwriting = new Marked(rules, { tokenizer: { code: () => undefined } });

const ALLOWED_TAGS = (
  'h1 h2 h3 h4 h5 h6 p br hr blockquote pre code div span ul ol li dl dt dd em strong del s sub sup a img ' +
  'table thead tbody tfoot tr th td input'
).split(' ');
/** None of them makes the browser load anything but `src`, which is left to pictures that bring themselves along. */
const ALLOWED_ATTR =
  'href src alt title class align target rel width height colspan rowspan start type checked disabled'.split(' ');
const ALLOWED = { ALLOWED_TAGS, ALLOWED_ATTR, ALLOW_DATA_ATTR: false, ALLOW_ARIA_ATTR: false };

// The application acts on class names: a text that brought its own could pose as one of its dialogs.
purifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
  if (attribute.attrName !== 'class') return;
  attribute.attrValue = attribute.attrValue
    .split(/\s+/)
    .filter((name) => name.startsWith('language-'))
    .join(' ');
  if (!attribute.attrValue) attribute.keepAttr = false;
});

interface MarkdownOptions {
  /** Single line breaks show. */
  breaks?: boolean;
  /** Written by a person: single line breaks show, and an indented line begins a paragraph instead of program code. */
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
  const markup = (byHand ? handwriting : markdown).parse(text ?? '', { async: false, breaks });
  const nodes = purifier.sanitize(markup, { ...ALLOWED, RETURN_DOM_FRAGMENT: true })!;
  for (const picture of nodes.querySelectorAll('img:not([src^="data:image/"])')) picture.replaceWith(inWords(picture));
  // The ticks of a list; any other field could ask for a password.
  for (const field of nodes.querySelectorAll('input')) {
    if (field.type === 'checkbox') field.removeAttribute('src');
    else field.remove();
  }
  return nodes;
}

/** A picture from elsewhere. Inside a link, that leads where its author wanted. */
function inWords(picture: Element): Node | string {
  const address = picture.getAttribute('src') ?? '';
  const text = picture.getAttribute('alt') || (address.startsWith('data:') ? '图片' : address);
  const leads = /^https?:/i.test(address) && !picture.closest('a');
  return leads ? el('a', { href: address }, text) : text;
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
