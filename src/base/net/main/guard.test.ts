/*
 * Runs the guarded fetch and the guarded proxy against local servers, with name lookup and routing
 * replaced, so that no request leaves this computer. A lookup table decides what a host resolves
 * to, the guard judges those addresses, and only then does `route` turn the connection to a local
 * port. Answers are queued on one shared mock and used up in order, so a test has to consume what
 * it queues, or a later one gets the rest.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer, type Agent as SecureAgent } from 'node:https';
import { connect, createServer as createTcpServer, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TLSSocket } from 'node:tls';
import { Worker } from 'node:worker_threads';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { listen } from '../../../../testing/servers/listen';
import { certificate, key } from '../../../../testing/servers/updates-certificate';
import { readLimited } from '../shared/read-limited';
import { assertSafeUrl, type GuardNetwork, isBlockedIP } from './address-guard';
import { startGuardProxy } from './guard-proxy';
import { nodeFetch } from './node-fetch';
import { guardedAgent, guardedFetch, safeFetch } from './safe-fetch';

/**
 * Echoes the Host header unless a test has queued another answer, so the body shows which host the
 * client asked for, though the connection went elsewhere.
 */
const answer = vi.fn((request: IncomingMessage, response: ServerResponse): unknown =>
  response.end(request.headers.host),
);
const server = createServer((request, response) => answer(request, response));
let serverPort: number;
beforeAll(async () => {
  serverPort = await listen(server);
});
afterAll(() => server.close());

/** What the names of these tests resolve to, one answer after the other. */
const names: Record<string, string[][]> = {
  'news.test': [['93.184.216.34', '2606:2800::1']],
  'half.test': [['93.184.216.34', '10.0.0.5']],
  'turns.test': [['93.184.216.34'], ['127.0.0.1']],
  'nobody.test': [[]],
};
/** Every public address is the local server; whoever asks for port 9 finds nobody. */
const connected = vi.fn();
const network = (): GuardNetwork => {
  // A copy for each network: lookups use up its lists, and the table has to stay whole for later
  // tests.
  const answers = structuredClone(names);
  return {
    async lookup(host) {
      const list = answers[host];
      if (!list) throw Object.assign(new Error('not found'), { code: 'ENOTFOUND' });
      const addresses = list.length > 1 ? list.shift()! : list[0]!;
      return addresses.map((address) => ({ address, family: address.includes(':') ? 6 : 4 }));
    },
    route(port, addresses) {
      connected(addresses[0]!.address);
      return { port: port === 9 ? 9 : serverPort, addresses: [{ address: '127.0.0.1', family: 4 }] };
    },
  };
};

test.each([
  'http://127.0.0.1',
  'http://127.1',
  'http://2130706433',
  'http://0x7f.1',
  'http://0177.0.0.1',
  'http://0.0.0.0',
  'http://169.254.169.254',
  'http://10.1.2.3',
  'http://172.16.0.0',
  'http://172.31.255.255',
  'http://192.168.1.1',
  'http://[::1]',
  'http://[::]',
  'http://[::ffff:7f00:1]',
  'http://[::ffff:10.0.0.1]',
  'http://[::a00:1]',
  'http://[64:ff9b::c0a8:101]',
  'http://[fe80::1]',
  'http://[febf::1]',
  'http://[fc00::1]',
  'http://[fdff::1]',
  'http://localhost',
  'http://a.LOCALHOST.',
  'http://half.test',
  'http://nobody.test',
  'http://unknown.test',
  'ftp://news.test',
  'file:///etc/passwd',
])('%s is refused everywhere', async (address) => {
  // The mock is shared by all cases, so calls from earlier ones would spoil the last check.
  connected.mockClear();
  const guard = network();
  await expect(assertSafeUrl(address, guard)).rejects.toThrow(/^Access denied: .* \(SSRF protection\)$/);
  await expect(safeFetch(address, { network: guard })).rejects.toThrow(/^Access denied: .* \(SSRF protection\)$/);
  const proxy = await startGuardProxy(guard);
  expect(await throughProxy(proxy.address, address)).toBe(403);
  proxy.close();
  // The refusal has to come before a route is chosen, not after a connection was tried.
  expect(connected).not.toHaveBeenCalled();
});

test.each([
  'http://172.15.0.1',
  'http://172.32.0.1',
  'http://100.64.0.1',
  'http://[2606:2800::1]',
  'http://[64:ff9b::808:808]',
  'http://news.test',
  'http://127.0.0.1.news.test',
])('%s passes', async (address) => {
  // Has to stand before network(), which copies the table.
  names['127.0.0.1.news.test'] = names['news.test']!;
  const guard = network();
  await assertSafeUrl(address, guard);
  expect(await (await safeFetch(address, { network: guard })).text()).toBe(new URL(address).host);
  const proxy = await startGuardProxy(guard);
  expect(await throughProxy(proxy.address, address)).toBe(200);
  proxy.close();
});

