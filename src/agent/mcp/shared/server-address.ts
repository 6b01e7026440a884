import { isLoopbackHost } from '../../../base/net/shared/addresses';

/** The address of a server, or an error in words for the user and the model. Addresses of the own network are fine. */
export function validateMcpUrl(text: unknown): URL {
  const typed = typeof text === 'string' ? text.trim() : '';
  if (!typed) throw new Error('MCP 服务器 url 不能为空');
  if (!URL.canParse(typed)) throw new Error(`MCP 服务器 url 无法解析: ${shownAddress(typed)}`);
  const url = new URL(typed);
  if (!['http:', 'https:'].includes(url.protocol))
    throw new Error(`MCP 服务器 url 只支持 http/https 协议，收到: ${url.protocol}`);
  if (!url.hostname) throw new Error(`MCP 服务器 url 缺少 host: ${shownAddress(typed)}`);
  return url;
}

/** The one exception from the rule that logins need https. */
export function isLoopbackHttpUrl(text: string): boolean {
  if (!URL.canParse(text)) return false;
  const { protocol, hostname } = new URL(text);
  return protocol === 'http:' && isLoopbackHost(hostname);
}

/** Whether tokens may be sent to an address. */
export const isSafeForLogin = (text: string): boolean =>
  URL.canParse(text) && (new URL(text).protocol === 'https:' || isLoopbackHttpUrl(text));

/** As lists, events and messages show it: a login or a key in the address stays out. */
export function shownAddress(address: unknown): string {
  const text = String(address);
  if (!URL.canParse(text)) return text.replace(/[?#].*$/s, '');
  const url = new URL(text);
  url.username = url.password = url.hash = '';
  for (const name of new Set(url.searchParams.keys())) url.searchParams.set(name, '***');
  return url.href;
}
