/*
 * A real McpClient talks to a small local web server whose handler each test writes itself, so
 * that streams, sessions, refusals and redirects pass through real requests. `connect` starts both
 * and notes how to end them, and `afterEach` runs these ends even when a connection was refused. A
 * handler falls back on `answer` for whatever its test doesn't care about.
 */
import type { ServerResponse } from 'node:http';
import { afterEach, expect, test } from 'vitest';
import { freePort } from '../../../../testing/free-port';
import { type Asked, answer, type Handler, json, resultOf, startWebServer } from '../../../../testing/servers/mcp';
import { McpClient } from './mcp-client';

const log = { info() {}, warn() {}, error() {} } as never;
const ends: (() => Promise<unknown>)[] = [];
// `splice(0)` empties the list while handing it over, so no end runs again after a later test. The
// client goes before its server, in the order they were pushed.
afterEach(async () => {
  for (const end of ends.splice(0)) await end();
});

async function connect(handle: Handler, options: object = {}) {
  const server = await startWebServer(handle);
  const client = new McpClient({ name: 'web', url: `${server.url}/mcp`, timeout: 20_000, fetch, log, ...options });
  // Noted before connecting, since several tests expect `connect` to reject and would otherwise
  // leave the server running.
  ends.push(() => client.disconnect(), server.close);
  await client.connect();
  return { server, client };
}

const stream = (response: ServerResponse): ServerResponse =>
  response.writeHead(200, { 'Content-Type': 'text/event-stream' });
/**
 * The empty line at the end completes the event; without it the parser would go on waiting.
 */
const eventOf = (message: object, lines = ''): string =>
  `${lines}data: ${JSON.stringify({ jsonrpc: '2.0', ...message })}\n\n`;
const isCall = ({ message }: Asked): boolean => message.method === 'tools/call';

test('an answer goes on where its stream broke off, and the call is sent once', async () => {
  let called: number | undefined;
  const { server, client } = await connect((asked, response) => {
    // This stream is left open with only a comment in it, so connecting must not wait for its end.
    if (asked.message.method === 'notifications/initialized') return stream(response).write(': nothing to say\n');
    if (asked.method === 'GET') {
      // Only a GET that names event 7 as the last one seen gets the answer; others are refused.
      if (asked.headers['last-event-id'] !== '7') return json(response, {}, 400);
      return stream(response).end(eventOf({ id: called, result: { content: [] } }));
    }
    if (!isCall(asked)) return answer(asked, response);
    called = asked.message.id;
    // The stream ends after an event that has an id but no data, so the call is still unanswered.
    // `retry: 1` keeps the wait before the next GET at a millisecond.
    return stream(response).end('retry: 1\nid: 7\ndata:\n\n');
  });
  expect(await client.callTool('echo', {})).toEqual({ content: [] });
  expect(server.count('tools/call')).toBe(1);
  expect(server.requests.at(-1)!.headers['mcp-protocol-version']).toBe('2025-11-25');
});

test.each([
  ['404', 404, 'gone'],
  ['a 400 about the session', 400, 'No valid session ID provided'],
])('a server that was started anew takes the call after %s', async (_name, status, text) => {
  let session = 1;
  const { server, client } = await connect((asked, response) => {
    const headers = { 'Mcp-Session-Id': `${session}` };
    // `initialize` passes under whatever session, and its answer carries the current id; other
    // requests need that id already.
    const isKnown = asked.message.method === 'initialize' || asked.headers['mcp-session-id'] === `${session}`;
    return isKnown ? answer(asked, response, headers) : json(response, { error: text }, status);
  });
  // From here on the client's session 1 is unknown, as after a restart.
  session = 2;
  // Both calls are refused at about the same time and have to share one new session: one
  // `initialize` from connecting and one from here make the two counted below.
  const calls = [1, 2].map((n) => client.callTool('echo', { n }));
  expect(await Promise.all(calls)).toMatchObject([
    { content: [{ text: '{"n":1}' }] },
    { content: [{ text: '{"n":2}' }] },
  ]);
  expect(server.count('initialize')).toBe(2);
  await client.disconnect();
  await client.disconnect();
  expect(server.requests.filter(({ method }) => method === 'DELETE')).toHaveLength(1);
});

test('a ping is answered, other wishes of the server are refused', async () => {
  const replies: unknown[] = [];
  const { client } = await connect((asked, response) => {
    // A body without a `method` is the client's reply to a wish; requests without a body are
    // passed over.
    if (!asked.message.method && asked.text) replies.push(asked.message);
    if (!isCall(asked)) return answer(asked, response);
    // The index serves as id, so the ping has id 0, which must be answered like any other number.
    const wishes = ['ping', 'roots/list'].map((method, id) => eventOf({ id, method }));
    return stream(response).end(wishes.join('') + eventOf({ id: asked.message.id, result: resultOf(asked.message) }));
  });
  // The replies travel in requests of their own and may arrive after the call has its result,
  // hence the polling.
  await client.callTool('echo', {});
  await expect
    .poll(() => replies)
    .toEqual([
      { jsonrpc: '2.0', id: 0, result: {} },
      { jsonrpc: '2.0', id: 1, error: { code: -32601, message: 'Method not found' } },
    ]);
});

