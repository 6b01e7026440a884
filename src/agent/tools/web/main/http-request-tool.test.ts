import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { brotliCompressSync, deflateRawSync, deflateSync, gzipSync } from 'node:zlib';
import { beforeAll, expect, test } from 'vitest';
import { INNER_ADDRESSES, startWeb, type TestWeb } from '../../../../../testing/servers/web';
import type { ToolContext } from '../../main/context';
import { HttpRequestTool } from './http-request-tool';

const LIMIT = 10 * 1024 * 1024;
let web: TestWeb;
beforeAll(async () => {
  web = await startWeb({
    async 'api.example/echo'(request, response) {
      const { authorization, 'content-type': type } = request.headers;
      response.end(
        JSON.stringify({ method: request.method, url: request.url, authorization, type, body: await text(request) }),
      );
    },
    'api.example/moved': (_request, response) => response.writeHead(302, { location: 'http://127.0.0.1/' }).end(),
    'api.example/text': '{不是 JSON',
    'api.example/chinese': '好'.repeat(3000),
    // "上海" in GBK, and a text that was cut within its last character.
    'api.example/gbk': (_request, response) =>
      response
        .setHeader('Content-Type', 'application/json; charset=GBK')
        .end(Buffer.from('{"city":"\xc9\xcf\xba\xa3"}', 'latin1')),
    'api.example/cut': (_request, response) =>
      response.end(Buffer.concat([Buffer.from('{"title":"今天下'), Buffer.from([0xe9, 0x9b]), Buffer.from('"}')])),
    'api.example/full': 'x'.repeat(LIMIT),
    'api.example/fuller': 'x'.repeat(LIMIT + 1),
    'api.example/order': '{"order_id":1234567890123456789,"sum":1.50}',
    'api.example/picture': Buffer.from([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 0, 1, 2, 3]),
    ...Object.fromEntries(
      [gzipSync, deflateSync, deflateRawSync, brotliCompressSync].map((compress, i) => [
        `api.example/compressed${i}`,
        (_request: IncomingMessage, response: ServerResponse) =>
          response
            .setHeader('Content-Encoding', ['gzip', 'deflate', 'deflate', 'br'][i]!)
            .end(compress('{"city":"上海"}')),
      ]),
    ),
    'api.example/bomb': (_request, response) =>
      response.setHeader('Content-Encoding', 'gzip').end(gzipSync('x'.repeat(LIMIT + 1))),
    'api.example/silent': () => {},
    'api.example/broken': (_request, response) =>
      response.writeHead(200, { 'content-length': 9 }).write('x', () => response.destroy()),
  });
});

const ask = (args: object, abortSignal?: AbortSignal) =>
  new HttpRequestTool(web.network).call({ ...args }, { abortSignal } as ToolContext);
const api = (path: string): string => `http://api.example/${path}`;

test.each([
  [{ url: 'http://me:pass@api.example/echo?a=1#part' }, { method: 'GET', url: '/echo?a=1', body: '' }],
  [
    { method: 'POST', body: '{"a":1}' },
    { method: 'POST', type: 'application/json', body: '{"a":1}' },
  ],
  [
    { method: 'PUT', body: 'a=1', body_type: 'form' },
    { type: 'application/x-www-form-urlencoded', body: 'a=1' },
  ],
  [{ method: 'PATCH', body: 'a', headers: { 'CONTENT-TYPE': 'text/csv' } }, { type: 'text/csv' }],
  [{ method: 'PATCH', body: 'a', headers: { 'content-type': '' } }, { type: 'application/json' }],
  [
    { method: 'DELETE', body: '{"ids":["甲"]}' },
    { method: 'DELETE', type: 'application/json', body: '{"ids":["甲"]}' },
  ],
  [
    { body: 'a', body_type: 'text' },
    { method: 'GET', type: 'text/plain', body: '' },
  ],
])('%j', async (args, body) => {
  const result = await ask({ url: api('echo'), ...args });
  expect(result).toMatchObject({ success: true, status: 200, is_json: true, body });
  expect(result.body).not.toHaveProperty('authorization');
});

test.each([
  ['moved', { success: true, status: 302, headers: { location: 'http://127.0.0.1/' } }],
  ['nowhere', { success: false, status: 404, message: 'GET http://api.example/nowhere → 404 Not Found' }],
  ['text', { is_json: false, body: '{不是 JSON' }],
  ['gbk', { body: { city: '上海' } }],
  ['cut', { body: { title: '今天下\ufffd' } }],
  ['chinese', { size: 3000, size_human: '2.93 KB' }],
  ['full', { size_human: '10 MB' }],
  ['order', { is_json: true, body: '{\n  "order_id": 1234567890123456789,\n  "sum": 1.50\n}' }],
  ['picture', { is_json: false, size: 12, body: expect.stringMatching(/^（image\/png，不是文字/) }],
  ['compressed0', { body: { city: '上海' } }],
  ['compressed1', { body: { city: '上海' } }],
  ['compressed2', { body: { city: '上海' } }],
  ['compressed3', { body: { city: '上海' } }],
])('%s is an answer', async (path, expected) => {
  const result = await ask({ url: api(path) });
  expect(result).toMatchObject(expected);
  expect(result).not.toHaveProperty('error');
});

test.each([
  [{ url: 'no address' }, '无效的 URL: no address'],
  [{ url: api('fuller') }, '响应过大已中止（超过 10MB 上限）: GET http://api.example/fuller'],
  [{ url: api('bomb') }, '响应过大已中止（超过 10MB 上限）: GET http://api.example/bomb'],
  [{ url: api('silent'), timeout: 1 }, '请求超时（1000ms）: GET http://api.example/silent'],
  [{ url: api('broken') }, '请求失败: aborted (GET http://api.example/broken)'],
  [
    { url: 'http://turns.example/' },
    'Access denied: turns.example resolves to internal/local address 127.0.0.1 (SSRF protection)',
  ],
])('%j fails', async (args, error) => {
  expect(await ask(args)).toMatchObject({ success: false, error });
});

test('a request ends with its task', async () => {
  const stop = new AbortController();
  const answer = ask({ url: api('silent') }, stop.signal);
  await expect.poll(() => web.asked.at(-1)).toBe('GET api.example/silent');
  stop.abort();
  expect(await answer).toMatchObject({ success: false });
});

test.each(INNER_ADDRESSES)('%s is refused', async (url) => {
  expect(await ask({ url })).toMatchObject({ success: false, error: expect.stringContaining('(SSRF protection)') });
});
