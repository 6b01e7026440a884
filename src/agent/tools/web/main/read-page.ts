import { Parser } from 'htmlparser2';
import { binaryType, decodeText } from '../../../../base/net/shared/decode-text';
import { type Article, findArticle } from './article';
import { type PageTree, parsePage } from './page-tree';
import { PageWriter } from './page-writer';

/** More of a page is never loaded. */
export const MAX_PAGE_BYTES = 10 * 1024 * 1024;

export interface LoadedPage {
  bytes: Uint8Array;
  contentType: string;
}

/** What a person would read of a page, a feed or a file. Fails for what is no text. */
export function readPage(page: LoadedPage): string {
  const text = decodedPage(page);
  const start = text.slice(0, 1000).trimStart();
  if (start.startsWith('<')) return isXml(start, page.contentType) ? readXml(text) : readHtml(text);
  if (!/^[{[]/.test(start) && !page.contentType.includes('application/json')) return text;
  try {
    return JSON.stringify(JSON.parse(text), null, 2);
  } catch {
    return text;
  }
}

export function decodedPage({ bytes, contentType }: LoadedPage): string {
  const binary = binaryType(bytes, contentType);
  if (binary) throw new Error(`这不是网页或文字（${binary}），没法当作文字来读`);
  return decodeText(bytes, contentType);
}

function readHtml(html: string): string {
  const page = parsePage(html);
  const article = findArticle(page);
  const text = article ? new PageWriter(article).write() : '';
  return [page.title || page.shareTitle, text].filter(Boolean).join('\n\n');
}

/** The article in plain paragraphs, one a line, and its pictures as the page names them. Its head stands elsewhere. */
export function readArticle(html: string): { page: PageTree; text: string; pictures: string[] } {
  const page = parsePage(html);
  const article = findArticle(page, true);
  if (!article) return { page, text: '', pictures: [] };
  const writer = new PageWriter(article, true);
  return { page, text: writer.write(), pictures: writer.pictures };
}

function isXml(start: string, contentType: string): boolean {
  if (/<(!doctype\s+html|html)\b/i.test(start)) return false;
  return (
    /^<(\?xml|rss|feed|rdf:RDF|urlset|sitemapindex)\b/.test(start) ||
    /^(text|application)\/(.+\+)?xml\b/i.test(contentType)
  );
}

/** Each element's text in a line. Feeds carry pages as text. */
function readXml(xml: string): string {
  const lines: string[] = [];
  let text = '';
  const endLine = (): void => {
    const line = /<[a-z][^>]*>/i.test(text) ? wholeText(text) : text.replace(/\s+/g, ' ').trim();
    if (line) lines.push(line);
    text = '';
  };
  const ontext = (piece: string): void => {
    text += piece;
  };
  const parser = new Parser({ onopentag: endLine, onclosetag: endLine, ontext }, { xmlMode: true });
  parser.end(xml);
  return lines.join('\n');
}

function wholeText(html: string): string {
  const [block] = parsePage(html).blocks;
  const article: Article = { block, without: new Set(), bare: new Set() };
  return new PageWriter(article).write();
}
