/*
 * Talks to a desktop over bare sockets, so that requests can be broken off, made too long or left
 * unread. The tests begin with start or startPaired, which fill the shared desktop and phone that
 * the helpers read. Limits are mostly lowered, so that small texts reach them.
 */
import { connect, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterEach, expect, test } from 'vitest';
import { Desktop } from '../../../../testing/devices/desktop';
import type { Phone } from '../../../../testing/devices/phone';
import type { Limits } from './limits';

let desktop: Desktop;
let phone: Phone;

async function start(limits: Partial<Limits>): Promise<void> {
  desktop = new Desktop(limits);
  await desktop.start();
}
async function startPaired(limits: Partial<Limits>): Promise<void> {
  await start(limits);
  phone = await desktop.paired('小米');
}
afterEach(() => desktop.remove());

/** A connection on which `said` was said, and what it hears until it is closed. */
function call(said = ''): { socket: Socket; heard: Promise<string> } {
  const socket = connect(desktop.port, '127.0.0.1');
  socket.write(said);
  // A reset makes the reading fail and gives 'closed'; an orderly end without an answer gives an
  // empty text.
  return { socket, heard: text(socket).catch(() => 'closed') };
}
/**
 * The last line break makes the empty line that ends the head, so `more` has to bring its own.
 */
const head = (route: string, token: string, more = '') =>
  `${route} HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${token}\r\n${more}\r\n`;
/**
 * Announces a body without sending it. But for `Connection: close` the connection would stay open
 * after the answer, and `heard` would wait on.
 */
const put = (length: number, token = phone.token) =>
  head('PUT /key/userName', token, `Connection: close\r\nContent-Length: ${length}\r\n`);
const status = (heard: string) => heard.slice('HTTP/1.1 '.length).slice(0, 3);

test('whoever falls silent is let go', async () => {
  await startPaired({ silentMs: 300 });
  // Silent at four stages: before a word, within the request line, before the body and six bytes
  // into it.
  const silent = [call(), call('GET /discover HT'), call(put(100)), call(`${put(100)}{"ts":`)];
  for (const { heard } of silent) expect(await heard).toMatch(/^(closed|HTTP.1.1 408 [^{]*)?$/);
  // The phone may have been silent, too.
  await expect.poll(() => phone.ask('GET', '/ping').catch(() => null)).toMatchObject({ ok: true });
});

test('no more connections are taken than the limit says', async () => {
  await start({ connections: 3 });
  const ask = head('GET /discover', '');
  const held = [call(ask), call(ask), call(ask)];
  // Data on each of them proves that all three places are taken before the fourth call.
  await Promise.all(held.map(({ socket }) => new Promise((done) => socket.once('data', done))));
  expect(['', 'closed']).toContain(await call(ask).heard);
  for (const { socket } of held) socket.destroy();
  await expect.poll(() => desktop.paired('小米').catch(() => null)).not.toBeNull();
});

test('of unfinished bodies that are too much together, the oldest goes', async () => {
  await startPaired({ unfinished: 10_000 });
  const first = call(put(8000) + 'x'.repeat(6000));
  const message = JSON.stringify(await phone.seal({ value: '很长的名字'.repeat(300), mtime: Date.now() }));
  // These 5000 bytes and the 6000 of the first make 11,000, over the limit of 10,000. Once the
  // first is gone, there is room for the whole message.
  const second = call(`${put(message.length)}${message.slice(0, 5000)}`);
  expect(['', 'closed']).toContain(await first.heard);
  second.socket.write(message.slice(5000));
  expect(status(await second.heard)).toBe('200');
});

// With a limit of 2000, a body of exactly 2000 bytes is read to its end and fails only because it
// is no JSON, hence 500. One byte more cuts the connection, so no status is heard.
test.each([
  ['a push that is too long', () => phone.token, 2001, ''],
  ['a push of the greatest length', () => phone.token, 2000, '500'],
  // Nothing of it is waited for.
  ['a stranger’s push', () => 'x', 100_000, '401'],
])('%s', async (_, token, length, expected) => {
  await startPaired({ push: 2000 });
  const { socket, heard } = call(put(length, token()));
  if (expected !== '401') socket.write('x'.repeat(length));
  expect(status(await heard.then((answer) => (answer === 'closed' ? '' : answer)))).toBe(expected);
});

test('while a pairing is open, a stranger may send little', async () => {
  await startPaired({ pairing: 1000 });
  desktop.server.beginPairing();
  const pair = (code: string) => phone.send('POST', '/pair', { code });
  expect((await pair('000000')).status).toBe(401);
  await expect(pair('0'.repeat(1000))).rejects.toThrow();
});

test('of one phone’s long answers there is never more than one', async () => {
  await startPaired({});
  desktop.store.write('userName', '很长的名字'.repeat(1_000_000));
  // Nobody reads from this socket: of some 15 MB it takes a little, and the answer stays
  // unfinished.
  const slow = connect(desktop.port, '127.0.0.1');
  slow.write(head('GET /key/userName', phone.token));
  await expect.poll(() => slow.bytesRead).toBeGreaterThan(0);
  const next = phone.ask('GET', '/ping').then(() => 'next');
  const others = phone.send('GET', '/discover', undefined, { Authorization: '' }).then(() => 'others');
  expect(await Promise.race([next, others])).toBe('others');
  slow.destroy();
  expect(await next).toBe('next');
});
