import { withoutTextBehind } from '../../../base/data/shared/links';
import { isHostOf } from '../../../chat/models/shared/address';

/** White space, brackets and quotation marks end a link, but round brackets in pairs belong to it: ".../Mercury_(planet)". */
const LINK = /https?:\/\/(?:[^\s<>"'()[\]]|\([^\s<>"'()[\]]*\))+/i;
const TRAILING = /[.,:;!?|*`~&{}·]+$/;

/** Their pages hold no text to read. */
const VIDEO_HOSTS = [
  'douyin.com',
  'iesdouyin.com',
  'amemv.com',
  'bilibili.com',
  'b23.tv',
  'channels.weixin.qq.com',
  'finder.video.qq.com',
];
const WEIXIN_HOST = 'mp.weixin.qq.com';

/** The first link in a text, "" without one. */
export const detectUrl = (text: string): string => withoutTextBehind(LINK.exec(text)?.[0] ?? '').replace(TRAILING, '');

/** Characters of a title, with what applications write around it. */
const MAX_TITLE = 80;

/** The link that a text means which holds little more than a title besides; null for any other text. */
export function sharedLink(text: string): { link: string; title: string } | null {
  const link = detectUrl(text);
  const title = text.replace(link, ' ').replace(/\s+/g, ' ').trim();
  const isTitle = title.length <= MAX_TITLE && !title.includes('。') && !detectUrl(title);
  return link && isTitle ? { link, title: title.replace(/^【([^】]*)】$/, '$1') } : null;
}

export const isVideoUrl = (link: string): boolean => VIDEO_HOSTS.some((host) => isHostOf(link, host));

export const isWeixinArticle = (link: string): boolean => isHostOf(link, WEIXIN_HOST);

function parse(link: string): URL | null {
  try {
    return new URL(link.trim());
  } catch {
    return null;
  }
}

const isWeb = ({ protocol }: URL): boolean => protocol === 'http:' || protocol === 'https:';

/** Where a card's source can be opened; "" for what isn't a web page. Addresses come from forms, phones and imports. */
export function sourceLink(link: string): string {
  const url = parse(link);
  return url && isWeb(url) ? url.href : '';
}

export const shortHost = (link: string): string => parse(link)?.hostname.replace(/^www\./, '') || '未知来源';

const PRIVATE_IPV4 = /^(?:127|0|10|192\.168|169\.254|172\.(?:1[6-9]|2\d|3[01]))\.[\d.]+$/;
const PRIVATE_IPV6 = /^\[(?:::1?\]|fe[89ab]|f[cd])/;

/** What speaks against fetching a link, by its text alone. Names and redirects are checked where it is fetched. */
export function assertSafeUrlLite(link: string): { ok: true; url: URL } | { ok: false; error: string } {
  const refuse = (error: string): { ok: false; error: string } => ({ ok: false, error });
  const url = parse(link);
  if (!url) return refuse('无效链接');
  if (!isWeb(url)) return refuse('仅支持 http/https 链接');
  if (isHostOf(link, 'localhost')) return refuse('拒绝本地地址');
  if (PRIVATE_IPV4.test(url.hostname) || PRIVATE_IPV6.test(url.hostname)) return refuse('拒绝内网地址');
  return { ok: true, url };
}
