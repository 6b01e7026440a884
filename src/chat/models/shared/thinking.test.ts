/*
 * Pins down which model name and thinking fields `withThinking` gives a call, depending on
 * address, model, preset and protocol.
 */
import { expect, test } from 'vitest';
import { getProvider } from './providers';
import { withThinking } from './thinking';

const DEEPSEEK = 'https://api.deepseek.com';
const on = { thinking: { type: 'enabled' } };
const off = { thinking: { type: 'disabled' } };

// `name` and `fields` are what must come out. The wish in `thinks` doesn't settle it alone:
// `deepseek-reasoner` keeps thinking on though it is false, and the relay's model gets no field at
// all.
test.each<[baseUrl: string, model: string, thinks: boolean, name: string, fields: object]>([
  [DEEPSEEK, 'deepseek-v4-pro', true, 'deepseek-v4-pro', on],
  [DEEPSEEK, 'deepseek-flash', false, 'deepseek-flash', off],
  [DEEPSEEK, 'deepseek-chat', false, 'deepseek-flash', off],
  [`${DEEPSEEK}/v1/`, ' DeepSeek Chat', true, 'deepseek-flash', on],
  [DEEPSEEK, 'deepseek-reasoner', false, 'deepseek-flash', on],
  ['https://relay.example/v1', 'deepseek-reasoner', true, 'deepseek-reasoner', {}],
  [getProvider('qianwen')!.baseUrl, 'qwen3.5-plus', false, 'qwen3.5-plus', { enable_thinking: false }],
  [getProvider('qianwen')!.baseUrl, 'q', true, 'q', { enable_thinking: true, thinking_budget: 4096 }],
  [getProvider('minimax')!.baseUrl, 'MiniMax-M3', true, 'MiniMax-M3', {}],
])('%s is asked for "%s", thinking %s, as it takes it', (baseUrl, model, thinks, name, fields) => {
  const call = withThinking({ endpoint: { baseUrl, apiKey: '', model }, body: {}, thinks });
  expect([call.endpoint.model, call.body]).toEqual([name, fields]);
  // A second pass must change nothing. After the first, `deepseek-reasoner` is called
  // `deepseek-flash`, and its enabled thinking has to survive although that name with `thinks`
  // false otherwise gets it disabled.
  expect(withThinking(call)).toEqual(call);
});

test('a preset tells its provider where the address does not, and the Messages protocol has its own field', () => {
  const endpoint = { baseUrl: 'https://relay.example/anthropic', apiKey: '', model: 'm' };
  // Without `thinks`, thinking counts as not wanted.
  expect(withThinking({ endpoint, body: {}, provider: 'qianwen' }).body).toEqual({ enable_thinking: false });
  expect(withThinking({ endpoint, body: {}, provider: 'qianwen', anthropic: true }).body).toEqual(off);
});
