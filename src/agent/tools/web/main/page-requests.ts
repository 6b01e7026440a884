/*
 * Answers requests to search the web or fetch one address, turning thrown errors into failed
 * answers through `notDone`. Both entry points take loosely typed requests and check the query or
 * address before anything goes out. A search goes on to `searchPages`; a fetch branches by mode
 * into article, image or plain text. Articles and images share `fetchOk`, whose errors travel up
 * to the catch in `fetchWeb`.
 */
import { clamp } from '../../../../base/data/shared/numbers';
import { cutText } from '../../../../base/data/shared/text';
import type { GuardNetwork } from '../../../../base/net/main/address-guard';
import { safeFetch } from '../../../../base/net/main/safe-fetch';
import { readLimited } from '../../../../base/net/shared/read-limited';
import { notDone } from '../../../../shell/bridge/shared/failures';
import type { ExtractedArticle, FetchedImage, Success, WebSearchResult } from '../../../../shell/bridge/shared/types';
import type { MainContext } from '../../../../shell/start/main/context';
import { extractPage } from './article-extractor';
import { imageSize, imageType } from './image-size';
import { loadPage, readLoaded } from './load-page';
import { fetchText, PAGE_HEADERS } from './web-fetch-tool';
import { searchPages } from './web-search-tool';

const MAX_QUERY = 200;
const RESULTS = 6;
const MAX_RESULTS = 10;
const MAX_TEXT = 3000;
const ARTICLE_MS = 45_000;
const IMAGE_MS = 20_000;
const MAX_IMAGE_BYTES = 10 * 1024 * 1024;
/** Of the shorter side; smaller pictures are icons. */
const MIN_IMAGE_PX = 300;

const IMAGE_HEADERS = { ...PAGE_HEADERS, Accept: 'image/webp,image/png,image/jpeg,image/gif' };

/** Where the channels' tools find the user's settings, and for tests another web. */
export interface WebAccess {
  store: MainContext['store'];
  network?: GuardNetwork;
  fetch?: typeof fetch;
}

/** A failure is part of the answer. */
export async function searchWeb(
  request: { query?: unknown; num?: unknown },
  { store, fetch }: WebAccess,
): Promise<{ success: boolean; result?: WebSearchResult; error?: string }> {
  const query = typeof request?.query === 'string' ? cutText(request.query, MAX_QUERY) : '';
  if (!query.trim()) return { success: false, error: '搜索词为空' };
  // Missing, zero or unreadable numbers become 6; others are held to the range, so 50 gives 10 and
  // -3 gives 1.
  const wanted = clamp(Number(request.num) || RESULTS, 1, MAX_RESULTS);
  try {
    return { success: true, result: await searchPages(query, wanted, { store }, fetch) };
  } catch (error) {
    return notDone(error);
  }
}

/** A failure is part of the answer. */
export async function fetchWeb(
  request: { url?: unknown; mode?: unknown },
  { network }: WebAccess,
): Promise<Success<{ result: string | ExtractedArticle | FetchedImage }>> {
  const url = typeof request?.url === 'string' ? request.url : '';
  // Upper case passes, but a leading space or another scheme such as "file:" ends here, before any
  // request.
  if (!/^https?:\/\//i.test(url)) return { success: false, error: '仅支持 http/https 链接' };
  try {
    // Without the `await` inside the `try`, a rejected fetch would slip past the catch below.
    if (request.mode === 'article') return { success: true, result: await fetchArticle(url, network) };
    if (request.mode === 'image') return { success: true, result: await fetchImage(url, network) };
    // Any other mode, or none, ends up here as text.
    return { success: true, result: (await fetchText(url, { maxLength: MAX_TEXT, network })).content };
  } catch (error) {
    return notDone(error);
  }
}

async function fetchOk(url: string, headers: Record<string, string>, timeoutMs: number, network?: GuardNetwork) {
  const response = await safeFetch(url, { headers, timeoutMs, network });
  if (response.ok) return response;
  // The body is not read, so it is cancelled to let go of the connection.
  await response.body?.cancel();
  throw new Error(`HTTP ${response.status}`);
}

async function fetchArticle(url: string, network?: GuardNetwork): Promise<ExtractedArticle> {
  const page = await loadPage(await fetchOk(url, PAGE_HEADERS, ARTICLE_MS, network));
  // The requested address replaces the one `loadPage` took from the response, which differs after
  // a redirect.
  return readLoaded({ ...page, url }, extractPage, 'extract-article');
}

async function fetchImage(url: string, network?: GuardNetwork): Promise<FetchedImage> {
  const response = await fetchOk(url, IMAGE_HEADERS, IMAGE_MS, network);
  const { bytes, cut } = await readLimited(response, MAX_IMAGE_BYTES);
  // A cut image would be a broken one, so it is refused whole.
  if (cut) throw new Error('图片超过 10MB，已跳过');
  // The bytes decide the type, whatever the response's headers claim.
  const mediaType = imageType(bytes);
  if (!mediaType) throw new Error('不是 JPG、PNG、WebP 或 GIF 图片，已跳过');
  const size = imageSize(bytes);
  // 1200×250 is refused, 300×300 passes, and so does an image whose size can't be read.
  if (size && Math.min(size.width, size.height) < MIN_IMAGE_PX) throw new Error(`小图（<${MIN_IMAGE_PX}px）已跳过`);
  // Base64 adds a third: 9 MB become about 12 MB of text.
  return { dataUrl: `data:${mediaType};base64,${Buffer.from(bytes).toString('base64')}`, mediaType };
}
