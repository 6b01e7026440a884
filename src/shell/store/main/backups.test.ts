/*
 * Saves, lists and reads snapshots in a real temporary folder, so names, replacement and pruning
 * are checked by what lies on the disk. Each test starts with an empty folder and the same time,
 * shared through `dir`, `now` and `backups`. The clock is a closure over `now`, so a test moves
 * time by assigning it before a save.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Backups } from './backups';

/** Encrypts the diaries, and them alone. */
const codec = {
  encode: (key: string, value: unknown) => (key === 'diaries' ? `sealed ${JSON.stringify(value)}` : value),
  // `sealed ` is seven characters long, so `slice(7)` leaves the JSON.
  decode: (key: string, value: unknown) => (key === 'diaries' ? JSON.parse(String(value).slice(7)) : value),
  needsEncoding: () => false,
};

let dir: string;
let now: Date;
let backups: Backups;

beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'lorwen-backups-'));
  // Months count from 0, so this is 5 March, 00:30:15 local time, which gives `2026-03-05` and
  // `003015` in the file names below.
  now = new Date(2026, 2, 5, 0, 30, 15);
  backups = new Backups(dir, codec, () => now);
});
afterEach(() => rmSync(dir, { recursive: true }));

const save = (data: object, kind?: 'safety') => backups.save(JSON.stringify(data), kind);
const files = () => readdirSync(dir).sort();

test('a day has one snapshot, the latest, encrypted on the disk and readable again', () => {
  save({ tasks: [1], diaries: ['a'] });
  save({ tasks: [2], diaries: ['b'] });
  expect(files()).toEqual(['backup-2026-03-05.json']);
  expect(readFileSync(join(dir, files()[0]!), 'utf8')).toContain('sealed');
  expect(JSON.parse(backups.read('backup-2026-03-05.json'))).toEqual({ tasks: [2], diaries: ['b'] });
});

test('text without sensitive keys, or that is no snapshot, is stored as it came', () => {
  for (const text of ['{ "tasks": [] }', '[1, 2]', 'not JSON']) {
    backups.save(text);
    // The spaces in the first text would vanish if it were parsed and written again, so `toBe`
    // shows that the text itself was kept.
    expect(backups.read('backup-2026-03-05.json')).toBe(text);
  }
});

test('a safety copy has a file of its own, which later snapshots of the day leave alone', () => {
  save({ tasks: ['before'] }, 'safety');
  save({ tasks: [] });
  // `-` sorts before `.`, so the safety copy comes first.
  expect(files()).toEqual(['backup-2026-03-05-safety-003015.json', 'backup-2026-03-05.json']);
  expect(backups.list()).toMatchObject([{ date: '2026-03-05' }, { date: '2026-03-05' }]);
});

test('a snapshot that lacks keys does not replace the last copy of them', () => {
  save({ _backupDate: 'a', diaries: ['the only copy'], tasks: [] });
  // `diaries` is missing here, so the first file moves to a safety name; the missing `_backupDate`
  // alone would not cause that.
  save({ tasks: [] });
  expect(JSON.parse(backups.read('backup-2026-03-05-safety-003015.json'))).toMatchObject({
    diaries: ['the only copy'],
  });
});

test('14 days stay; other files are neither counted nor deleted', () => {
  const others = ['lorwen-backup-2026-01-01.json', 'backup-old.json', 'zz.json'];
  for (const name of others) writeFileSync(join(dir, name), '{}');
  mkdirSync(join(dir, '2026-03-01'));
  for (let day = 1; day <= 15; day++) {
    now = new Date(2026, 2, day);
    save({});
  }
  const daily = files().filter((name) => /^backup-\d/.test(name));
  expect([daily.length, daily[0]]).toEqual([14, 'backup-2026-03-02.json']);
  expect(files()).toEqual(expect.arrayContaining(others));

  // The 2020 file sorts first of 15 and would be the one to go, but what was just written is
  // spared.
  now = new Date(2020, 0, 1);
  save({});
  expect(files()).toContain('backup-2020-01-01.json');
});

// The unit is chosen before rounding: 1048575 / 1024 is about 1023.999, which `toFixed(1)` turns
// into 1024.0.
test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1048575, '1024.0 KB'],
  [1048576, '1.0 MB'],
])('%d bytes read as %s', (size, text) => {
  writeFileSync(join(dir, 'notes.json'), 'x'.repeat(size));
  expect(backups.list()).toEqual([{ name: 'notes.json', date: 'notes.json', size, sizeStr: text }]);
});

test.each(['../x.json', 'a/b.json', 'CON.json', 'backup.txt', '', '..'])('refuses to read %j', (name) => {
  expect(() => backups.read(name)).toThrow('非法的备份文件名');
});
