import { hostOfUrl } from './patterns';
import type { RuleEngine } from './rule-engine';

const isSameSite = (host: string, other: string): boolean =>
  host === other || host.endsWith(`.${other}`) || other.endsWith(`.${host}`);

/**
 * Why the user's rules let nobody go on to an address to which another one leads; null where they do. `asked`: the address
 * that was judged before the call, and with it its whole site.
 */
export function refusalOfNextAddress(rules: RuleEngine | null, url: string, asked: string): string | null {
  const verdict = /^https?:/i.test(url) ? rules?.evaluateNetwork(url) : null;
  const host = hostOfUrl(url);
  if (verdict?.action === 'deny') return `页面转到了 ${host}，用户的安全规则不让访问那里，已经离开。请换别的网站`;
  if (verdict?.action !== 'ask' || isSameSite(host, hostOfUrl(asked))) return null;
  return `页面转到了 ${host}，用户的安全规则要先问一声，已经离开。真要看，就直接打开 ${url}`;
}
