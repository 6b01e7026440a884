import { isHostOf } from './address';
import { getProvider } from './providers';

/** Warns of an address that bills a plan's key by use; "" for any other. */
export function getBillingHint(baseUrl: string): string {
  if (isHostOf(baseUrl, 'volces.com') && baseUrl.includes('/api/v3'))
    return '⚠️ 检测到火山方舟按量端点：若你购买的是 Agent Plan / Coding Plan 套餐，请改用 /api/plan/v3 或 /api/coding/v3——走按量端点不消耗套餐额度、会按量另计费';
  if (isHostOf(baseUrl, 'api.lkeap.cloud.tencent.com') && !baseUrl.includes('/plan'))
    return `⚠️ 检测到腾讯 TokenHub 按量端点：Token Plan 订阅 Key 只能走 /plan/v3 端点（如 ${getProvider('tencent_tokenplan')?.baseUrl}），两条产品线 Key 不通用`;
  return '';
}
