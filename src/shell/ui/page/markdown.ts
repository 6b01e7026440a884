import createPurifier from 'dompurify';
import { Marked } from 'marked';
import { publish } from '../../start/page/modules';
import { escapeHtmlText } from './text';

const markdown = new Marked({ gfm: true });
const purifier = createPurifier(window);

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

/** The only way from text that we did not write to markup. With `breaks`, single line breaks show. */
export function safeMarkdownRender(text: string, options: { breaks?: boolean } = {}): string {
  // Where it can't work, the purifier would hand the markup back as it is.
  if (!purifier.isSupported) return escapeHtmlText(text);
  const markup = markdown.parse(text ?? '', { async: false, breaks: options.breaks ?? false });
  return purifier.sanitize(markup, { ALLOWED_TAGS, ALLOWED_ATTR, ALLOW_DATA_ATTR: false, ALLOW_ARIA_ATTR: false });
}

/** Shows a text as Markdown, or as it stands when it cannot be rendered. */
export function showMarkdown(element: HTMLElement, text: string, options: { breaks?: boolean } = {}): void {
  try {
    // biome-ignore lint/plugin: the sanitiser's own output
    element.innerHTML = safeMarkdownRender(text, options);
  } catch (error) {
    console.warn('[markdown] 渲染失败，按纯文本显示:', error);
    element.textContent = text;
  }
}

publish('safeMarkdownRender', safeMarkdownRender);
