import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openListFile } from './open-list';
import { Secrets } from './secrets';
import { createStorageCipher } from './storage-cipher';

const log = { info: () => {}, warn: () => {}, error: () => {} };
const none = (): never => {
  throw new Error('none');
};
const noSystem = { available: () => false, encrypt: none, decrypt: none };
const diary = { id: 'diary_1', date: '2025-03-07', content: '河边的银杏黄了' };

test('a thread reads a list that the key file has encrypted, and leaves anything unusual to the main process', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'lorwen-list-'));
  const [path, keyPath] = [join(dir, 'diaries.json'), join(dir, 'storage.key')];
  const file = { path, key: 'diaries', keyPath };
  const stored = new Secrets(createStorageCipher(noSystem, keyPath, log), log).encode('diaries', [diary]) as unknown[];
  const read = (text: string) => {
    writeFileSync(path, text);
    return openListFile(file);
  };
  expect(await read(JSON.stringify(stored))).toEqual({
    stored,
    opened: [diary],
    json: Buffer.from(JSON.stringify([diary])),
  });
  expect(await read(JSON.stringify([diary]))).toBeNull(); // To be encrypted first.
  expect(await read('[{"content":')).toBeNull();
  writeFileSync(keyPath, 'x'.repeat(32));
  expect(await read(JSON.stringify(stored))).toBeNull();
  writeFileSync(keyPath, 'damaged');
  expect(await read(JSON.stringify(stored))).toBeNull();
  expect(readFileSync(keyPath, 'utf8')).toBe('damaged');
  rmSync(keyPath);
  expect(await read(JSON.stringify(stored))).toBeNull();
});