/** The status that a browser behind the proxy gets for a plain request. */
async function throughProxy(proxy: string, address: string): Promise<number> {
  const { port } = new URL(proxy);
  const socket = connect(Number(port), '127.0.0.1');
  // A proxy is asked with the whole URL in the request line. Without `Connection: close` the
  // socket could stay open, and reading it to the end would wait.
  socket.write(`GET ${address}/ HTTP/1.1\r\nHost: ${new URL(address).host}\r\nConnection: close\r\n\r\n`);
  return Number((await text(socket)).split(' ')[1]);
}

test('a name that answers differently the second time leads nowhere', async () => {
  const guard = network();
  await assertSafeUrl('http://turns.test', guard);
  // The check before used up the public answer. guardedFetch looks the name up itself while
  // connecting, so it gets the internal one and judges that.
  await expect(guardedFetch(new URL('http://turns.test'), {}, guard)).rejects.toThrow(
    'Access denied: turns.test resolves to internal/local address 127.0.0.1 (SSRF protection)',
  );
});

test('redirects are followed by hand, each through the same gate', async () => {
  const redirect = (location: string) =>
    answer.mockImplementationOnce((_request, response) => response.writeHead(302, { location }).end('x'));
  const options = { network: network(), beforeHop: vi.fn() };
  redirect('/next');
  redirect('http://172.32.0.1/last');
  expect(await (await safeFetch('http://news.test/first', options)).text()).toBe('172.32.0.1');
  expect(options.beforeHop.mock.calls.map(([url]) => url.href)).toEqual([
    'http://news.test/first',
    'http://news.test/next',
    'http://172.32.0.1/last',
  ]);

  redirect('http://127.0.0.1/');
  await expect(safeFetch('http://news.test', options)).rejects.toThrow('internal/local address 127.0.0.1');
  // Six in a row are one more than the five that may be followed.
  for (let hop = 0; hop < 6; hop++) redirect('/again');
  await expect(safeFetch('http://news.test', options)).rejects.toThrow(
    'Access denied: too many redirects (>5) (SSRF protection)',
  );
  // A 304 is in the 300s but leads nowhere, so it is handed back as it is.
  answer.mockImplementationOnce((_request, response) => response.writeHead(304).end());
  expect((await safeFetch('http://news.test', options)).status).toBe(304);
});

test('a redirect may be written in Chinese', async () => {
  // Header text is sent as one byte per character. Written this way, the UTF-8 bytes of the path
  // arrive unchanged, and the client has to read them as UTF-8 to ask for %E6%96%B0%E8%8C%B6.
  const location = Buffer.from('/新茶').toString('latin1');
  answer.mockImplementationOnce((_request, response) => response.writeHead(302, { location }).end());
  answer.mockImplementationOnce((request, response) => response.end(request.url));
  expect(await (await safeFetch('http://news.test', { network: network() })).text()).toBe('/%E6%96%B0%E8%8C%B6');
});

test('cookies come along within one chain of redirects, each to where it belongs', async () => {
  const sent: (string | undefined)[] = [];
  const lead = (location: string, ...cookies: string[]) =>
    answer.mockImplementationOnce((request, response) => {
      sent.push(request.headers.cookie);
      response.writeHead(302, { location, 'Set-Cookie': cookies }).end();
    });
  names['www.news.test'] = names['news.test']!;
  // `seen` names no domain and belongs to news.test alone. `wide` also goes to the hosts below it,
  // and its value is all that follows the first "=". `odd` is dropped, since news.test doesn't lie
  // in else.test.
  lead(
    '/',
    'seen=1; Expires=Wed, 01 Jan 2120 00:00:00 GMT',
    'wide=a=b; Domain=.news.test; Path=/',
    'odd=1; Domain=else.test',
  );
  lead('http://www.news.test/', 'seen=; Max-Age=0');
  lead('http://news.test/');
  answer.mockImplementationOnce((request, response) => response.end(request.headers.cookie));
  const options = { network: network() };
  expect(await (await safeFetch('http://news.test', options)).text()).toBe('wide=a=b');
  expect(sent).toEqual([undefined, 'seen=1; wide=a=b', 'wide=a=b']);
  // A new call begins with no cookies, even with the same options.
  answer.mockImplementationOnce((request, response) => response.end(request.headers.cookie ?? 'none'));
  expect(await (await safeFetch('http://news.test', options)).text()).toBe('none');
});

test('one limit counts for all, also for a body that never ends; a dead server is an ordinary failure', async () => {
  answer.mockImplementationOnce((_request, response) => response.write('x'));
  // The head and one byte do arrive, so the limit must go on counting while the body is read.
  const text = safeFetch('http://news.test', { network: network(), timeoutMs: 200 }).then((response) =>
    response.text(),
  );
  await expect(text).rejects.toMatchObject({ name: 'TimeoutError' });
  // Port 9 is kept by `route`, so the connection itself fails, without the words of a refusal.
  for (const scheme of ['http', 'https'])
    await expect(safeFetch(`${scheme}://news.test:9`, { network: network() })).rejects.toThrow('ECONNREFUSED');
});

