/*
 * Sends requests through `wrapFetch` to one local server that acts as target and as proxy, and
 * reads from `proxied` which of them came by way of a proxy. The list is shared by the tests and
 * emptied before each; `place` is set once the server listens.
 */
import { createServer } from 'node:http';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { listen } from '../../../../testing/servers/listen';
import type { ProxyConfig } from '../shared/proxy';
import { nodeFetch } from './node-fetch';
import { wrapFetch } from './proxy-client';

/** Both the only service and the only proxy. It notes what it is asked for as a proxy. */
const proxied: string[] = [];
/**
 * An empty login decodes to an empty buffer, which `filter(String)` drops: the entry is then the
 * bare target, otherwise "model.test as me:100%".
 */
const note = (target: string, login = ''): void => {
  proxied.push([target, Buffer.from(login.replace('Basic ', ''), 'base64')].filter(String).join(' as '));
};
const server = createServer((request, response) => {
  // A proxy is asked for the whole address, a server asked directly for the path alone.
  if (request.url?.startsWith('http')) note(new URL(request.url).host, request.headers['proxy-authorization']);
  response.writeHead(200, { 'Content-Type': 'text/event-stream' }).end('data: 好');
}).on('connect', (request, client) => {
  note(request.url!, request.headers['proxy-authorization']);
  // With the tunnel refused, no TLS server is needed, and the 502 becomes the answer to the
  // request.
  client.end('HTTP/1.1 502 Bad Gateway\r\nContent-Length: 0\r\n\r\n');
});
let place: string;
beforeAll(async () => {
  place = `127.0.0.1:${await listen(server)}`;
});
beforeEach(() => proxied.splice(0));
afterAll(() => server.close());

const ask = (address: string, config: Partial<ProxyConfig> | null, rule = 'DIRECT') =>
  wrapFetch(nodeFetch, { getConfig: () => config, resolveProxy: async () => rule })(address);

test('each target goes through the proxy that the user or the system has for it', async () => {
  // The lone percent sign encodes nothing and must still arrive as typed. A name without a
  // password arrives with a colon behind it.
  const manual = { mode: 'manual' as const, http: `me:100%@${place}`, https: `https-name@${place}` };
  expect(await (await ask('http://model.test/v1', manual)).text()).toBe('data: 好');
  expect((await ask('https://model.test/v1', manual)).status).toBe(502);
  // Without a stored setting the system's rule decides, here by its PROXY entry although DIRECT
  // comes first.
  await ask('http://model.test/v1', null, `DIRECT; PROXY ${place}`);
  expect(proxied).toEqual(['model.test as me:100%', 'model.test:443 as https-name:', 'model.test']);
});

test('services on this computer, other kinds of targets and a failed search are reached directly', async () => {
  const port = place.split(':')[1];
  for (const host of ['127.0.0.1', 'localhost', '127.0.0.1.'])
    await ask(`http://${host}:${port}`, { mode: 'manual', http: '127.0.0.1:9' });
  // This host only begins like a loopback address, and the proxy is set for https alone. The
  // failed lookup of the name shows a direct attempt.
  await expect(ask('http://127.0.0.1.nip.invalid', { mode: 'manual', https: place })).rejects.toThrow(
    /ENOTFOUND|EAI_AGAIN/,
  );
  await expect(ask('http://model.invalid', { mode: 'direct' }, `PROXY ${place}`)).rejects.toThrow(
    /ENOTFOUND|EAI_AGAIN/,
  );
  expect(proxied).toEqual([]);
});

test('a stopped request ends with the reason, a broken one with the reason alone', async () => {
  const stop = AbortSignal.abort(new Error('stopped'));
  await expect(nodeFetch(`http://${place}`, { signal: stop })).rejects.toThrow('stopped');
  const refused = nodeFetch('http://127.0.0.1:9/?key=secret').catch((error: NodeJS.ErrnoException) => error);
  expect(await refused).toMatchObject({ code: 'ECONNREFUSED', message: expect.not.stringContaining('secret') });
});
