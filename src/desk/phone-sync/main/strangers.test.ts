/*
 * Plays intruders, eavesdroppers and broken requests against a desktop that has one paired phone,
 * and checks what the server answers and what is left in its data folder. Each test starts its own
 * desktop and pairs its own phone, so counts of failures and seen messages don't carry over.
 * `push` seals a value as the phone would, `put` sends it with the phone's token, and `asStranger`
 * sends with another token. The last tests turn to the phone itself: pairing anew, removing a key,
 * switching off, and pushing again after an answer was missed.
 */
import { mkdirSync, readdirSync, readFileSync, rmdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Desktop } from '../../../../testing/devices/desktop';
import { Phone } from '../../../../testing/devices/phone';
import type { JsonRecord } from '../../../base/data/shared/objects';

let desktop: Desktop;
let phone: Phone;

beforeEach(async () => {
  desktop = new Desktop();
  await desktop.start();
  phone = await desktop.paired('小米');
  // Written after pairing. The table below expects the phone to read just this value at the end of
  // each row.
  desktop.store.write('userName', '林夏');
});
afterEach(() => desktop.remove());

/**
 * The time lies one second ahead, so the value counts as later than what `beforeEach` has just
 * written. `more` comes last and can replace either field.
 */
const push = (value: unknown, more = {}) => phone.seal({ value, mtime: Date.now() + 1000, ...more });
const put = (body: unknown, key = 'userName') => phone.send('PUT', `/key/${key}`, body);
/**
 * The made-up token is as long as a real one, which is 24 random bytes in hex, so 48 characters.
 */
const asStranger = (method: string, path: string, body?: unknown, token = 'a'.repeat(48)) =>
  phone.send(method, path, body, { Authorization: `Bearer ${token}` });
/**
 * The phone has to be told the port again, since the desktop may listen on another one after a
 * restart.
 */
async function restart(): Promise<void> {
  await desktop.restart();
  phone.port = desktop.port;
}

/** All that lies in the data folder. */
const data = () => {
  // Names and texts together, so a new, missing or changed file shows in the comparison. A folder
  // in there would make `readFileSync` throw.
  const dir = join(desktop.userData, 'data');
  return readdirSync(dir).map((name) => [name, readFileSync(join(dir, name), 'utf8')]);
};

// Each attack is a function, because desktop and phone exist only once `beforeEach` has run.
// 'closed' stands for a request that ends without any answer.
test.each<[what: string, attack: () => Promise<Response>, status: number | 'closed']>([
  ['a made-up token', () => asStranger('GET', '/manifest'), 401],
  ['no token', () => asStranger('GET', '/key/userName', undefined, ''), 401],
  ['a made-up token with a long body', () => asStranger('PUT', '/key/userName', 'x'.repeat(100_000)), 401],
  [
    'an old message again',
    async () => {
      // The first `put` is genuine and changes the name. Writing the old name back makes the
      // folder equal to `before` again, so a second success would show.
      const old = await push('旧');
      await put(old);
      desktop.store.write('userName', '林夏');
      return put(old);
    },
    500,
  ],
  [
    'an old message again after a restart',
    async () => {
      // Here the id of the message must come from disk: what the server held in memory is gone
      // after the restart.
      const old = await push('旧');
      await put(old);
      desktop.store.write('userName', '林夏');
      await restart();
      return put(old);
    },
    500,
  ],
  [
    'an old message in a new envelope',
    async () => {
      // With a fresh `ts` and a `jti` never seen, only the sealed part `s` can give the message
      // away.
      const old = await push('旧');
      await put(old);
      desktop.store.write('userName', '林夏');
      return put({ ...old, ts: Date.now(), jti: 'new' });
    },
    500,
  ],
  ['a message from too early', async () => put({ ...(await push('旧')), ts: Date.now() - 125_000 }), 500],
  [
    'changed bytes',
    async () => {
      // The first character becomes 'A', or 'B' where it was 'A', so it always differs while the
      // length stays. In base64 it carries the top six bits of the first byte, so the bytes change
      // too.
      const { s, ...envelope } = await push('x');
      const { n, c } = s as { n: string; c: string };
      return put({ ...envelope, s: { n, c: (c[0] === 'A' ? 'B' : 'A') + c.slice(1) } });
    },
    500,
  ],
  ['an answer sent back', async () => put(await (await phone.send('GET', '/key/userName')).json(), 'userProfile'), 500],
  ['a text of many brackets', () => put('['.repeat(1_000_000)), 500],
  ['a body that is too long', () => put('x'.repeat(49 * 1024 * 1024)), 'closed'],
  ['a key that is not synced', async () => put(await push('x'), 'agentConfig'), 400],
  ['a path', async () => put(await push('x'), '..%2Fsecret'), 404],
  ['a pairing without a window', () => asStranger('POST', '/pair', { code: '123456' }), 403],
])('%s changes nothing', async (_, attack, status) => {
  const before = data();
  // A rejected request is turned into a value, so that dropped connections can be expected like a
  // status.
  const answer = await attack().then(
    (response) => response.status,
    () => 'closed',
  );
  expect(answer).toBe(status);
  expect(data()).toEqual(before);
  // The phone itself is served as before.
  expect(await phone.ask('GET', '/key/userName')).toMatchObject({ value: '林夏' });
});

