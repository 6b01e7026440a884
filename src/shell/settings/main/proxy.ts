import type { Agent } from 'node:http';
import { errorMessage, isRecord, recordOf } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import { requireEpoch } from '../../../base/files/main/epoch';
import { nodeFetch } from '../../../base/net/main/node-fetch';
import { clearCache, type ProxySettings, resolveAgentFor, wrapFetch } from '../../../base/net/main/proxy-client';
import { buildProxyRules, normalizeProxyAddress, proxyLogin } from '../../../base/net/shared/proxy';
import type { HostSession } from '../../host/main/host';
import type { MainContext } from '../../start/main/context';
import type { StoreFiles } from '../../store/main/store-files';
import { isSame } from '../../store/shared/changes';
import type { ProxyConfig } from '../../store/shared/records';

type ProxyOptions = Parameters<HostSession['setProxy']>[0];

/** The stored setting; null when there is none that can be read. */
export function readProxyConfig(store: StoreFiles): Partial<ProxyConfig> | null {
  try {
    const stored = store.read('proxyConfig');
    return isRecord(stored) ? stored : null;
  } catch {
    return null;
  }
}

/** Without a usable address, a manual setting follows the system. */
function proxyOptions(config: Partial<ProxyConfig> | null): ProxyOptions {
  if (config?.mode === 'direct') return { mode: 'direct' };
  const rules = config?.mode === 'manual' ? buildProxyRules(config) : '';
  return rules ? { mode: 'fixed_servers', rules } : { mode: 'system' };
}

/** What keeps a setting from being applied, or null. */
function refusal({ mode, http, https }: Required<ProxyConfig>): string | null {
  if (!['system', 'manual', 'direct'].includes(mode)) return '无效的代理模式';
  if (mode !== 'manual') return null;
  if (!http && !https) return '手动模式至少填写一项代理地址';
  const typed = [
    ['HTTP', http],
    ['HTTPS', https],
  ] as const;
  for (const [name, text] of typed) {
    const address = text ? normalizeProxyAddress(text) : null;
    if (address?.valid === false) return `${name} 代理地址无效：${address.error}`;
  }
  return null;
}

function fullConfig(value: unknown, usualMode = 'system'): Required<ProxyConfig> {
  const { mode = usualMode, http, https } = recordOf(value);
  return { mode: mode as ProxyConfig['mode'], http: trimmed(http), https: trimmed(https) };
}

/** Where it isn't in use, nobody is told of a wrong address, and it isn't kept. */
const usable = (address: string): string => (normalizeProxyAddress(address).valid ? address : '');

const settingsOf = ({ host, store }: Pick<MainContext, 'host' | 'store'>): ProxySettings => ({
  getConfig: () => readProxyConfig(store),
  resolveProxy: (address) => host.session.resolveProxy(address),
});

/** The way through the user's proxy, for requests that aren't made by `fetch`; undefined: a direct one. */
export const agentFor = (context: Pick<MainContext, 'host' | 'store'>, address: URL): Promise<Agent | undefined> =>
  resolveAgentFor(address.href, settingsOf(context)).catch(() => undefined);

/** `fetch` through the user's proxy, as the pages have it, for what the main process asks of models and servers. */
export function proxiedFetch(context: Pick<MainContext, 'host' | 'store'>): typeof fetch {
  const proxied = wrapFetch(nodeFetch, settingsOf(context));
  return async (...request) => {
    requireEpoch();
    return proxied(...request);
  };
}

/** Applies the stored proxy to the pages' network, and takes new settings from them. */
export function registerProxy({ host, bridge, store, log }: MainContext): void {
  let current: Partial<ProxyConfig> | null = null;
  host.session.onProxyLogin((proxy) => proxyLogin(current, proxy));
  const applyStored = (): void => {
    current = readProxyConfig(store);
    const options = proxyOptions(current);
    clearCache();
    host.session.setProxy(options).then(
      () => log.info('[proxy] 应用网络代理:', options),
      (error) => log.warn('[proxy] 应用网络代理失败:', error),
    );
  };
  applyStored();
  // An import, a restore or clearing brings another one.
  store.updates.add(({ values }) => {
    if (values.some(({ key }) => key === 'proxyConfig') && !isSame(readProxyConfig(store), current)) applyStored();
  });

  bridge.handle('proxy-set', async (wanted) => {
    const asked = fullConfig(wanted, '');
    const refused = refusal(asked);
    if (refused) return { success: false, error: refused };
    const config = { ...asked, http: usable(asked.http), https: usable(asked.https) };
    try {
      const options = proxyOptions(config);
      clearCache();
      await host.session.setProxy(options);
      current = config;
      log.info('[proxy] 切换网络代理:', options);
      return { success: true, config, ...(host.can.changeProxyWhileRunning ? {} : { restartNeeded: true }) };
    } catch (error) {
      return { success: false, error: `应用代理失败：${errorMessage(error)}` };
    }
  });
  bridge.handle('proxy-get', () => ({ success: true, config: fullConfig(readProxyConfig(store)) }));
}
