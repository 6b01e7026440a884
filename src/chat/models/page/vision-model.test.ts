/*
 * Sends describeImages to a test model server and checks two sides of it: the path, roles and body
 * that leave, read back from server.requests, and the value that comes back. A test queues its
 * answer with server.answer before it calls, and the server lives for the whole run. How the
 * vision endpoint is put together from two configurations is tested apart, without a request.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { type Answer, startModelServer } from '../../../../testing/servers/chat-model';
import '../../../shell/ui/page/images';
import { resolveVisionConfig } from '../shared/endpoint';
import { describeImages, isVisionConfigComplete } from './vision-model';

// The client gets the plain fetch of the test run. vitest moves this call above the imports, so it
// holds by the time vision-model is loaded.
vi.mock('./model-fetch', () => ({ modelFetch: fetch }));

const server = await startModelServer();
// The protocol test reads the first two entries, which leftovers of an earlier test would shift.
beforeEach(() => {
  server.requests.length = 0;
});
afterAll(() => server.close());

const picture = { dataUrl: 'data:image/png;base64,iVBORw0KGgo=' };
/**
 * The path decides the protocol: "" is asked as chat completions, "/anthropic/v1" as Anthropic
 * messages.
 */
const describe = (path = '', images = [picture], options = {}) =>
  describeImages({ baseUrl: `${server.url}${path}`, apiKey: 'k', model: 'm' }, images, options);

test('each field that the vision model lacks comes from the main one, all of them when it is off', () => {
  const main = { baseUrl: 'https://main.test', apiKey: 'main', model: 'text' };
  const vision = { model: ' eyes ', apiKey: ' ' };
  // The key " " trims to "" and so counts as lacking. The main key may step in because the address
  // is the main one, too.
  expect(resolveVisionConfig(main, vision)).toEqual({ ...main, model: 'eyes', source: 'vision' });
  expect(resolveVisionConfig(main, { ...vision, enabled: false })).toEqual({ ...main, source: 'main' });
  expect(isVisionConfigComplete(resolveVisionConfig())).toBe(false);
});

test('pictures travel as each protocol wants them', async () => {
  server.answer({ status: 200, body: { choices: [{ message: { content: ' 一只猫 ' } }] } });
  expect(await describe()).toEqual({ ok: true, text: '一只猫' });
  server.answer({
    status: 200,
    body: {
      content: [
        { type: 'text', text: '两只' },
        { type: 'text', text: '猫' },
      ],
    },
  });
  // The text blocks of one answer are joined with nothing between them.
  expect(await describe('/anthropic/v1', [picture, picture])).toEqual({ ok: true, text: '两只猫' });

  const [completions, messages] = server.requests;
  expect(completions?.path).toBe('/chat/completions');
  // The role goes as a system message here; the Anthropic branch sends the user's question alone.
  expect(completions?.body.messages.map(({ role }) => role)).toEqual(['system', 'user']);
  expect(messages?.path).toBe('/anthropic/v1/messages');
  expect(JSON.stringify(messages?.body)).toContain('共有 2 张图片');
});

test.each<[string, Answer, object]>([
  [
    'a refusal',
    { status: 401, body: { error: { message: 'Incorrect API key provided', type: 'invalid_request_error' } } },
    { status: 401, error: 'Key 不对：看看有没有复制完整，是不是这家的 Key' },
  ],
  ['no words', { status: 200, body: { choices: [{ message: { content: ' ' } }] } }, { error: '图片识别未返回内容' }],
  ['silence', { silent: true }, { error: '图片识别请求已取消或超时' }],
])('%s is told as one', async (_name, answer, failure) => {
  server.answer(answer);
  // Silence has to run into the limit, so it gets 200 ms; the others get 10 seconds, so that a
  // slow run isn't taken for silence.
  expect(await describe('', [picture], { timeoutMs: 'silent' in answer ? 200 : 10_000 })).toEqual({
    ok: false,
    ...failure,
  });
});

test('a service that can’t be reached is told in plain words', async () => {
  const failure = { ok: false, error: '连不上模型服务，请检查网络和接口地址' };
  // Without an answer there is no status, and toEqual would show one. The words are those that
  // failureReason has for a TypeError.
  expect(await describeImages({ baseUrl: 'http://localhost:9', apiKey: 'k', model: 'm' }, [picture])).toEqual(failure);
});
