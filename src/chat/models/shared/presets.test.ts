/*
 * Checks how stored presets are cleaned and first created, which model a conversation ends up
 * calling, whether that one thinks, and which provider an address tells. The functions get plain
 * objects, without a store behind them. `main` is a complete main model and `preset` a usable one
 * without a key, which single cases copy and change.
 */
import { expect, test } from 'vitest';
import { isEndpointComplete } from './endpoint';
import { migratePresets, normalizePresets, resolveActiveConfig, resolveThinking } from './presets';
import { inferProviderFromBaseUrl } from './providers';

const main = { baseUrl: 'https://api.deepseek.com', apiKey: 'k', model: 'm' };
/**
 * The spaces belong to the test: the resolved address must come out trimmed.
 */
const preset = { id: 'p', provider: 'ollama', baseUrl: ' http://x ', apiKey: '', model: ' llama ', needsKey: false };

test('a local service needs no key, every other one does', () => {
  // The key is empty in both checks, so only the address can make the difference.
  const endpoint = { apiKey: '', model: 'm' };
  expect(isEndpointComplete({ ...endpoint, baseUrl: 'http://localhost:11434/v1' })).toBe(true);
  expect(isEndpointComplete({ ...endpoint, baseUrl: 'https://api.deepseek.com' })).toBe(false);
});

test('presets of any origin are cleaned, and unusable ones left out', () => {
  // null is no record and the second entry has an empty id, so both go. The third has a blank name
  // and takes its trimmed model as one.
  expect(normalizePresets([null, { id: '' }, { id: 'a', name: ' ', model: ' m ' }])).toMatchObject([
    { id: 'a', name: 'm', model: 'm', provider: 'custom', needsKey: true, isSeed: false },
  ]);
  expect(normalizePresets({})).toEqual([]);
});

// An empty list and null are different results: [] is to be written and settles the matter, null
// writes nothing.
test.each([
  ['a list is there already', [], main, null],
  ['nothing is set', undefined, {}, []],
  ['half of the main model is set', null, { apiKey: 'k' }, null],
])('the first list of presets when %s', (_name, existing, config, result) => {
  expect(migratePresets(existing, config, new Date())).toEqual(result);
});

test('a conversation runs on its preset, or on the main model when that is gone or incomplete', () => {
  expect(resolveActiveConfig(main, [preset], 'p')).toMatchObject({ source: 'preset', baseUrl: 'http://x' });
  // The same preset with its empty key becomes incomplete as soon as it needs one.
  expect(resolveActiveConfig(main, [{ ...preset, needsKey: true }], 'p')).toMatchObject({ source: 'main', ...main });
  expect(resolveActiveConfig(main, [], 'gone')).toMatchObject({ source: 'main' });
});

test('thinking follows the conversation, then the general setting, where the provider can', () => {
  // The main model carries no provider, so thinking is found through its deepseek.com address.
  const active = resolveActiveConfig(main, [], null);
  expect(resolveThinking(active, { thinkingDefault: true }, null)).toMatchObject({ supported: true });
  expect(resolveThinking(active, { thinkingDefault: true }, false)).toMatchObject({ enabled: false });
  // Even the conversation's own yes does not help, because the preset's provider has no thinking
  // parameter.
  expect(resolveThinking(resolveActiveConfig(main, [preset], 'p'), {}, true)).toMatchObject({ supported: false });
});

// The plan's path must win over the bare host, which would tell 'doubao'. The first address also
// has a leading space and capitals.
test.each([
  [' HTTPS://ark.cn-beijing.volces.com/api/plan/v3', 'ark_codingplan'],
  ['https://ark.cn-beijing.volces.com/api/v3', 'doubao'],
  ['https://api.kimi.com/coding/v1', 'kimi_coding'],
  ['https://relay.example/v1', ''],
])('%s is recognised', (address, provider) => {
  expect(inferProviderFromBaseUrl(address)).toBe(provider);
});
