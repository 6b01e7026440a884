import type { Agent } from 'node:http';
import { isLoopbackHost } from '../shared/addresses';
import { decoded, normalizeProxyAddress, type ProxyConfig, parseProxyRule } from '../shared/proxy';
import type { AgentFetch } from './node-fetch';

export interface ProxySettings {
  /** Read anew for each request; null: none is stored, and the system's proxy counts. */
  getConfig(): Partial<ProxyConfig> | null;
  /** The system's proxy for an address, as browsers write it. */
  resolveProxy(address: string): Promise<string>;
}

/** One for each proxy and kind of target: it keeps its connections. */
const agents = new Map<string, Agent>();

/** After a change of the setting. Requests under way keep the agent that they have. */
export const clearCache = (): void => agents.clear();

/**
 * A `fetch` for the main process that goes through the user's proxy, which otherwise serves the pages alone. Services
 * on this computer are reached directly. Whatever fails while a proxy is looked for means a direct connection.
 */
export function wrapFetch(fetchImpl: AgentFetch, settings: ProxySettings): typeof fetch {
  return async (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    const agent = await resolveAgentFor(address, settings).catch(() => undefined);
    return fetchImpl(address, agent ? { ...init, agent } : init);
  };
}

/** undefined: a direct connection. */
export async function resolveAgentFor(address: string, settings: ProxySettings): Promise<Agent | undefined> {
  const { hostname, protocol } = new URL(address);
  if (isLoopbackHost(hostname)) return undefined;
  const isSecure = protocol === 'https:';
  const config = settings.getConfig();
  if (config?.mode === 'direct') return undefined;
  if (config?.mode === 'manual') {
    const proxy = normalizeProxyAddress(isSecure ? config.https : config.http);
    return proxy.valid ? buildAgent(proxy.proxyUrl, isSecure) : undefined;
  }
  const proxy = parseProxyRule(await settings.resolveProxy(address));
  return proxy ? buildAgent(`${proxy.scheme}://${proxy.host}`, isSecure) : undefined;
}

async function buildAgent(proxyUrl: string, isSecure: boolean): Promise<Agent> {
  const key = `${isSecure} ${proxyUrl}`;
  const agent = agents.get(key) ?? (await newAgent(proxyUrl, isSecure));
  agents.set(key, agent);
  return agent;
}

async function newAgent(proxyUrl: string, isSecure: boolean): Promise<Agent> {
  const proxy = new URL(proxyUrl);
  // The agents decode the login, and fail at a percent sign that encodes nothing.
  proxy.username = encodeURIComponent(decoded(proxy.username));
  proxy.password = encodeURIComponent(decoded(proxy.password));
  const options = { keepAlive: true };
  if (proxy.protocol.startsWith('socks')) {
    // As browsers do it: the proxy looks up the names, which may be blocked here.
    if (proxy.protocol === 'socks5:') proxy.protocol = 'socks5h:';
    const { SocksProxyAgent } = await import('socks-proxy-agent');
    return new SocksProxyAgent(proxy, options);
  }
  if (isSecure) {
    const { HttpsProxyAgent } = await import('https-proxy-agent');
    return new HttpsProxyAgent(proxy, options);
  }
  const { HttpProxyAgent } = await import('http-proxy-agent');
  return new HttpProxyAgent(proxy, options);
}
