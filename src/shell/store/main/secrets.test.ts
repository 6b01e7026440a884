import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { StringCipher } from '../../host/main/host';
import { SECRET_PREFIX } from '../shared/secret-parts';
import { Secrets } from './secrets';
import { createStorageCipher } from './storage-cipher';

const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
const missing: StringCipher = {
  available: () => false,
  encrypt: () => fail(),
  decrypt: () => fail(),
};
const reversing: StringCipher = {
  available: () => true,
  encrypt: (text) => Buffer.from([...text].reverse().join('')),
  decrypt: (bytes) => [...Buffer.from(bytes).toString()].reverse().join(''),
};

function fail(): never {
  throw new Error('no storage');
}

const sealed = (value: unknown): boolean => typeof value === 'string' && value.startsWith(SECRET_PREFIX);

beforeEach(() => vi.clearAllMocks());

describe('sensitive parts of stored values', () => {
  const secrets = new Secrets(reversing, log);

  test.each<[string, unknown, (stored: never) => unknown]>([
    ['aiConfig', { apiKey: 'sk-1', model: 'm' }, (stored: { apiKey: string }) => stored.apiKey],
    ['qweatherApiKey', 'key', (stored) => stored],
    ['diaries', [{ id: 'd', content: '今天' }], (stored: { content: string }[]) => stored[0]!.content],
    ['dailyReflections', [{ date: '2026-01-01', qaList: [] }], (stored: unknown[]) => stored[0]],
    ['trash', [{ id: 't', item: { text: 'x' } }], (stored: unknown[]) => stored[0]],
    ['userData', { bazi: { birthDate: 'x' }, avatar: 'a' }, (stored: { bazi: unknown }) => stored.bazi],
    ['proxyConfig', { mode: 'manual', http: 'http://u:p@h:1', https: '' }, (stored: { http: string }) => stored.http],
  ])('%s', (key, value, part) => {
    const stored = secrets.encode(key, value);
    expect(part(stored as never)).toSatisfy(sealed);
    expect(secrets.encode(key, stored)).toBe(stored);
    expect(secrets.decode(key, stored)).toEqual(value);
  });

  test.each<[string, unknown]>([
    ['aiConfig', { apiKey: '', model: 'm' }],
    ['aiConfig', ['not a record']],
    ['diaries', 'not a list'],
    ['diaries', [{ id: 'd' }, { id: 'e', content: '' }, 'text']],
    ['userData', { bazi: null }],
    ['tasks', [{ apiKey: 'no secret here' }]],
  ])('%s without anything to hide stays the same value: %j', (key, value) => {
    expect(secrets.encode(key, value)).toBe(value);
    expect(secrets.decode(key, value)).toBe(value);
  });

  test('what another machine encrypted: API keys read as empty, private records keep their text', () => {
    const foreign = new Secrets({ ...reversing, decrypt: fail }, log);
    const stored = (key: string, value: unknown) => secrets.encode(key, value);
    expect(foreign.decode('aiConfig', stored('aiConfig', { apiKey: 'k', model: 'm' }))).toEqual({
      apiKey: '',
      model: 'm',
    });
    for (const [key, value] of [
      ['diaries', [{ content: 'a' }]],
      ['dailyReflections', [{ a: 1 }]],
      ['userData', { bazi: {} }],
    ] as const) {
      const private_ = stored(key, value);
      const onSealed = vi.fn();
      expect(foreign.decode(key, private_, onSealed)).toEqual(private_);
      expect(onSealed).toHaveBeenCalledTimes(1);
    }
    expect(foreign.decode('aiModelPresets', stored('aiModelPresets', [{ apiKey: 'k', name: 'n' }]))).toEqual([
      { apiKey: '', name: 'n' },
    ]);
  });

  test('one damaged entry leaves the others readable', () => {
    const stored = secrets.encode('dailyReflections', [{ a: 1 }, { b: 2 }]) as string[];
    stored[0] = `${SECRET_PREFIX}AAAA`;
    expect(secrets.decode('dailyReflections', stored)).toEqual([stored[0], { b: 2 }]);
  });

  test('without any cipher values stay plain records, and one warning is logged', () => {
    const open = new Secrets(missing, log);
    const reflections = [{ a: 1 }];
    expect(open.encode('dailyReflections', reflections)).toBe(reflections);
    expect(open.encode('qweatherApiKey', 'key')).toBe('key');
    expect(log.warn).toHaveBeenCalledTimes(1);
  });
});

describe('a system without protected storage', () => {
  let folder: string;
  let keyPath: string;
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'lorwen-key-'));
    keyPath = join(folder, 'storage.key');
  });
  afterEach(() => rmSync(folder, { recursive: true }));

  const open = (system = missing) => new Secrets(createStorageCipher(system, keyPath, log), log);

  test('encrypts under a key file that only the user can read, and reads it at the next start', () => {
    const stored = open().encrypt('秘密');
    expect(stored).toSatisfy(sealed);
    expect(Buffer.from(stored.slice(SECRET_PREFIX.length), 'base64').includes('秘密')).toBe(false);
    if (process.platform !== 'win32') expect(statSync(keyPath).mode & 0o777).toBe(0o600);
    expect(open().decrypt(stored)).toBe('秘密');
    // Once the system offers protected storage, older values stay readable.
    expect(open(reversing).decrypt(stored)).toBe('秘密');
  });

  test('stands in when the system fails to encrypt', () => {
    const failing = open({ ...reversing, encrypt: fail });
    expect(failing.decrypt(failing.encrypt('key'))).toBe('key');
  });

  test('a changed byte is noticed', () => {
    const bytes = Buffer.from(open().encrypt('diary').slice(SECRET_PREFIX.length), 'base64');
    bytes[bytes.length - 1]! ^= 1;
    expect(open().decrypt(SECRET_PREFIX + bytes.toString('base64'))).toBe('');
  });

  test('an unreadable key file stops reading and writing instead of emptying what it protects', () => {
    const stored = open().encode('aiConfig', { apiKey: 'k' });
    const key = readFileSync(keyPath);
    rmSync(keyPath);
    mkdirSync(keyPath);
    expect(() => open().decode('aiConfig', stored)).toThrow('密钥文件');
    expect(() => open().encode('aiConfig', { apiKey: 'new' })).toThrow('密钥文件');
    rmSync(keyPath, { recursive: true });
    writeFileSync(keyPath, key);
    expect(open().decode('aiConfig', stored)).toEqual({ apiKey: 'k' });
  });

  test('a damaged key file is kept aside, and a new key takes its place', () => {
    const diaries = open().encode('diaries', [{ content: 'old' }]);
    writeFileSync(keyPath, 'short');
    expect(open().decode('diaries', diaries)).toEqual(diaries);
    expect(open().decrypt(open().encrypt('new'))).toBe('new');
    expect(readdirSync(folder)).toContainEqual(expect.stringMatching(/^storage\.key\.corrupt-/));
  });

  test('whoever only reads makes no key in the place of one that is missing', () => {
    const stored = open().encrypt('秘密');
    renameSync(keyPath, `${keyPath}.elsewhere`);
    const secrets = open();
    expect(secrets.decrypt(stored)).toBe('');
    renameSync(`${keyPath}.elsewhere`, keyPath);
    expect(secrets.decrypt(stored)).toBe('秘密');
  });
});
