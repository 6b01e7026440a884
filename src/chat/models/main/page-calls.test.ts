/*
 * Runs `modelFetch` and `PageCalls` together against a real local HTTP server. A stubbed
 * `lorwen.ipc` joins the two, so a request goes from the page's side through `ask` to the server,
 * and the reply comes back through `read`. The tests share `stored`, `paths` and `answer`, which
 * are reset before each test and then changed to suit it. Some tests put the same server to
 * `askService` as well, since settings have to cope with the same replies.
 */
import { createServer, type ServerResponse } from 'node:http';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { listen } from '../../../../testing/servers/listen';
import { Listeners } from '../../../base/data/shared/listeners';
import { nodeFetch } from '../../../base/net/main/node-fetch';
import type { HostWindow } from '../../../shell/host/main/host';
import { askService } from './ask-service';
import { PageCalls } from './page-calls';

/**
 * Paths in the order in which requests arrived; a request that was turned away before it left must
 * be missing here.
 */
const paths: string[] = [];
let answer: (response: ServerResponse) => void;
const server = createServer(({ url = '' }, response) => {
  paths.push(url);
  answer(response);
});
const address = `http://127.0.0.1:${await listen(server)}`;
const endpoint = { baseUrl: `${address}/v1`, apiKey: 'k', model: 'm' };

const stored: Record<string, unknown> = {};
const leaving = new Listeners<[]>();
/**
 * Ignores the event's name, so one emit stands for any event that ends a page.
 */
const page = { on: (_event: string, listener: () => void) => leaving.add(listener) } as unknown as HostWindow;
/**
 * Looks into `stored` at each read, so a test can change the models between two calls.
 */
const calls = new PageCalls({ read: (key: string) => (stored[key] ?? null) as never }, nodeFetch as typeof fetch);
vi.stubGlobal('lorwen', {
  ipc: {
    invoke: async (channel: string, id: string, question: never) =>
      channel === 'model-ask' ? calls.ask(page, id, question) : calls.read(id),
    send: (_channel: string, id: string) => calls.stop(id),
  },
});
/**
 * Loaded only after the stub is in place; a static import would be evaluated before it.
 */
const { modelFetch } = await import('../page/model-fetch');

beforeEach(() => {
  paths.length = 0;
  answer = (response) => response.end('{}');
  Object.assign(stored, { aiConfig: endpoint, aiUtilityModel: null });
});
afterAll(() => server.close());

/**
 * The defaults match what is built from the stored endpoint. `PageCalls` compares address and
 * headers, so a change to either has the request refused.
 */
const ask = (url = `${endpoint.baseUrl}/chat/completions`, key = 'k', signal?: AbortSignal): Promise<Response> =>
  modelFetch(url, {
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${key}` },
    body: '{}',
    signal,
  });

test.each(['the user', 'the page’s end'])('a reply is heard while it comes, until %s ends it', async (who) => {
  // The server never ends this response, so `closed` resolves only when the connection is dropped
  // from the other side.
  const closed = new Promise<void>((done) => {
    answer = (response) => {
      // The sign is cut between its bytes.
      for (const bytes of [[0xe6, 0x97], [0xa9]]) response.write(Uint8Array.from(bytes));
      response.on('close', done);
    };
  });
  const stop = new AbortController();
  const reply = (await ask(undefined, undefined, stop.signal)).body!.pipeThrough(new TextDecoderStream()).getReader();
  // The decoder holds back the first two bytes until the third has come, so the first piece is the
  // whole sign.
  expect((await reply.read()).value).toBe('早');
  // Already waiting when the end comes, which is how a reader usually meets a stop.
  const next = reply.read();
  if (who === 'the user') stop.abort('停止');
  else leaving.emit();
  // The reason given to `abort` must reach the reader unchanged.
  if (who === 'the user') await expect(next).rejects.toBe('停止');
  await closed;
});

test('a page reaches the stored models with their own keys, and nobody else', async () => {
  // Background work asks without the `/anthropic` part, so this base address is reached at
  // `/small/chat/completions`.
  stored.aiUtilityModel = { baseUrl: `${address}/small/anthropic`, apiKey: 'other', model: 's' };
  expect((await ask()).status).toBe(200);
  expect((await ask(`${address}/small/chat/completions`, 'other')).status).toBe(200);
  const names = await modelFetch(`${endpoint.baseUrl}/models`, { headers: { Authorization: 'Bearer k' } });
  expect(await names.text()).toBe('{}');
  // Each pair is wrong in one respect: the first has a stored key but a foreign address, the
  // second a stored address with another model's key.
  for (const [url, key] of [
    [`${address}/admin`, 'k'],
    [`${endpoint.baseUrl}/chat/completions`, 'other'],
  ])
    await expect(ask(url, key)).rejects.toThrow(TypeError);

  // The question mark would turn whatever is appended into a query, so `/admin?/chat/completions`
  // would really ask `/admin`. Both `PageCalls` and `askService` must refuse such a base address.
  const elsewhere = `${address}/admin?`;
  stored.aiConfig = { ...endpoint, baseUrl: elsewhere };
  await expect(ask(`${elsewhere}/chat/completions`)).rejects.toThrow(TypeError);
  const question = { about: 'names', endpoint: { ...endpoint, baseUrl: elsewhere } } as const;
  expect(await askService(question, nodeFetch as typeof fetch)).toEqual({ silence: 'address' });
  // Only the three permitted requests came through; none of the refused ones touched the server.
  expect(paths).toEqual(['/v1/chat/completions', '/small/chat/completions', '/v1/models']);
});

test('a model that was stored right before is reached, too', async () => {
  stored.aiConfig = null;
  // Runs once the current code yields, when `ask()` has already been called. The call passes only
  // if the store isn't read synchronously.
  queueMicrotask(() => Object.assign(stored, { aiConfig: endpoint }));
  expect((await ask()).status).toBe(200);
});

test('a redirect leads a page nowhere', async () => {
  // Had either side followed the redirect, `/admin` would show up in `paths` below.
  answer = (response) => response.writeHead(307, { location: '/admin' }).end();
  expect((await ask()).status).toBe(307);
  const answered = await askService({ about: 'names', endpoint }, nodeFetch as typeof fetch);
  expect(answered).toEqual({ status: 307, body: '' });
  expect(paths).toEqual(['/v1/chat/completions', '/v1/models']);
});

test('a refusal in a Chinese encoding is read by pages and settings', async () => {
  // These bytes aren't valid UTF-8. As the status isn't a success, `PageCalls.ask` reads the whole
  // body with `textOf` and hands it on as a new response.
  answer = (response) => response.writeHead(403).end(Uint8Array.from([0xd3, 0xe0, 0xb6, 0xee, 0xb2, 0xbb, 0xd7, 0xe3]));
  expect(await (await ask()).text()).toBe('余额不足');
  const answered = await askService({ about: 'model', endpoint }, nodeFetch as typeof fetch);
  expect(answered).toEqual({ status: 403, body: '余额不足' });
});

test('a connection that breaks is told as one', async () => {
  answer = (response) => {
    response.write('半');
    // Waits a turn so that the head and the first piece can leave; `ask()` then succeeds and it is
    // reading the text that fails.
    setImmediate(() => response.destroy());
  };
  await expect((await ask()).text()).rejects.toThrow(TypeError);
});
