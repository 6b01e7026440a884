import type { HostSession } from '../host';

export type PageProxy = Parameters<HostSession['setProxy']>[0];

export function proxyArguments({ mode, rules }: PageProxy): string[] {
  if (mode === 'direct') return ['--no-proxy-server'];
  return mode === 'fixed_servers' && rules ? [`--proxy-server=${rules}`] : [];
}
