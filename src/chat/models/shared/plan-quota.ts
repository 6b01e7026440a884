/*
 * Finds the quota endpoint of a subscription plan by the host of the model's address and turns the
 * answer into used percentages for each time window. quotaQuery gives back a request and the
 * parser that fits it; the caller sends the one, hands the decoded body to the other, and passes a
 * successful result to quotaText. The providers' answers differ, but their parsers deliver the
 * same tiers, ordered from five hours to month. Fields are read loosely: a window without a
 * readable number is mostly left out instead of failing the whole answer.
 */
import { timeName } from '../../../base/data/shared/day-names';
import { isRecord, type JsonRecord, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { readNumber } from '../../../base/data/shared/quantities';
import { isHostOf } from './address';
import { bearer, type ModelRequest, plainKey } from './model-request';

type Window = 'five_hour' | 'weekly' | 'monthly';

/** How much of a subscription plan is used up in one of its windows. */
export interface QuotaTier {
  window: Window;
  /**
   * From 0 for untouched to 100 for used up, unrounded; quotaText rounds it for display.
   */
  usedPercent: number;
  /** ISO time or the provider's own text. */
  resetsAt: string | null;
}

/** `level` is the plan's name, where the provider tells it. */
export type QuotaResult = { ok: true; tiers: QuotaTier[]; level?: string } | { ok: false; error: string };

const WINDOW_NAMES: Record<Window, string> = { five_hour: '5小时窗口', weekly: '周窗口', monthly: '月窗口' };

interface QuotaService {
  /**
   * Compared with the host of the user's address. The request itself goes to the fixed `url`,
   * whatever path the user's address has.
   */
  domain: string;
  url: string;
  parse(answer: JsonRecord): QuotaResult;
  /** Takes the key without "Bearer ". */
  bareKey?: true;
}

/**
 * `domain` is what the address must belong to and `host` is where the question goes; they differ
 * for bigmodel.cn. The parsers can be named above their definitions because function declarations
 * are hoisted. As constants they would fail here, since SERVICES is built while the module loads.
 */
const zhipu = (domain: string, host: string): QuotaService => ({
  domain,
  url: `https://${host}/api/monitor/usage/quota/limit`,
  parse: parseZhipuQuota,
  bareKey: true,
});
const minimax = (domain: string): QuotaService => ({
  domain,
  url: `https://api.${domain}/v1/api/openplatform/coding_plan/remains`,
  parse: parseMinimaxQuota,
});

/** A key goes to its own vendor only: a relay may have a vendor's name anywhere in its address. */
const SERVICES: readonly QuotaService[] = [
  { domain: 'api.kimi.com', url: 'https://api.kimi.com/coding/v1/usages', parse: parseKimiQuota },
  zhipu('bigmodel.cn', 'open.bigmodel.cn'),
  zhipu('api.z.ai', 'api.z.ai'),
  minimax('minimaxi.com'),
  minimax('minimax.io'),
  { domain: 'opencode.ai', url: 'https://opencode.ai/zen/go/v1/usage', parse: parseOpencodeQuota },
];

interface QuotaQuery {
  request: ModelRequest;
  /** Reads the body of a successful answer. */
  parse(answer: unknown): QuotaResult;
}

/** null: this address has no quota to ask for. */
export function quotaQuery(baseUrl: string, apiKey: string): QuotaQuery | null {
  const service = SERVICES.find(({ domain }) => isHostOf(baseUrl, domain));
  // Without a key there is nothing to log in with, so no request is built either.
  if (!service || !apiKey) return null;
  const login = service.bareKey ? { Authorization: plainKey(apiKey) } : bearer(apiKey);
  return {
    request: { url: service.url, method: 'GET', headers: { Accept: 'application/json', ...login } },
    // A body that is no record ends here, so the parsers can destructure their argument without a
    // check.
    parse: (answer) => (isRecord(answer) ? service.parse(answer) : failed('响应不是有效 JSON')),
  };
}

const failed = (error: string): QuotaResult => ({ ok: false, error });

/**
 * Text passes unchanged, even if it is no date; quotaText then leaves the time out. A number
 * counts as milliseconds since 1970, so 1 becomes 1970-01-01T00:00:00.001Z. Zero, negative numbers
 * and other types become NaN and so null, which also keeps toISOString from throwing on an invalid
 * date.
 */
function resetTime(value: unknown): string | null {
  if (typeof value === 'string') return value || null;
  const date = new Date(typeof value === 'number' && value > 0 ? value : Number.NaN);
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}

/** A window that is given by its limit and what is left of it. */
function remainingTier(window: Window, value: unknown): QuotaTier[] {
  const detail = recordOf(value);
  const limit = readNumber(detail.limit);
  const remaining = readNumber(detail.remaining);
  // A list of none or one, so that callers can spread it or use it in flatMap.
  if (limit === null || remaining === null) return [];
  // A limit of 80 with 70 left gives 10 / 80, so 12.5. More left than the limit counts as 0, and a
  // limit of 0 gives 0 instead of a division by zero.
  const usedPercent = limit > 0 ? (Math.max(limit - remaining, 0) / limit) * 100 : 0;
  return [{ window, usedPercent, resetsAt: resetTime(detail.resetTime) }];
}

/** Older plans still answer with limits and what is left of them. */
function parseKimiQuota({ limits, usage, usages }: JsonRecord): QuotaResult {
  const { limit_5h, limit_7d, limit_month_total } = recordOf(usages);
  const windows = { five_hour: limit_5h, weekly: limit_7d, monthly: limit_month_total };
  // The order of the keys in `windows` becomes the order of the tiers and so of the text. The
  // ratio is a share of 1: 0.075 becomes 7.5 percent.
  const present = Object.entries(windows).flatMap(([window, value]) => {
    const { used_ratio, reset_time } = recordOf(value);
    const ratio = readNumber(used_ratio);
    return ratio === null
      ? []
      : [{ window: window as Window, usedPercent: ratio * 100, resetsAt: resetTime(reset_time) }];
  });
  const older = [
    ...recordsOf<JsonRecord>(limits).flatMap(({ detail }) => remainingTier('five_hour', detail)),
    ...remainingTier('weekly', usage),
  ];
  // The two forms are never mixed: one readable window in `usages` is enough to ignore the older
  // fields.
  const tiers = present.length > 0 ? present : older;
  return tiers.length > 0 ? { ok: true, tiers } : failed('响应格式不认识（未解析到额度窗口）');
}

/** Without a reset time, a window comes first. */
const resetMs = ({ nextResetTime }: JsonRecord): number => Date.parse(resetTime(nextResetTime) ?? '') || 0;

function parseZhipuQuota({ success, msg, data }: JsonRecord): QuotaResult {
  // Only an explicit false is an error; an answer without `success` is read on.
  if (success === false) return failed(`API 错误：${msg || '未知错误'}`);
  if (!isRecord(data)) return failed('响应缺少 data 字段');
  const items = recordsOf<JsonRecord>(data.limits).filter(({ type }) =>
    ['TOKENS_LIMIT', 'CREDIT_LIMIT'].includes(String(type).toUpperCase()),
  );
  // The unit tells the window. The reset time doesn't: late in a week, the week may end before the five hours.
  const byUnit = (unit: number): JsonRecord | undefined => items.find((item) => readNumber(item.unit) === unit);
  // The position tells the window: unit 3 fills the first place, unit 6 the second, undefined
  // where no item has that unit.
  const named = [byUnit(3), byUnit(6)];
  const others = items.filter((item) => !named.includes(item)).sort((a, b) => resetMs(a) - resetMs(b));
  // Items without a known unit fill the empty places, earliest reset first. With one item that
  // resets on Saturday and one without a reset time, the latter becomes the five hours and the
  // former the week. Whatever remains after both places are filled is dropped.
  const windows = named.map((item) => item ?? others.shift());
  const tiers = (['five_hour', 'weekly'] as const).flatMap((window, index) => {
    const item = windows[index];
    if (!item) return [];
    return [{ window, usedPercent: readNumber(item.percentage) ?? 0, resetsAt: resetTime(item.nextResetTime) }];
  });
  // Still a success without any tier: quotaText then says that no window was found, behind the
  // plan's name if there is one.
  return { ok: true, tiers, level: typeof data.level === 'string' ? data.level : '' };
}

function parseMinimaxQuota({ base_resp, model_remains }: JsonRecord): QuotaResult {
  const { status_code: code, status_msg: message } = recordOf(base_resp);
  // A code of 0 and a missing one both pass; 1004 is an error.
  if (readNumber(code)) return failed(`API 错误（code ${code}）：${message || '未知'}`);
  const plan = recordsOf<JsonRecord>(model_remains).find(({ model_name }) => model_name === 'general') ?? {};
  const tier = (window: Window, remaining: unknown, end: unknown): QuotaTier[] => {
    const percent = readNumber(remaining);
    // The service tells what is left, so 30 becomes 70 used. More than 100 left counts as 0 used.
    return percent === null ? [] : [{ window, usedPercent: Math.max(100 - percent, 0), resetsAt: resetTime(end) }];
  };
  // The week counts only while its status reads as 1; without that, its percentage is ignored even
  // if it is there.
  return {
    ok: true,
    tiers: [
      ...tier('five_hour', plan.current_interval_remaining_percent, plan.end_time),
      ...(readNumber(plan.current_weekly_status) === 1
        ? tier('weekly', plan.current_weekly_remaining_percent, plan.current_weekly_end_time)
        : []),
    ],
  };
}

function parseOpencodeQuota({ usage }: JsonRecord): QuotaResult {
  if (!isRecord(usage)) return failed('响应格式不认识（缺少 usage）');
  const windows = { five_hour: usage.rolling, weekly: usage.weekly, monthly: usage.monthly };
  const tiers = Object.entries(windows).flatMap(([window, value]) => {
    const { percent, resetsAt } = recordOf(value);
    const usedPercent = readNumber(percent);
    if (usedPercent === null) return [];
    // A window with nothing used yet is shown without a reset time.
    return [{ window: window as Window, usedPercent, resetsAt: usedPercent > 0 ? resetTime(resetsAt) : null }];
  });
  return tiers.length > 0 ? { ok: true, tiers } : failed('响应格式不认识（无有效窗口）');
}

/** "5小时窗口已用 12.5%，03-07 09:30 重置；周窗口已用 40%" */
export function quotaText({ tiers, level }: Extract<QuotaResult, { ok: true }>): string {
  const parts = tiers.map(({ window, usedPercent, resetsAt }) => {
    // NaN instead of null, because new Date(null) is a valid date in 1970 and would be shown as a
    // reset.
    const reset = new Date(resetsAt ?? Number.NaN);
    const when = Number.isNaN(reset.getTime()) ? '' : `，${timeName(reset.getTime())} 重置`;
    // Number() drops the trailing zero that toFixed leaves: "30.0" becomes 30, while 12.5 stays.
    return `${WINDOW_NAMES[window]}已用 ${Number(usedPercent.toFixed(1))}%${when}`;
  });
  return (level ? `${level}：` : '') + (parts.join('；') || '未解析到额度窗口');
}
