import { Parser } from 'htmlparser2';
import { layOutJson } from '../../../../base/data/shared/exact-json';
import { parseJson } from '../../../../base/data/shared/objects';
import { binaryType, decodeText } from '../../../../base/net/shared/decode-text';
import { type Article, findArticle } from './article';
import { contentKind } from './content-kind';
import { type PageTree, parsePage } from './page-tree';
import { PageWriter } from './page-writer';

/** More of a page is never loaded. */
export const MAX_PAGE_BYTES = 10 * 1024 * 1024;

export interface LoadedPage {
  bytes: Uint8Array;
  contentType: string;
  /** Where it came from in the end. */
  url?: string;
}

/** What a person would read of a page, a feed or a file. Fails for what is no text. */
export function readPage(page: LoadedPage): string {
  const text = decodedPage(page);
  const kind = contentKind(text, page.contentType, page.url);
  if (kind === 'page') return readHtml(text);
  if (kind === 'feed') return readFeed(text);
  const isJson = /^\s*[{[]/.test(text) || page.contentType.includes('application/json');
  return isJson && parseJson(text) !== null ? layOutJson(text) : text;
}

export function decodedPage({ bytes, contentType }: LoadedPage): string {
  const binary = binaryType(bytes, contentType);
  if (binary) throw new Error(`这不是网页或文字（${binary}），没法当作文字来读`);
  return decodeText(bytes, contentType);
}

/** Scripts, frames and pictures say something to people alone. */
const UNREADABLE = '[这一页没有能直接读到的文字，要在浏览器里打开才看得到]';

function readHtml(html: string): string {
  const page = parsePage(html);
  const article = findArticle(page);
  const text = article ? new PageWriter(article).write() : '';
  const title = page.title || page.shareTitle;
  return [title, text || (title && UNREADABLE)].filter(Boolean).join('\n\n');
}

/** The article in plain paragraphs, one a line, and its pictures as the page names them. Its head stands elsewhere. */
export function readArticle(html: string): { page: PageTree; text: string; pictures: string[] } {
  const page = parsePage(html);
  const article = findArticle(page, true);
  if (!article) return { page, text: '', pictures: [] };
  const writer = new PageWriter(article, true);
  return { page, text: writer.write(), pictures: writer.pictures };
}

/** They say how an element is to be read, nothing about what it tells. */
const FORMAL = /^(?:xmlns|xml:|rel$|type$|scheme$|domain$|isPermaLink$)/;

/** Each element's text in a line, or its attributes, and where an entry leads to. Feeds carry pages as text. */
function readFeed(xml: string): string {
  const lines: string[] = [];
  let text = '';
  /** Of the element that has just begun. */
  let attributes: Record<string, string> = {};
  const endLine = (): void => {
    const line = /<[a-z][^>]*>/i.test(text) ? wholeText(text) : text.replace(/\s+/g, ' ').trim();
    if (line) lines.push(line);
    text = '';
  };
  const onopentag = (tag: string, given: Record<string, string>): void => {
    endLine();
    const { href, url, rel = 'alternate' } = given;
    attributes = href || url ? {} : given;
    const address = /^(?:atom:)?link$/.test(tag) ? href : url;
    if (address && /^(?:alternate|enclosure|related|via)$/.test(rel)) lines.push(address.trim());
  };
  const ontext = (piece: string): void => {
    text += piece;
  };
  const onclosetag = (): void => {
    const told = Object.entries(attributes).filter(([name]) => !FORMAL.test(name));
    if (!text.trim()) text = told.map(([name, value]) => `${name}: ${value}`).join(', ');
    attributes = {};
    endLine();
  };
  new Parser({ onopentag, onclosetag, ontext }, { xmlMode: true }).end(xml);
  return lines.join('\n');
}

/** All that a piece of a page says. */
export function wholeText(html: string, isPlain = false): string {
  const [block] = parsePage(html).blocks;
  const article: Article = { block, without: new Set(), bare: new Set() };
  return new PageWriter(article, isPlain).write();
}
