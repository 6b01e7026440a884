import type { MainContext } from '../../../shell/start/main/context';

/** The address comes from a server: it may open the browser, and no other program. */
export async function openLoginPage({ host, log }: MainContext, address: string): Promise<void> {
  if (!/^https?:\/\//.test(address)) {
    log.warn('[mcp-oauth] 拒绝打开非 http(s) 授权地址:', address.slice(0, 120));
    throw new Error('授权地址不是 http/https 链接，已拒绝打开');
  }
  host.system.openExternal(address);
}
