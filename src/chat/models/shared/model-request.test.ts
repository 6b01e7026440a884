/*
 * Builds requests from small endpoints and looks at the address, headers and body that would go
 * out; nothing is sent. Several cases put one endpoint through more than one builder, since each
 * derives its address or login from the same typed settings. Bodies are parsed back from JSON, so
 * the order of fields doesn't matter.
 */
import { expect, test } from 'vitest';
import { listRequest, modelRequest, urlOf, withoutAnthropic } from './model-request';

test.each([
  ['https://api.deepseek.com', { max_tokens: 5, temperature: 0.7 }],
  ['https://api.openai.com/v1/', { max_completion_tokens: 5 }],
])('%s gets the fields that it takes', (baseUrl, fields) => {
  const { url, body } = modelRequest({
    endpoint: { baseUrl, apiKey: 'k', model: 'm' },
    body: { max_tokens: 5, temperature: 0.7 },
  });
  expect(url).toMatch(/(com|v1)\/chat\/completions$/);
  expect(JSON.parse(body!)).toEqual({ model: 'm', ...fields });
});

// For the relay only "/anthropic" is cut out and a "/v1" behind it stays; a provider with a
// documented address of its own can differ in the whole path.
test.each([
  ['https://open.bigmodel.cn/api/anthropic', 'https://open.bigmodel.cn/api/paas/v4'],
  ['https://api.deepseek.com/anthropic/', 'https://api.deepseek.com'],
  ['https://api.minimaxi.com/anthropic/v1', 'https://api.minimaxi.com/v1'],
  ['https://api.z.ai/api/anthropic', 'https://api.z.ai/api/paas/v4'],
  ['https://relay.test/anthropic', 'https://relay.test'],
  ['https://relay.test/anthropic/v1', 'https://relay.test/v1'],
])('%s speaks both protocols, each at its documented address', (baseUrl, other) => {
  const endpoint = { baseUrl, apiKey: 'k', model: 'm' };
  expect(urlOf({ endpoint, anthropic: true })).toMatch(/^https:\/\/[^/]+(?:\/api)?\/anthropic\/v1\/messages$/);
  expect(urlOf({ endpoint: withoutAnthropic(endpoint) })).toBe(`${other}/chat/completions`);
});

test.each([
  ['https://relay.test/v4/chat/completions', 'https://relay.test/v4/chat/completions'],
  ['https://relay.test/v1/chat/completions/', 'https://relay.test/v1/chat/completions'],
  ['https://relay.test/anthropic/v1/messages', 'https://relay.test/anthropic/v1/messages'],
])('%s may be typed for the address of the service', (baseUrl, asked) => {
  const endpoint = { baseUrl, apiKey: 'k', model: 'm' };
  expect(urlOf({ endpoint, anthropic: baseUrl.includes('anthropic') })).toBe(asked);
  // The list lies below the Chat Completions base even where a Messages address was typed:
  // /anthropic/v1/messages leads to /v1/models.
  expect(listRequest(endpoint).url).toMatch(/test\/v\d\/models$/);
});

test.each(['sk-a\u200b', '\ufeffsk－a\n', 'Bearer sk-a'])(
  'a key copied with signs that no header takes is sent without them: %j',
  (apiKey) => {
    const endpoint = { baseUrl: 'https://relay.test', apiKey, model: 'm' };
    const headers = [false, true].map((anthropic) => modelRequest({ endpoint, anthropic, body: {} }).headers);
    // NFKC has to run before the filter: it turns the full-width hyphen into a plain one, which
    // would otherwise be dropped and leave "ska".
    expect(headers).toMatchObject([{ Authorization: 'Bearer sk-a' }, { 'x-api-key': 'sk-a' }]);
  },
);

test('half an emoji is sent as a sign that every service reads; what only looks like one stays', () => {
  const texts = ['😀'.slice(0, 1), '😀'.slice(1), '😀', 'C:\\ud83d', '\\\\ud83d', '"\ud83d"'];
  const { body } = modelRequest({
    endpoint: { baseUrl: 'https://relay.test', apiKey: '', model: 'm' },
    body: { texts },
  });
  expect(JSON.parse(body!).texts).toEqual(['\uFFFD', '\uFFFD', '😀', 'C:\\ud83d', '\\\\ud83d', '"\uFFFD"']);
});
