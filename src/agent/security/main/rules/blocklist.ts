// For others to call; the application itself doesn't.
import type { SecurityRule } from '../../../../shell/bridge/shared/types';
import { sha256hex } from '../ledger/chain';

interface BlocklistOptions {
  maxEntries?: number;
  source?: SecurityRule['source'];
  note?: string;
}

const DOMAIN = /^(?:[a-z\d](?:[a-z\d-]*[a-z\d])?\.)+[a-z\d](?:[a-z\d-]*[a-z\d])?$/;
const IP_ADDRESS = /^\d{1,3}(?:\.\d{1,3}){3}$/;

/** Turns a list in the form of a hosts file into rules that deny its domains. */
export function blocklistToNetworkRules(
  hostsText: string,
  { maxEntries = 50_000, source = 'subscribed', note = '订阅威胁库' }: BlocklistOptions = {},
): SecurityRule[] {
  const domains = new Set<string>();
  for (const line of hostsText.split('\n')) {
    if (domains.size >= maxEntries) break;
    const name = line.replace(/#.*/s, '').trim().split(/\s+/).at(-1)!.toLowerCase();
    if (name.length <= 253 && DOMAIN.test(name) && !IP_ADDRESS.test(name)) domains.add(name);
  }
  return [...domains].map((matcher) => ({
    id: `sub-${sha256hex(matcher).slice(0, 10)}`,
    matcher,
    action: 'deny',
    note,
    enabled: true,
    source,
  }));
}
