/*
 * Runs `callUtilityModel` against a scripted model server and checks both what was sent and the
 * result, then checks the address and configuration helpers on their own. The tests share one
 * server, and `ask` replaces its script and empties its request log before each call, so calls
 * have to follow one another.
 */
import { afterAll, expect, test } from 'vitest';
import { type Script, startModelServer } from '../../../../testing/servers/chat-model';
import { isLocalBaseUrl } from '../shared/address';
import { callUtilityModel, loadUtilityModelConfig, type UtilityCallOptions } from './utility-model';

const server = await startModelServer();
afterAll(() => server.close());

async function ask(script: Script[], options: Partial<UtilityCallOptions> = {}, utilityModel: object | null = null) {
  server.answer(...script);
  // Emptied in place: `sent` is this same array each time, so a test has to look at it before
  // asking again.
  server.requests.length = 0;
  // The `/anthropic/` ending and the loose spelling of the name are there to be changed: the
  // request goes to `/chat/completions` and names `deepseek-v4-pro`.
  const config = { baseUrl: `${server.url}/anthropic/`, apiKey: 'key', model: 'DeepSeekV4Pro', utilityModel };
  const result = await callUtilityModel(config, [{ role: 'user', content: '总结' }], { fetch, ...options });
  return { result, sent: server.requests };
}

test('one question goes to the utility model, or to the main one until that is set up', async () => {
  const usage = { prompt_tokens: 10, completion_tokens: 5 };
  const main = await ask([{ text: ['好'], usage }]);
  expect(main.result).toEqual({
    ok: true,
    text: '好',
    model: 'deepseek-v4-pro',
    source: 'main',
    status: 200,
    error: '',
    local: true,
    usage: { prompt: 10, completion: 5, total: 15 },
  });
  expect(main.sent.map(({ path, headers }) => [path, headers.authorization])).toEqual([
    ['/chat/completions', 'Bearer key'],
  ]);
  expect(main.sent[0]!.body).toEqual({
    model: 'deepseek-v4-pro',
    temperature: 0,
    max_tokens: 1000,
    messages: [{ role: 'user', content: '总结' }],
  });
  // A local address is complete without a key, and then no Authorization header is sent. The
  // spaces around the address are trimmed.
  const own = await ask([{ text: ['好'] }], {}, { baseUrl: ` ${server.url} `, apiKey: '', model: 'small' });
  expect([own.result.source, own.sent[0]!.headers.authorization]).toEqual(['utility', undefined]);
  // Elsewhere an empty key leaves the utility model incomplete, so the main one is asked.
  const half = await ask([{ text: ['好'] }], {}, { baseUrl: 'https://models.example', apiKey: '', model: 'small' });
  expect(half.result.source).toBe('main');
});

test('thoughts are a text only when nothing else came, and never when they were cut off', async () => {
  const thinking = await ask([{ thinking: ['想', '法'] }]);
  expect([thinking.result.ok, thinking.result.text]).toEqual([true, '想法']);
  const cut = { thinking: ['想'], stopReason: 'length' };
  // Thoughts that hit the limit of 1000 tokens are dropped and the question is asked once more
  // with 16,384.
  const again = await ask([cut, { text: ['好'] }]);
  expect([again.result.text, again.sent.map(({ body }) => body.max_tokens)]).toEqual(['好', [1000, 16_384]]);
  // When the second reply is cut off too, its text isn't passed off as an answer: `text` stays
  // empty and the part is found in `soFar`.
  const half = { text: ['好'], stopReason: 'length' };
  expect((await ask([cut, half])).result).toMatchObject({ ok: false, text: '', soFar: '好' });
});

// Each row gives a name, the server's script, the options and the expected fields. The limit of
// 200 ms is reported as 0 seconds because it is rounded to whole seconds.
test.each<[string, Script, Partial<UtilityCallOptions>, object]>([
  ['a refusal', { status: 429, body: 'slow down' }, {}, { status: 429, error: 'HTTP 429: slow down' }],
  ['an empty reply', { text: [] }, {}, { status: 200, error: 'API 返回内容为空' }],
  ['a cancelled task', { silent: true }, { signal: AbortSignal.abort() }, { error: '请求中止（任务已取消）' }],
  ['a body that never ends', { lines: ['data: {}', 60_000] }, { timeoutMs: 200 }, { error: '请求中止（0 秒未返回）' }],
])('%s is an answer, too', async (_name, script, options, outcome) => {
  // A null status is the expectation unless the row names one, as no answer came from a cancelled
  // or late call.
  expect((await ask([script], options)).result).toMatchObject({ ok: false, text: '', status: null, ...outcome });
});

// The host has to be local as a whole: `localhost.example` merely begins like one.
test.each([
  ['http://127.0.0.1:11434/v1', true],
  ['http://localhost', true],
  ['http://[::1]:8080/v1', true],
  ['http://10.0.0.5:1234/v1', true],
  ['https://localhost.example/v1', false],
  ['https://models.example:443/v1', false],
])('%s costs nothing: %s', (address, isLocal) => {
  expect(isLocalBaseUrl(address)).toBe(isLocal);
});

test('only a complete utility model counts', () => {
  // Gives back the same value for whichever key is read.
  const load = (value: unknown) => loadUtilityModelConfig({ read: () => value } as never);
  // Spaces are trimmed and the unknown field `x` is dropped.
  expect(load({ baseUrl: ' https://a.example ', apiKey: 'k', model: 'm', x: 1 })).toEqual({
    baseUrl: 'https://a.example',
    apiKey: 'k',
    model: 'm',
  });
  // Both give null; unlike `resolveModelConfig`, this never falls back to the main model.
  expect([load({ baseUrl: 'https://a.example', apiKey: '', model: 'm' }), load(null)]).toEqual([null, null]);
});
