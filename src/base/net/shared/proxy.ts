import { ownValue } from '../../data/shared/objects';
import { plainAddress } from './addresses';

/** The user's setting. */
export interface ProxyConfig {
  mode: 'system' | 'manual' | 'direct';
  /** For targets by http: host[:port], perhaps with scheme, credentials and path. */
  http?: string;
  /** For those by https. */
  https?: string;
}

type ProxyAddress =
  | {
      valid: true;
      scheme: 'http' | 'https';
      /** As typed: credentials, host and port. */
      host: string;
      proxyUrl: string;
    }
  | { valid: false; error: string };

const PORT_RANGE = '端口必须在 1-65535 之间';

/** Reads a proxy address as people type it: [http[s]://][user:password@]host[:port][/path]. A port alone means this computer. */
export function normalizeProxyAddress(value: unknown): ProxyAddress {
  const text = plainAddress(String(value ?? '')).trim();
  if (!text) return { valid: false, error: '代理地址不能为空' };
  if (/^socks/i.test(text)) return { valid: false, error: '用不了 SOCKS 代理，请填代理软件的 HTTP 端口' };
  const [prefix = '', typed] = /^(https?):\/\//i.exec(text) ?? [];
  const scheme = typed?.toLowerCase() === 'https' ? 'https' : 'http';
  const host = text
    .slice(prefix.length)
    .replace(/[/?#].*$/s, '')
    .trim()
    .replace(/^(\d+)$/, '127.0.0.1:$1');
  const error = host ? addressError(host) : '代理地址缺少主机';
  return error ? { valid: false, error } : { valid: true, scheme, host, proxyUrl: `${scheme}://${host}` };
}

function addressError(authority: string): string | null {
  const at = authority.lastIndexOf('@');
  if (at >= 0 && !authority.slice(0, at).trim()) return '认证信息格式错误';
  const place = authority.slice(at + 1);
  if (!place) return '代理地址缺少主机';
  const [host, port] = splitPort(place);
  if (place.startsWith('[') && !place.includes(']')) return 'IPv6 地址格式错误';
  if (place.startsWith('[') && !/\](:|$)/.test(place)) return '代理地址格式错误';
  if (!place.startsWith('[') && port !== null && !/^\d+$/.test(port)) return '端口必须为数字';
  if (!host) return '代理地址缺少主机名';
  if (!/^[\w.:[\]-]+$/.test(host)) return '主机名含非法字符';
  const number = Number(port);
  const inRange = port === null || (/^\d+$/.test(port) && number >= 1 && number <= 65535);
  if (!inRange) return PORT_RANGE;
  // "127.0.0.1.7890" and "http:127.0.0.1" lead nowhere.
  return URL.canParse(`http://${authority}`) ? null : '代理地址格式错误';
}

/** Host and port; null without a port. The colons inside an IPv6 address in brackets separate nothing. */
function splitPort(place: string): [host: string, port: string | null] {
  const colon = place.lastIndexOf(':');
  return colon > place.lastIndexOf(']') ? [place.slice(0, colon), place.slice(colon + 1)] : [place, null];
}

/** What follows the credentials of a valid address. */
const withoutLogin = (host: string): string => host.slice(host.lastIndexOf('@') + 1);

/**
 * Rules for the pages' network: "http=host:port;https=host:port", "" without a usable address.
 * Browsers ignore a rule that carries credentials; they are asked for by `proxyLogin`.
 */
export function buildProxyRules(config: Partial<ProxyConfig> | null | undefined): string {
  return (['http', 'https'] as const)
    .flatMap((scheme) => {
      const address = normalizeProxyAddress(config?.[scheme]);
      return address.valid ? [`${scheme}=${withoutLogin(address.host)}`] : [];
    })
    .join(';');
}

/** The credentials that the user typed for a proxy that now asks for them. */
export function proxyLogin(
  config: Partial<ProxyConfig> | null,
  proxy: { host: string; port: number },
): { username: string; password: string } | null {
  for (const typed of [config?.https, config?.http]) {
    const address = normalizeProxyAddress(typed);
    if (!address.valid || !address.host.includes('@')) continue;
    // The rules carry no scheme: without a port the browser takes 80.
    const url = new URL(`http://${address.host}`);
    if (url.hostname !== proxy.host || Number(url.port || 80) !== proxy.port) continue;
    return { username: decoded(url.username), password: decoded(url.password) };
  }
  return null;
}

/** A proxy of the system. `host` is "host:port". */
interface ResolvedProxy {
  scheme: 'http' | 'https' | 'socks4' | 'socks5';
  host: string;
}

const SCHEMES: Readonly<Record<string, ResolvedProxy['scheme']>> = {
  PROXY: 'http',
  HTTPS: 'https',
  SOCKS: 'socks5',
  SOCKS5: 'socks5',
  SOCKS4: 'socks4',
};

/** The first proxy of an answer such as "PROXY host:port; DIRECT"; null without one. */
export function parseProxyRule(rule: string): ResolvedProxy | null {
  for (const entry of rule.split(';')) {
    const [, word = '', host = ''] = /^([a-z\d]+)\s+(\S.*)$/i.exec(entry.trim()) ?? [];
    const scheme = ownValue(SCHEMES, word.toUpperCase());
    if (scheme) return { scheme, host };
  }
  return null;
}

/** A password may hold a percent sign that encodes nothing. */
export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
