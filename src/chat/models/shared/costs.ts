import type { CostLedger, Ms } from '../../../shell/store/shared/records';
import { isLocalBaseUrl } from './address';

/** US dollars for a million tokens, those that go in and those that come out. The first pattern that fits counts. */
const PRICES: readonly (readonly [model: RegExp, input: number, output: number])[] = [
  [/^(?:kimi-for-coding|ark-code-latest|tc-code-latest|deepseek-v4-flash)$/i, 0, 0],
  [/claude[\w-]*opus/i, 15, 75],
  [/claude[\w-]*sonnet/i, 3, 15],
  [/claude[\w-]*haiku/i, 0.25, 1.25],
  [/gpt-4o-mini/i, 0.15, 0.6],
  [/gpt-4o/i, 2.5, 10],
  [/gpt-4/i, 30, 60],
  [/deepseek[\w.-]*flash/i, 0.15, 0.6],
  [/deepseek[\w.-]*v4[\w.-]*pro/i, 0.66, 1.98],
  [/deepseek/i, 0.27, 1.1],
  [/qwen|tongyi/i, 0.4, 1.2],
  [/glm/i, 0.6, 2.2],
  [/kimi/i, 0.89, 3.71],
  [/minimax/i, 0.3, 1.2],
  [/step-?5/i, 1, 2.7],
  [/mimo[\w.-]*ultraspeed/i, 4.35, 8.7],
  [/mimo[\w.-]*flash/i, 0.14, 0.28],
  [/mimo/i, 0.435, 0.87],
  [/grok[\w.-]*fast/i, 0.2, 0.5],
  [/grok/i, 2, 6],
  [/gemini/i, 1.25, 5],
];
const MILLION = 1_000_000;

export interface BookedCall {
  /** "" where nobody knows it. */
  model: string;
  prompt: number;
  completion: number;
  baseUrl?: string;
  /** It went to a model on this computer. */
  local?: boolean;
  /** The service told no usage. */
  usageMissing?: boolean;
}

/** The ledger with one call more. Local calls cost nothing; a model without a price is marked, so that nobody trusts the sum. */
export function bookCall(ledger: CostLedger | undefined, call: BookedCall, now: Ms): CostLedger {
  const { totalCostUSD = 0, totalTokens = 0, byModel = {}, ...more } = ledger ?? {};
  const { model, prompt = 0, completion = 0 } = call;
  const booked: CostLedger = { ...more, totalCostUSD, totalTokens, byModel, lastUpdatedAt: now };
  const isLocal = call.local === true || isLocalBaseUrl(call.baseUrl ?? '');
  const tokens = prompt + completion;
  if (!isLocal && tokens === 0)
    return call.usageMissing ? { ...booked, missingUsageEvents: (booked.missingUsageEvents ?? 0) + 1 } : booked;
  const price = PRICES.find(([pattern]) => pattern.test(model));
  const cost = isLocal || !price ? 0 : (prompt * price[1] + completion * price[2]) / MILLION;
  const name = model || 'unknown';
  const known = byModel[name] ?? { tokens: 0, costUSD: 0 };
  const entry = { ...known, tokens: known.tokens + tokens, costUSD: known.costUSD + cost };
  if (!isLocal && !price) entry.priced = false;
  return {
    ...booked,
    totalCostUSD: totalCostUSD + cost,
    totalTokens: totalTokens + tokens,
    byModel: { ...byModel, [name]: entry },
  };
}