test('an endless body is read up to the limit, and its connection closed', async () => {
  const closed = new Promise((done) => {
    answer.mockImplementationOnce((_request, response) => {
      const timer = setInterval(() => response.write('好好'), 1);
      response.on('close', () => done(clearInterval(timer)));
    });
  });
  const { bytes, cut } = await readLimited(await safeFetch('http://news.test', { network: network() }), 10);
  // Each character takes three bytes. The limit of 10 cuts into the fourth, so only the first 9
  // can be decoded.
  expect([bytes.length, cut, new TextDecoder().decode(bytes.subarray(0, 9))]).toEqual([10, true, '好好好']);
  await closed;
});

/** Takes connections and never answers; later ones don't even come about. Gives how to end it. */
async function startSilent(host: string, port: number): Promise<() => unknown> {
  // The sleep blocks its whole thread, so it needs a worker. The system still completes
  // connections there until the queue is full.
  const listenAndSleep = `
    const { parentPort, workerData } = require('node:worker_threads');
    require('node:net').createServer().listen({ ...workerData, backlog: 1 }, () => {
      parentPort.postMessage('listening');
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0);
    });`;
  const worker = new Worker(listenAndSleep, { eval: true, workerData: { host, port } });
  await once(worker, 'message');
  // These two fill the short queue. Both must be connected before the test goes on, or its own
  // connection could still get a place.
  const waiting = [1, 2].map(() => connect(port, host).on('error', () => {}));
  await Promise.all(waiting.map((socket) => once(socket, 'connect')));
  return () => {
    for (const socket of waiting) socket.destroy();
    return worker.terminate();
  };
}

// Only there has a computer several addresses of its own.
test.runIf(process.platform === 'linux').each(['refuses', 'is silent'])(
  'a secure page is reached when the first address of its host %s',
  async (fault) => {
    // Answers with the name from the TLS handshake, which must be the host's even when the second
    // address is the one reached.
    const secure = createSecureServer({ cert: certificate, key }, ({ socket }, response) =>
      response.end(String((socket as TLSSocket).servername)),
    );
    const port = await listen(secure);
    const end = fault === 'is silent' ? await startSilent('127.0.0.2', port) : () => {};
    const addresses = ['127.0.0.2', '127.0.0.1'].map((address) => ({ address, family: 4 }));
    const agent = guardedAgent(true, { ...network(), route: () => ({ port, addresses }) }) as SecureAgent;
    Object.assign(agent.options, { rejectUnauthorized: false });
    expect(await (await nodeFetch('https://news.test/', { agent })).text()).toBe('news.test');
    await end();
    secure.close();
  },
);

test('a browser reaches secure pages through a tunnel, internal ones not', async () => {
  const proxy = await startGuardProxy(network());
  const open = async (target: string): Promise<string> => {
    const socket = connect(Number(new URL(proxy.address).port), '127.0.0.1');
    socket.write(`CONNECT ${target} HTTP/1.1\r\n\r\n`);
    // The server speaks only when asked, so this first piece holds nothing but the proxy's own
    // answer.
    const [head] = await new Promise<Buffer[]>((done) => socket.once('data', (...data) => done(data)));
    if (!String(head).includes(' 200 ')) return String(head).slice(9, 12);
    // Plain HTTP will do inside the tunnel, since the proxy passes the bytes on without reading
    // them.
    socket.write('GET / HTTP/1.1\r\nHost: inside\r\nConnection: close\r\n\r\n');
    return (await text(socket)).split('\r\n\r\n')[1]!;
  };
  expect(await open('news.test:443')).toBe('inside');
  // news.test:9 is public, but a failed connection gets the same 403 as a refused one.
  for (const target of ['half.test:443', 'localhost:22', '[::1]:443', '10.0.0.1:443', 'news.test:9', ''])
    expect(await open(target)).toBe('403');
  proxy.close();
  expect(isBlockedIP('fe80::1%eth0')).toBe(true);
});

test('a secure request that is stopped before the server has answered leaves no connection', async () => {
  const silent = createTcpServer();
  const port = await listen(silent);
  // Listened for before the request starts, so that the event can't be missed.
  const accepted = once(silent, 'connection');
  const route = () => ({ port, addresses: [{ address: '127.0.0.1', family: 4 }] });
  const stop = new AbortController();
  const request = guardedFetch(new URL('https://news.test'), { signal: stop.signal }, { ...network(), route });
  const [socket] = (await accepted) as [Socket];
  // The socket has to be read, or the unread start of the handshake would hold back its close. A
  // reset would throw without the error listener.
  const closed = new Promise((done) =>
    socket
      .on('error', () => {})
      .on('close', done)
      .resume(),
  );
  stop.abort();
  await expect(request).rejects.toThrow();
  // A rejected promise alone could leave the socket open; the server has to see it close.
  await closed;
});
