/*
 * Writes data files and backups into a temporary folder and collects the picture names that
 * `namedPictures` draws from them. Each source holds a picture of a different digit, so a missing
 * digit tells which source was overlooked. The other half checks the opposite rule: a source that
 * exists but can't be read must throw, since an incomplete list would let needed pictures be
 * removed.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Secrets } from '../../../shell/store/main/secrets';
import { StoreFiles } from '../../../shell/store/main/store-files';
import { namedPictures } from './named-pictures';

const log = { info() {}, warn() {}, error() {} };
/** Opens only what begins with its own mark, as another computer's storage would not. */
const codec = new Secrets(
  {
    available: () => true,
    encrypt: (text) => Buffer.from(`mine${text}`),
    decrypt(bytes) {
      const text = Buffer.from(bytes).toString();
      if (!text.startsWith('mine')) throw new Error('sealed elsewhere');
      return text.slice(4);
    },
  },
  log,
);

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'named-pictures-'));
  // `find` needs no files in these folders: absent ones name nothing, which differs from damaged
  // ones.
  for (const name of ['data', 'backups']) mkdirSync(join(folder, name));
});
afterEach(() => rmSync(folder, { recursive: true }));

const picture = (digit: string): string => `${digit.repeat(64)}.png`;
const projects = (digit: string) => [{ id: 'p', nodes: [{ id: 'n', content: `wmasset://${picture(digit)}` }] }];
const bin = (digit: string) => [{ id: 't', type: 'workmodeProject', item: projects(digit)[0] }];
/**
 * A text is written as it stands, which allows broken JSON.
 */
const writeData = (key: string, value: unknown): void =>
  writeFileSync(join(folder, 'data', `${key}.json`), typeof value === 'string' ? value : JSON.stringify(value));
/**
 * The byte order mark in front would make `JSON.parse` fail, so the reader has to strip it first.
 */
const writeBackup = (value: unknown): void =>
  writeFileSync(join(folder, 'backups/backup-2026-03-05.json'), `\uFEFF${JSON.stringify(value)}`);

async function find(): Promise<string[]> {
  const store = new StoreFiles({ dir: join(folder, 'data'), log, codec });
  // The stored data are read before and after the backups, so the same names come twice; the set
  // keeps one of each.
  const found = new Set<string>();
  for await (const names of namedPictures({ store, codec, backups: join(folder, 'backups') }))
    for (const name of names) found.add(name);
  return [...found].sort();
}

test('projects, the recycle bin and the backups name pictures, also where they are encrypted', async () => {
  expect(await find()).toEqual([]);
  writeData('workModeProjects', projects('1'));
  writeData('trash', codec.encode('trash', bin('2')));
  writeBackup({ workModeProjects: projects('3'), trash: codec.encode('trash', bin('4')) });
  expect(await find()).toEqual([...'1234'].map(picture));
});

test.each<[string, () => void]>([
  ['projects that are damaged', () => writeData('workModeProjects', '[{"id":')],
  ['a recycle bin that is damaged', () => writeData('trash', '')],
  ['projects lost in an earlier run', () => writeData('backupMemory', { present: [], lost: { workModeProjects: [] } })],
  ['a recycle bin of another computer', () => writeData('trash', ['lwenc:v1:AAAA'])],
  ['a backup of another computer', () => writeBackup({ trash: ['lwenc:v1:AAAA'] })],
])('%s could name any picture', async (_what, lose) => {
  // The damage must be on disk before `find` opens the store.
  lose();
  await expect(find()).rejects.toThrow(/损坏|解密/);
});
