import { quoteLongNumbers } from '../../../base/data/shared/exact-json';
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { timerMs } from '../../../base/data/shared/timers';
import type { EventStreamParser, ServerEvent } from '../../../base/net/shared/event-stream';
import { readLimited } from '../../../base/net/shared/read-limited';
import { locationOf } from '../../../base/net/shared/redirect';
import { isLoopbackHttpUrl } from '../shared/server-address';
import type { TransportEvents } from './transport';

/** Asking again would bring the same. */
export class TooLarge extends Error {}

const MAX_BODY_BYTES = 8 * 1024 * 1024;
const MAX_REDIRECTS = 5;
const MAX_DETAIL_CHARS = 200;

const WRONG_LOGIN = '（登录没有通过，请检查 Key，或者重新授权）';

/** What a server answered in the place of what was asked for. */
export class HttpRefusal extends Error {
  constructor(
    readonly status: number,
    readonly detail: string,
    what = 'MCP HTTP 请求失败',
  ) {
    super(`${what} (HTTP ${status}): ${detail}${status === 401 ? WRONG_LOGIN : ''}`);
  }
}

class WebPage extends Error {}

const refusalIn = (error: unknown): unknown => (error instanceof Error && error.cause) || error;

/** Nobody reaches the server without signing in. */
export const wantsLogin = (error: unknown): boolean => {
  const refusal = refusalIn(error);
  return refusal instanceof HttpRefusal && refusal.status === 401;
};

/** There is a server at the address, which may speak the other way. */
export function mayTryOtherWay(error: unknown): boolean {
  const refusal = refusalIn(error);
  if (refusal instanceof WebPage) return true;
  return refusal instanceof HttpRefusal && [400, 404, 405, 406, 415, 422, 501].includes(refusal.status);
}

/** Runs a request that ends with its time limit, or with the connection. */
export async function within<T>(
  ms: number,
  closing: AbortSignal,
  late: string,
  run: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const limit = new AbortController();
  const abort = (): void => limit.abort();
  const timer = setTimeout(abort, timerMs(ms));
  closing.addEventListener('abort', abort, { once: true });
  try {
    closing.throwIfAborted();
    return await run(limit.signal);
  } catch (error) {
    throw limit.signal.aborted || closing.aborted ? new Error(late) : error;
  } finally {
    clearTimeout(timer);
    closing.removeEventListener('abort', abort);
  }
}

/** Follows redirects only within the server's own origin, since keys and tokens travel along. */
export async function fetchWithin(fetchImpl: typeof fetch, address: string, init: RequestInit): Promise<Response> {
  let url = new URL(address);
  for (let hops = 0; ; hops++) {
    const response = await fetchImpl(url.href, { ...init, redirect: 'manual' }).catch((error) => {
      throw withReason(error, url);
    });
    const location = locationOf(response);
    if (![301, 302, 303, 307, 308].includes(response.status) || !location) return response;
    void response.body?.cancel();
    const next = new URL(location, url);
    if (next.origin !== url.origin) throw new Error(`服务器转到了另一个地址 ${next.origin}，为保护密钥没有跟过去`);
    if (hops === MAX_REDIRECTS) throw new Error('服务器的重定向没有尽头');
    url = next;
  }
}

/** There is nobody to talk with: asking in another way is no use. */
export class Unreachable extends Error {}

/** In words for the user, where the system's own say little. */
function withReason(error: unknown, { host, href }: URL): unknown {
  const { code, cause } = error as { code?: string; cause?: { code?: string } };
  switch (code ?? cause?.code) {
    case 'ENOTFOUND':
    case 'EAI_AGAIN':
      return new Unreachable(`找不到服务器 ${host}，请检查地址和网络`);
    case 'ECONNREFUSED':
      return new Unreachable(
        `${host} 上没有服务在运行，${isLoopbackHttpUrl(href) ? '请先打开提供它的程序' : '请检查地址和端口'}`,
      );
    case 'ECONNRESET':
    case 'EHOSTUNREACH':
    case 'ENETUNREACH':
    case 'ETIMEDOUT':
      return new Unreachable(`连不上服务器 ${host}，请检查网络`);
    default:
      return error;
  }
}

const WEB_PAGE = '这个地址回的是网页，不是 MCP 服务，请检查地址';
const isWebPage = ({ headers }: Response): boolean => /^text\/html\b/i.test(headers.get('content-type') ?? '');

/** Where a browser finds its way, there is often no server. */
export function refuseWebPage(response: Response): void {
  if (!isWebPage(response)) return;
  void response.body?.cancel();
  throw new WebPage(WEB_PAGE);
}

export async function readText(response: Response): Promise<string> {
  const { bytes, cut } = await readLimited(response, MAX_BODY_BYTES);
  if (cut) throw new TooLarge('服务器的回答超过 8MB 上限');
  return new TextDecoder().decode(bytes);
}

/** Hands a message on, and gives it; an empty record for a text that is none. */
export function receiveMessage(
  text: string,
  { name }: HttpServer,
  onMessage: TransportEvents['onMessage'],
): Record<string, unknown> {
  try {
    const message = JSON.parse(quoteLongNumbers(text));
    onMessage(message);
    return recordOf(message);
  } catch (error) {
    console.warn(`[HttpTransport:${name}] 收到非 JSON 消息，已忽略: ${errorMessage(error)}`);
    return {};
  }
}

/** The beginning of what a refusal says. */
export async function detailOf(response: Response): Promise<string> {
  if (isWebPage(response)) {
    void response.body?.cancel();
    return WEB_PAGE;
  }
  const text = await readText(response).catch(() => '');
  return text.slice(0, MAX_DETAIL_CHARS);
}

/** The events of a stream as they come. One that never ends breaks it off. */
export async function* readEvents(
  response: Response,
  parser: EventStreamParser,
  onData: () => void = () => {},
): AsyncGenerator<ServerEvent> {
  const reader = response.body?.getReader();
  const decoder = new TextDecoder();
  let unfinished = 0;
  try {
    for (let block = await reader?.read(); block && !block.done; block = await reader?.read()) {
      onData();
      const events = parser.feed(decoder.decode(block.value, { stream: true }));
      unfinished = events.length > 0 ? 0 : unfinished + block.value.length;
      if (unfinished > MAX_BODY_BYTES) throw new TooLarge('服务器的消息超过 8MB 上限');
      yield* events;
    }
  } finally {
    reader?.cancel().catch(() => {});
  }
}

export interface HttpServer {
  name: string;
  url: string;
  headers: Record<string, string>;
  timeout: number; // ms
  fetch: typeof fetch;
  /** The token to send; "" for none. */
  getAuthToken?(): Promise<string>;
  /** A new token in the place of one that was refused; "" when there is none to be had. */
  refreshAuthToken?(refused: string): Promise<string>;
}

/** The server's own headers may replace those that every request has; a token replaces a fixed log-in. */
export function headersOf(
  usual: Record<string, string>,
  { headers }: Pick<HttpServer, 'headers'>,
  token = '',
): Headers {
  const all = new Headers(usual);
  for (const [name, value] of Object.entries(headers)) {
    try {
      all.set(name, value);
    } catch {
      // The system's own words hold the value, which may be a key.
      throw new Error(`请求头 ${name} 里有不能发送的字符`);
    }
  }
  if (token) all.set('Authorization', `Bearer ${token}`);
  return all;
}
