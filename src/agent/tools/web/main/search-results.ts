/*
 * Cuts search results out of a result page with regular expressions instead of parsing it whole.
 * Each parser finds candidate links, hrefOf takes the address from their attributes, and toResult
 * turns a usable one into a result with plain title and absolute address. Candidates that don't
 * fit are dropped silently, so a page without results gives an empty list.
 */
import { cutText } from '../../../../base/data/shared/text';
import type { WebSearchResult } from '../../../../shell/bridge/shared/types';
import { wholeText } from './read-page';

export type SearchResult = WebSearchResult['results'][number];

export const MAX_RESULTS = 10;
const MAX_TITLE = 100;
const MAX_SNIPPET = 200;

const plainText = (html: string): string => wholeText(html, true).replace(/\s+/g, ' ');

/** A link as it stands in a page: attributes and content. Links don't hold links. */
const LINK = /<a\b([^>]*)>((?:(?!<\/?a\b)[\s\S])*)<\/a>/gi;

/**
 * Reads double quotes only and gives an empty string without them, which toResult rejects.
 */
const hrefOf = (attributes: string): string =>
  /\bhref="([^"]*)"/i.exec(attributes)?.[1]?.replaceAll('&amp;', '&') ?? '';

/**
 * Gives a list of one or none, so that flatMap drops what is unusable.
 */
function toResult(title: string, href: string, snippet: string, pageUrl: string): SearchResult[] {
  const text = plainText(title);
  if (!text || !href || /^\s*javascript:/i.test(href) || !URL.canParse(href, pageUrl)) return [];
  return [{ title: text, url: new URL(href, pageUrl).href, snippet }];
}

const SOGOU = /^https?:\/\/([^/]+\.)?sogou\.com/i;

/** Results of Sogou's page: first as it marks them, else every heading that is a link. */
export function parseResults(html: string, pageUrl: string): SearchResult[] {
  // The first piece is what precedes any result, hence slice(1).
  const marked = html.split('class="vrwrap"').slice(1);
  const results = marked.flatMap((piece) => {
    const heading = /<h3\b[^>]*>\s*(?=<a\b)/i.exec(piece);
    if (!heading) return [];
    const [link] = piece.slice(heading.index + heading[0].length).matchAll(LINK);
    const snippet = /<p\b[^>]*\bclass="[^"]*str[^"]*"[^>]*>([\s\S]*?)<\/p>/i.exec(piece)?.[1] ?? '';
    return link ? toResult(link[2]!, hrefOf(link[1]!), cutText(plainText(snippet), MAX_SNIPPET), pageUrl) : [];
  });
  // Headings are searched only if no marked result was usable.
  if (results.length > 0) return results.slice(0, MAX_RESULTS);
  const headings = html.matchAll(/<h3\b[^>]*>((?:(?!<\/?h3\b)[\s\S])*)<\/h3>/gi);
  return [...headings]
    .flatMap(([, content]) => {
      const [link, second] = content!.trim().matchAll(LINK);
      const href = hrefOf(link?.[1] ?? '');
      // A heading with two links is ambiguous and skipped.
      return !link || second || SOGOU.test(href) ? [] : toResult(link[2]!, href, '', pageUrl);
    })
    .slice(0, MAX_RESULTS);
}

const BAIDU = /^https?:\/\/([^/]+\.)?(baidu\.com|bdstatic\.com|bdimg\.com|bcebos\.com)(?=[:/?#]|$)/i;

/** Results of Baidu's page for phones. */
export function parseMobileResults(html: string, pageUrl: string): SearchResult[] {
  return [...html.matchAll(LINK)]
    .flatMap(([, attributes, content]) => {
      const href = hrefOf(attributes!);
      // The link's content must be one element from end to end.
      const inner = /^<(\w+)\b[^>]*>([\s\S]*)<\/\1\s*>$/.exec(content!.trim());
      if (!inner || !/^https?:/i.test(href) || BAIDU.test(href)) return [];
      return toResult(inner[2]!, href, '', pageUrl);
    })
    .filter(({ title }) => title.length > 5)
    .map((result) => ({ ...result, title: cutText(result.title, MAX_TITLE) }))
    .slice(0, MAX_RESULTS);
}
