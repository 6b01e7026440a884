import { cutText } from '../../../../base/data/shared/text';
import type { ExtractedArticle } from '../../../../shell/bridge/shared/types';
import { contentKind } from './content-kind';
import type { Block, PageTree } from './page-tree';
import { PageWriter } from './page-writer';
import { decodedPage, type LoadedPage, readArticle } from './read-page';

const MAX_TITLE = 100;
const MAX_TEXT = 12_000;
const MAX_IMAGES = 6;

const WEIXIN_HOST = 'mp.weixin.qq.com';
/** Signs of a page, in whatever part of an address. */
const SIGN_NAMES = /(?<![a-z])(?:(?:fav)?icon|logo|sprite|emoji|avatar)s?(?![a-z])/i;
/** These are also words of other names, such as google-pixel-9: alone they stand for an empty picture. */
const EMPTY_NAME =
  /^(?:tracking|transparent|clear|lazy(?:load)?|default|image|img)?(?:spacer|blank|1x1|loading|placeholder|pixel|badge)s?$/i;

function isPagePart(address: string): boolean {
  if (/^data:|\.(?:svg|ico)($|[?#])/i.test(address)) return true;
  // "siteLogo" reads "site-Logo".
  if (SIGN_NAMES.test(address.replace(/([a-z])(?=[A-Z])/g, '$1-'))) return true;
  return address.split(/[/?&=#.:]/).some((part) => EMPTY_NAME.test(part.replace(/[-_]|(?<!x)\d+$/g, '')));
}

interface ExtractOptions {
  /** Of the page: tells the service, and completes the addresses of pictures. */
  url?: string;
  maxTextLength?: number;
  maxImages?: number;
}

/** Title, text and pictures of an article, for knowledge cards. */
export function extractArticle(
  html: string,
  { url = '', maxTextLength, maxImages }: ExtractOptions = {},
): ExtractedArticle {
  const { page, text, pictures } = readArticle(html);
  const isWeixin =
    url.toLowerCase().includes(WEIXIN_HOST) || page.blocks.some(({ id }) => /^(activity-name|js_content)$/.test(id));
  const isEmpty = isWeixin && !page.blocks.some(({ id }) => id === 'js_content');
  return {
    title: cutText(isWeixin ? textOfBlock(page, ({ id }) => id === 'activity-name') : titleOf(page), MAX_TITLE).trim(),
    text: isEmpty ? '' : cutText(text, maxTextLength || MAX_TEXT).trim(),
    imageUrls: isEmpty ? [] : filterImages(pictures, url, maxImages || MAX_IMAGES),
  };
}

/** An article as it was loaded. What isn't a page counts as its text. */
export function extractPage(page: LoadedPage & { url: string }): ExtractedArticle {
  const text = decodedPage(page);
  return contentKind(text, page.contentType, page.url) === 'page'
    ? extractArticle(text, { url: page.url })
    : { title: '', text: cutText(text.trim(), MAX_TEXT), imageUrls: [] };
}

const titleOf = (page: PageTree): string =>
  page.shareTitle || textOfBlock(page, ({ tag }) => tag === 'h1') || page.title;

function textOfBlock({ blocks }: PageTree, isMeant: (block: Block) => boolean): string {
  const block = blocks.find((candidate) => isMeant(candidate) && candidate.plain + candidate.linked <= 300);
  const whole = { without: new Set<Block>(), bare: new Set<Block>() };
  return block ? new PageWriter({ block, ...whole }, true).write().replaceAll('\n', ' ') : '';
}

/** Pictures that may show something, with whole addresses, each once. */
export function filterImages(sources: readonly string[], baseUrl: string, limit: number): string[] {
  const found = new Set<string>();
  for (const source of sources) {
    if (found.size >= limit) break;
    const address = source.trim();
    if (!address || isPagePart(address)) continue;
    if (baseUrl) {
      if (URL.canParse(address, baseUrl)) found.add(new URL(address, baseUrl).href);
    } else if (/^https?:\/\//i.test(address)) found.add(address);
  }
  return [...found];
}
