/*
 * Books calls into a ledger and checks the sums, the entry for each model and the marks for a
 * missing price or usage. The table starts from no ledger; the last test books twice.
 */
import { expect, test } from 'vitest';
import { type BookedCall, bookCall } from './costs';

/**
 * With a million tokens in and none out, the cost equals the input price: 0.15 for gpt-4o-mini.
 * The sonnet row adds 200,000 out at 15, so 3 + 3 = 6.
 */
const call = (model: string, more: Partial<BookedCall> = {}): BookedCall => ({
  model,
  prompt: 1_000_000,
  completion: 0,
  ...more,
});

test.each<[BookedCall, object]>([
  [call('gpt-4o-mini-2024-07-18'), { totalCostUSD: 0.15 }],
  [call('DeepSeek-V4-Flash'), { totalCostUSD: 0 }],
  [call('kimi-k2'), { totalCostUSD: 0.89 }],
  [call('claude-4-sonnet', { completion: 200_000 }), { totalCostUSD: 6, totalTokens: 1_200_000 }],
  [
    call('qwen3', { baseUrl: 'http://192.168.1.5:11434/v1' }),
    { totalCostUSD: 0, byModel: { qwen3: { tokens: 1e6, costUSD: 0 } } },
  ],
  [call('nobody'), { totalCostUSD: 0, byModel: { nobody: { tokens: 1e6, costUSD: 0, priced: false } } }],
  [call(''), { byModel: { unknown: { priced: false } } }],
  [call('gpt-4o', { prompt: 0, usageMissing: true }), { totalTokens: 0, missingUsageEvents: 1, byModel: {} }],
  [call('qwen3', { prompt: 0, usageMissing: true, local: true }), { byModel: { qwen3: { tokens: 0 } } }],
])('%o', (booked, expected) => {
  expect(bookCall(undefined, booked, 5)).toMatchObject({ lastUpdatedAt: 5, ...expected });
});

test('a ledger grows, and a missing price is never forgotten', () => {
  const first = bookCall(undefined, call('nobody'), 1);
  // The local call costs nothing and sets no mark, but the entry is built on the old one, so
  // priced stays false.
  const second = bookCall(first, call('nobody', { local: true }), 2);
  expect(second).toMatchObject({ totalTokens: 2e6, byModel: { nobody: { tokens: 2e6, priced: false } } });
});