test('a message that was sent with a phone’s own id first does not keep the phone out', async () => {
  const message = await push('新名字');
  // Same `ts` and `jti` as the genuine message, but nothing that can be opened. The 200 below
  // holds only if an id is given up again when its message fails to open.
  const forged = { ...message, s: { n: 'AAAAAAAAAAAAAAAA', c: 'AAAA' } };
  expect((await put(forged)).status).toBe(500);
  expect((await put(message)).status).toBe(200);
  expect(desktop.store.read('userName')).toBe('新名字');
});

test.each([
  ['as it is', (text: string) => text],
  ['with escapes', (text: string) => text.replaceAll('/', '\\/')],
])('a long value comes and goes whole, its ciphertext written %s', async (_, write) => {
  // Eight characters, 18 bytes in UTF-8, repeated to 1.8 MB. The quotes and the backslash need
  // escapes in JSON, and a character may be split between two chunks of the body.
  const name = '很长的"名字"\\'.repeat(100_000);
  const message = JSON.stringify(await push(name));
  expect((await put(write(message))).status).toBe(200);
  expect(desktop.store.read('userName')).toBe(name);
  expect(await phone.ask('GET', '/key/userName')).toMatchObject({ value: name });
});

test('what a phone is answered is sealed', async () => {
  // The comparison is of arrays, so the order of the fields counts, and a field in the clear
  // beside them would fail it.
  for (const path of ['/ping', '/manifest', '/key/userName'])
    expect(Object.keys((await (await phone.send('GET', path)).json()) as JsonRecord)).toEqual(['ts', 'jti', 's']);
});

test('whoever overhears the code comes too late, and five wrong codes bar an address', async () => {
  const { code } = desktop.server.beginPairing();
  const pair = (sent: string) => asStranger('POST', '/pair', { code: sent, pub: '', nonceC: '' });
  expect((await pair(code)).status).toBe(200);
  // From here on the server takes requests as coming from another address, while the code is one
  // that has already been used.
  desktop.from = '192.168.1.66';
  const headers = { Connection: 'close' };
  expect((await phone.send('POST', '/pair', { code }, headers)).status).toBe(403);
  expect((await phone.send('POST', '/confirm', { ticket: 'x' }, headers)).status).toBe(403);

  desktop.from = '10.0.0.9';
  desktop.server.beginPairing();
  // The attempt itself is counted: the fifth wrong code already gets 429, not only the sixth.
  const answers: number[] = [];
  for (let i = 0; i < 6; i++) answers.push((await pair('000000')).status);
  expect(answers).toEqual([401, 401, 401, 401, 429, 429]);
});

