import purifier from 'dompurify';
import { Marked } from 'marked';
import { publish } from '../../modules/page/modules';
import { escapeHtmlText } from './text';

const markdown = new Marked({ gfm: true });

const ALLOWED_TAGS = [
  ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'p', 'br', 'hr', 'blockquote', 'pre', 'code', 'div', 'span'],
  ...['ul', 'ol', 'li', 'dl', 'dt', 'dd', 'em', 'strong', 'del', 's', 'sub', 'sup', 'a', 'img'],
  ...['table', 'thead', 'tbody', 'tfoot', 'tr', 'th', 'td', 'input'],
];
const ALLOWED_ATTR = [
  ...['href', 'src', 'alt', 'title', 'class', 'align', 'target', 'rel', 'width', 'height', 'colspan', 'rowspan'],
  ...['start', 'type', 'checked', 'disabled'],
];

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
}

const ALLOWED = { ALLOWED_TAGS, ALLOWED_ATTR, ALLOW_DATA_ATTR: false, ALLOW_ARIA_ATTR: false };

const toMarkup = (text: string, { breaks = false }: MarkdownOptions): string =>
  markdown.parse(text ?? '', { async: false, breaks });

/** The only way from text that we did not write to markup. */
export function safeMarkdownRender(text: string, options: MarkdownOptions = {}): string {
  // Where it can't work, the purifier would hand the markup back as it is.
  if (!purifier.isSupported) return escapeHtmlText(text);
  return purifier.sanitize(toMarkup(text, options), ALLOWED);
}

/** The same as nodes, for whoever changes them first: their pictures load only once they stand in the page. */
export function safeMarkdownNodes(text: string, options: MarkdownOptions = {}): DocumentFragment {
  return purifier.sanitize(toMarkup(text, options), { ...ALLOWED, RETURN_DOM_FRAGMENT: true })!;
}

/** Shows a text as Markdown, or as it stands when it cannot be rendered. */
export function showMarkdown(element: HTMLElement, text: string, options: MarkdownOptions = {}): void {
  try {
    // biome-ignore lint/plugin: the sanitiser's own output
    element.innerHTML = safeMarkdownRender(text, options);
  } catch (error) {
    console.warn('[markdown] 渲染失败，按纯文本显示:', error);
    element.textContent = text;
  }
}

publish('safeMarkdownRender', safeMarkdownRender);