/**
 * One character more than the limit of 8 MB. In the event stream no empty line follows it, so no
 * event is ever completed and the unfinished bytes add up past the limit.
 */
const BIG = 'x'.repeat(8 * 1024 * 1024 + 1);
test.each<[string, Handler, string]>([
  ['endless body', (_asked, response) => json(response, BIG), '超过 8MB 上限'],
  ['endless event', (_asked, response) => stream(response).end(`data: ${BIG}`), '超过 8MB 上限'],
  ['refusal', (_asked, response) => json(response, 'no', 500), 'MCP HTTP 请求失败 (HTTP 500): "no"'],
  ['wrong key', (_asked, response) => json(response, 'no', 401), 'MCP HTTP 请求失败 (HTTP 401): "no"（登录没有通过'],
  [
    'redirect elsewhere',
    (_asked, response) => response.writeHead(307, { Location: 'http://localhost:1/' }).end(),
    '没有跟过去',
  ],
])('a call ends with an %s', async (_name, handle, reason) => {
  // Only the call meets the faulty handler; connecting goes through `answer` and succeeds.
  const { client } = await connect((asked, response) => (isCall(asked) ? handle : answer)(asked, response));
  await expect(client.callTool('echo', {})).rejects.toThrow(reason);
  // One failed call neither ends the connection nor stays behind as pending.
  expect(client.getStatus()).toMatchObject({ connected: true, pendingRequests: 0 });
});

const page = (response: ServerResponse, status = 200): ServerResponse =>
  response.writeHead(status, { 'Content-Type': 'text/html; charset=utf-8' }).end('<!doctype html><title>hi</title>');
// Here the handler answers every request, `initialize` included, so connecting itself must fail
// with the real reason and not with the time limit of 20 seconds.
test.each<[string, Handler, object, string]>([
  ['a web page', (_asked, response) => page(response), {}, '回的是网页'],
  ['a web page, the older way', (_asked, response) => page(response), { type: 'sse' }, '回的是网页'],
  ['a web page that is missing', (_asked, response) => page(response, 404), {}, '(HTTP 404): 这个地址回的是网页'],
  ['something else', (_asked, response) => json(response, { status: 'ok' }), {}, '没有给出回答'],
  ['a thank-you', (_asked, response) => response.writeHead(202).end(), {}, '没有给出回答'],
  ['nothing', (_asked, response) => stream(response).end(': bye\n\n'), {}, '没有给出回答'],
])('an address that answers with %s is told at once', async (_name, handle, options, reason) => {
  await expect(connect(handle, options)).rejects.toThrow(reason);
});

test('a server that knows only the older way is found by its address', async () => {
  let events: ServerResponse | undefined;
  const { client } = await connect((asked, response) => {
    // The stream is kept, because later answers are written to it and not to the requests that
    // asked.
    if (asked.method === 'GET') events = stream(response);
    if (asked.method === 'GET') return events!.write('event: endpoint\ndata: /messages\n\n');
    // The POST to `/mcp` gets a 404, one of the refusals after which the other way may be tried;
    // no `type` is given here.
    if (asked.path !== '/messages') return page(response, 404);
    const { id } = asked.message;
    // A notification has no id and gets no event, only the 202.
    if (id !== undefined) events!.write(eventOf({ id, result: resultOf(asked.message) }));
    return response.writeHead(202).end();
  });
  expect(await client.callTool('echo', { a: 1 })).toMatchObject({ content: [{ text: '{"a":1}' }] });
  expect(client.getStatus().transport).toBe('sse');
});

// Names under `.invalid` never resolve, and a port that was just found free has no listener, which
// brings about the two system errors that are put into words.
test('what can’t be reached is told in words', async () => {
  const connectTo = (url: string) => new McpClient({ name: 'web', url, timeout: 20_000, fetch, log }).connect();
  await expect(connectTo('http://nobody.invalid/mcp')).rejects.toThrow('找不到服务器 nobody.invalid');
  await expect(connectTo(`http://127.0.0.1:${await freePort()}/mcp`)).rejects.toThrow('没有服务在运行');
});

test('the older way sends nothing to another origin', async () => {
  // The endpoint names another host and port than the stream came from, so the client has to
  // refuse it before posting anything there.
  const handle: Handler = (_asked, response) =>
    stream(response).write('event: endpoint\ndata: http://localhost:1/x\n\n');
  await expect(connect(handle, { type: 'sse' })).rejects.toThrow('不同源');
});

test('a list of tools without an end is cut', async () => {
  // With 150 tools a page and a cursor that never runs out, 13 pages give 1950 and the 14th brings
  // 2100, which is cut to 2000.
  const tools = Array.from({ length: 150 }, (_, at) => ({ name: `tool-${at}` }));
  const { client, server } = await connect((asked, response) => {
    const result = asked.message.method === 'tools/list' ? { tools, nextCursor: 'more' } : resultOf(asked.message);
    return asked.message.id === undefined ? answer(asked, response) : json(response, { id: asked.message.id, result });
  });
  expect(await client.listTools()).toHaveLength(2000);
  expect(server.count('tools/list')).toBe(14);
});
