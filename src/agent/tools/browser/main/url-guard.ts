import { errorMessage } from '../../../../base/data/shared/objects';
import { assertSafeUrl, isBlockedIP, type Lookup, normalizeHost } from '../../../../base/net/main/address-guard';
import { isLoopbackHost } from '../../../../base/net/shared/addresses';

/** Parts of host names, also inside longer words: the agent has no business where money, logins and servers are. */
export const SENSITIVE_HOST_KEYWORDS: readonly string[] = (
  'bank ebank ibank bankof pay alipay wechatpay unionpay paypal wallet invest trading broker forex crypto binance ' +
  'coinbase okx okex huobi bitfinex kucoin bybit login signin auth oauth sso password admin console webmail'
).split(' ');

export function isSensitiveHost(hostname: string | null | undefined): boolean {
  const host = normalizeHost(hostname);
  return !host || /^mail(\.|$)|\.mail$/.test(host) || SENSITIVE_HOST_KEYWORDS.some((word) => host.includes(word));
}

type Checked = { ok: true; url: URL } | { ok: false; error: string };

/** Whether the agent may open an address. Each refusal tells the model to go elsewhere. */
export async function validateNavigateUrl(rawUrl: string, { lookup }: { lookup?: Lookup } = {}): Promise<Checked> {
  const refuse = (error: string): Checked => ({ ok: false, error });
  if (!URL.canParse(rawUrl)) return refuse(`无效的 URL：${rawUrl}`);
  const url = new URL(rawUrl);
  if (!/^https?:$/.test(url.protocol)) return refuse(`不支持的协议 ${url.protocol}，浏览器工具只允许 http/https`);
  if (url.username || url.password) return refuse('URL 不得携带用户名密码凭据（user:pass@ 写法）');
  if (isSensitiveHost(url.hostname))
    return refuse(
      `域名 ${url.hostname} 命中敏感站点黑名单（银行/支付/登录/邮箱/管理后台类），已拒绝访问，请换用其他站点`,
    );
  try {
    return { ok: true, url: await assertSafeUrl(rawUrl, { lookup }) };
  } catch (error) {
    return refuse(errorMessage(error));
  }
}

/** Whether a page's own request goes where none may. Names are looked up by the browser's proxy, not here. */
export function isInternalRequestUrl(rawUrl: string): boolean {
  if (!URL.canParse(rawUrl)) return true;
  const { protocol, hostname } = new URL(rawUrl);
  if (protocol === 'blob:' || protocol === 'data:') return false;
  const host = normalizeHost(hostname);
  return !/^https?:$/.test(protocol) || isLoopbackHost(host) || isBlockedIP(host);
}
