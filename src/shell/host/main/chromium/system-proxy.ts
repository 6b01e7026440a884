import { runScript } from './scripts';

/** What the system says about its proxies. Addresses are "host:port". */
interface ProxySettings {
  http?: string;
  https?: string;
  socks?: string;
  /** Hosts that are reached directly; "*" stands for any characters. */
  direct: string[];
}

/** The proxy for an address, as browsers write it: "PROXY host:port", "SOCKS5 host:port" or "DIRECT". */
export async function resolveSystemProxy(address: string): Promise<string> {
  return proxyFor(address, await readSettings());
}

async function readSettings(): Promise<ProxySettings> {
  if (process.platform === 'darwin') return fromMac((await runScript(['scutil', ['--proxy']])).out);
  if (process.platform !== 'win32') return fromEnvironment(process.env);
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';
  return fromWindows((await runScript(['reg', ['query', key]])).out);
}

export function proxyFor(address: string, { http, https, socks, direct }: ProxySettings): string {
  const { hostname, protocol } = new URL(address);
  const isDirect = direct.some((pattern) => {
    if (pattern === '<local>') return !hostname.includes('.');
    const form = pattern.replace(/[.+?^${}()|[\]\\]/g, '\\$&').replaceAll('*', '.*');
    return new RegExp(`^${form}$`, 'i').test(hostname);
  });
  const proxy = protocol === 'https:' ? https : http;
  if (isDirect || (!proxy && !socks)) return 'DIRECT';
  return proxy ? `PROXY ${proxy}` : `SOCKS5 ${socks}`;
}

/** "http://user:secret@host:port/" as "user:secret@host:port". */
const placeOf = (address: string | undefined): string | undefined =>
  address?.replace(/^[a-z\d]+:\/\//i, '').replace(/\/.*$/, '') || undefined;

export function fromEnvironment(env: NodeJS.ProcessEnv): ProxySettings {
  const value = (name: string): string | undefined => env[name] || env[name.toUpperCase()] || undefined;
  const all = value('all_proxy');
  const socks = all?.startsWith('socks') ? placeOf(all) : undefined;
  const rest = socks ? undefined : placeOf(all);
  const direct = (value('no_proxy') ?? '').split(/[\s,]+/).filter(Boolean);
  return {
    http: placeOf(value('http_proxy')) ?? rest,
    https: placeOf(value('https_proxy')) ?? rest,
    socks,
    direct: direct.flatMap((entry) => {
      const host = entry.replace(/^\*?\./, '').replace(/:\d+$/, '');
      return [host, `*.${host}`];
    }),
  };
}

/** The answer of `scutil --proxy`. */
export function fromMac(text: string): ProxySettings {
  const value = (name: string): string | undefined => new RegExp(`^ *${name} : (.+)$`, 'm').exec(text)?.[1];
  const proxy = (kind: string): string | undefined =>
    value(`${kind}Enable`) === '1' ? `${value(`${kind}Proxy`)}:${value(`${kind}Port`)}` : undefined;
  const list = /ExceptionsList : <array> \{([^}]*)\}/.exec(text)?.[1] ?? '';
  const direct = [...list.matchAll(/^ *\d+ : (.+)$/gm)].map(([, host]) => host!);
  return {
    http: proxy('HTTP'),
    https: proxy('HTTPS'),
    socks: proxy('SOCKS'),
    // "169.254/16"
    direct: direct.map((host) => host.replace(/^([\d.]+)\/(?:8|16|24)$/, '$1.*')),
  };
}

/** The answer of `reg query` for the Internet Settings. */
export function fromWindows(text: string): ProxySettings {
  const value = (name: string): string => new RegExp(`^ *${name} +REG_\\w+ +(.*?)\\r?$`, 'm').exec(text)?.[1] ?? '';
  const servers = Number(value('ProxyEnable')) ? value('ProxyServer') : '';
  const direct = value('ProxyOverride').split(';').filter(Boolean);
  if (!servers.includes('=')) return { http: placeOf(servers), https: placeOf(servers), direct };
  const { http, https, socks } = Object.fromEntries(servers.split(';').map((entry) => entry.split('=')));
  return { http: placeOf(http), https: placeOf(https), socks: placeOf(socks), direct };
}
