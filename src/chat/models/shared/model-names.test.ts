/*
 * Pins that known spellings become the provider's id, and that names the lookup misses keep their
 * capitals.
 */
import { expect, test } from 'vitest';
import { normalizeModelName } from './model-names';

test.each([
  ['DeepSeek-V4-Pro', 'deepseek-v4-pro'],
  ['deepseek_v4_pro', 'deepseek-v4-pro'],
  ['Qwen Max', 'qwen-max'],
  ['GPT-3.5-Turbo', 'GPT-3.5-Turbo'],
  ['Kimi-K2', 'Kimi-K2'],
])('%s is asked for as %s', (typed, sent) => {
  expect(normalizeModelName(typed)).toBe(sent);
});