test('nobody from outside the home network is heard', async () => {
  // The restart ends the phone's connection, so the request below goes over a new one that has the
  // foreign address from its start.
  await restart();
  desktop.from = '203.0.113.7';
  await expect(phone.send('GET', '/discover')).rejects.toThrow();
});

test('a removed phone is out at once, and one that is paired anew has a new token', async () => {
  const old = phone.token;
  // Same id, so the new pairing replaces the device instead of adding a second, and the token from
  // before finds nobody.
  const again = await desktop.paired('小米');
  expect(desktop.server.getStatus().devices).toHaveLength(1);
  expect((await asStranger('GET', '/ping', undefined, old)).status).toBe(401);
  expect((await again.send('GET', '/ping')).status).toBe(200);
  desktop.server.removeDevice('小米');
  expect((await again.send('GET', '/ping')).status).toBe(401);
});

test('a code that failed for the disk alone still pairs once there is room', async () => {
  const file = join(desktop.userData, 'syncDevices.json');
  rmSync(file);
  // A folder in the place of the file makes every write to it fail, until `rmdirSync` takes it
  // away.
  mkdirSync(file);
  const { code } = desktop.server.beginPairing();
  const other = new Phone('华为', desktop.port);
  await expect(other.pair(code)).rejects.toThrow('500');
  rmdirSync(file);
  // The same code again: the failed try must have used up neither the code nor the window.
  await other.pair(code);
  expect(desktop.server.getStatus()).toMatchObject({
    devices: [{ id: '小米' }, { id: '华为' }],
    pairing: { active: false },
  });
});

test('a phone can remove a key, and the key and the token of a phone lie nowhere in the clear', async () => {
  const answer = await phone.ask('PUT', '/key/userName', { value: null, base: '林夏' });
  expect(answer).toMatchObject({ hash: null, conflicts: 0 });
  expect(desktop.store.read('userName')).toBeNull();
  expect(desktop.heard).toContain('userName');
  const devices = readFileSync(join(desktop.userData, 'syncDevices.json'), 'utf8');
  // `welcome` hands only the hash of the token to the device list.
  expect(devices).not.toContain(phone.token);
  expect(JSON.parse(devices).devices[0].keyEnc).toMatch(/^sealed /);
});

test('once switched off, not even an open connection is served', async () => {
  // Leaves a connection that could be used again. Switching off has to end it, not just stop
  // taking new ones.
  expect((await phone.send('GET', '/ping')).status).toBe(200);
  await desktop.server.setEnabled(false);
  await expect(phone.send('GET', '/ping')).rejects.toThrow();
});

test('of two quick presses of the switch the last one counts', async () => {
  const { server } = desktop;
  await server.setEnabled(false);
  // The second call is made while the first still runs. Without the queue, the slower start could
  // finish last and leave the server on.
  await Promise.all([server.setEnabled(true), server.setEnabled(false)]);
  expect(server.getStatus().enabled).toBe(false);
});

test('whoever repeats what a phone asks changes nothing of what that pushes next', async () => {
  const task = (id: string, text: string) => ({ id, text });
  desktop.store.write('tasks', [task('a', '买菜')] as never);
  await phone.sync();
  const base = phone.values.get('tasks')!.value;
  // `base` stays the list of the first sync, [a], in both pushes, as the phone has heard of
  // nothing later.
  const ask = (value: unknown) => phone.ask('PUT', '/key/tasks', { value, mtime: phone.clock(), base });
  // The phone never hears the answer to this.
  await ask([task('a', '买菜'), task('b', '旧'), task('c', '走了')]);
  // Sent with the phone's own token, so to the server they look like the phone's. They must not
  // displace the push it remembers.
  for (let time = 0; time < 3; time++) await phone.send('GET', '/key/tasks');
  await ask([task('a', '买菜'), task('b', '新')]);
  // Against `base` alone, c would look like something added on the desktop and would stay. Only
  // the remembered push shows that the phone had c and dropped it.
  expect(desktop.store.read('tasks')).toEqual([task('a', '买菜'), task('b', '新')]);
});
