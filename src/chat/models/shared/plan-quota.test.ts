/*
 * Checks which quota endpoint an address and key lead to, how a provider's answer becomes one line
 * of text, and for which addresses a billing hint appears. The sample answers run through the
 * parser that quotaQuery returns and then through quotaText, or end in an error text. The expected
 * clock times of fixed UTC moments hold in UTC+8 only: 20:00Z on 16 September reads as 04:00 on
 * the 17th.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getBillingHint } from './billing-hint';
import { quotaQuery, quotaText } from './plan-quota';

test.each([
  ['https://api.kimi.com/coding/v1', 'api.kimi.com', 'Bearer k'],
  ['https://open.bigmodel.cn/api/paas/v4', 'open.bigmodel.cn', 'k'],
  ['https://api.z.ai/api/paas/v4', 'api.z.ai', 'k'],
  ['https://api.minimax.io/v1', 'api.minimax.io', 'Bearer k'],
  ['https://opencode.ai/zen/go/v1', 'opencode.ai', 'Bearer k'],
])('%s is asked at its own vendor', (address, host, login) => {
  const { url, headers } = quotaQuery(address, 'k')!.request;
  expect([new URL(url).host, headers.Authorization]).toEqual([host, login]);
});

// The vendor's name stands in the path of the first address and at the front of a foreign host in
// the second; neither host belongs to the vendor.
test.each(['https://relay.test/minimax/v1', 'https://minimaxi.com.relay.test', 'https://api.deepseek.com', 'minimax'])(
  'the key for %s goes to nobody else',
  (address) => expect(quotaQuery(address, 'k')).toBeNull(),
);

const KIMI = 'https://api.kimi.com';
const ZHIPU = 'https://bigmodel.cn';
const MINIMAX = 'https://api.minimaxi.com';
const OPENCODE = 'https://opencode.ai';
/**
 * Months count from 0, so this is Saturday, 7 March 2026, 09:30 local time.
 */
const march7 = new Date(2026, 2, 7, 9, 30).getTime();
/**
 * Lower case here, so that these rows also need the parser's upper-casing.
 */
const tokens = (percentage: number, rest = {}) => ({ type: 'tokens_limit', percentage, ...rest });

test.each<[address: string, answer: unknown, text: string]>([
  [
    KIMI,
    { limits: [{ detail: { limit: '80', remaining: 70, resetTime: march7 } }], usage: { limit: 0, remaining: 5 } },
    '5小时窗口已用 12.5%，周六 09:30 重置；周窗口已用 0%',
  ],
  [
    KIMI,
    {
      limits: [{ detail: { limit: 100, remaining: 100 } }],
      usages: {
        limit_5h: { used_ratio: 0.3, reset_time: '2026-09-16T20:00:00Z' },
        limit_month_total: { used_ratio: 0.075 },
      },
    },
    '5小时窗口已用 30%，9月17日 04:00 重置；月窗口已用 7.5%',
  ],
  [KIMI, {}, '响应格式不认识（未解析到额度窗口）'],
  [
    ZHIPU,
    // Late in the week, the week ends before the five hours.
    { data: { level: 'pro', limits: [tokens(40, { unit: 6, nextResetTime: 1 }), tokens(1, { unit: 3 })] } },
    'pro：5小时窗口已用 1%；周窗口已用 40%，1970年1月1日 08:00 重置',
  ],
  [
    ZHIPU,
    { data: { limits: [tokens(2, { nextResetTime: march7 }), tokens(3)] } },
    '5小时窗口已用 3%；周窗口已用 2%，周六 09:30 重置',
  ],
  [ZHIPU, { success: false }, 'API 错误：未知错误'],
  [ZHIPU, { data: { level: 'pro' } }, 'pro：未解析到额度窗口'],
  [
    MINIMAX,
    {
      model_remains: [
        { model_name: 'general', current_interval_remaining_percent: 30, current_weekly_remaining_percent: 1 },
      ],
    },
    '5小时窗口已用 70%',
  ],
  [MINIMAX, { base_resp: { status_code: 1004 } }, 'API 错误（code 1004）：未知'],
  [
    OPENCODE,
    { usage: { rolling: { percent: 0, resetsAt: '2026-03-07' }, monthly: { percent: '42%' } } },
    '5小时窗口已用 0%；月窗口已用 42%',
  ],
  [OPENCODE, { usage: {} }, '响应格式不认识（无有效窗口）'],
  [OPENCODE, null, '响应不是有效 JSON'],
])('%s answers %j', (address, answer, text) => {
  // Wednesday of the same week: the wording of a reset time depends on today, and from here 7
  // March is just "周六".
  vi.useFakeTimers({ now: new Date(2026, 2, 4) });
  const result = quotaQuery(address, 'k')!.parse(answer);
  expect(result.ok ? quotaText(result) : result.error).toBe(text);
});

afterEach(() => vi.useRealTimers());

test.each([
  ['https://ark.cn-beijing.volces.com/api/v3', '火山方舟'],
  ['https://ark.cn-beijing.volces.com/api/coding/v3', ''],
  ['https://api.lkeap.cloud.tencent.com/v1', '/plan/v3'],
  ['https://api.lkeap.cloud.tencent.com/plan/v3', ''],
])('a plan key on %s', (address, hint) => {
  // An expected '' needs the exact comparison, because toContain('') would hold for any hint.
  if (hint) expect(getBillingHint(address)).toContain(hint);
  else expect(getBillingHint(address)).toBe('');
});
