import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { StoreFiles } from '../../store/main/store-files';
import type { StoreKey } from '../../store/shared/keys';
import { BackupFiles, type BackupKind } from './backup-files';
import { Backups } from './backups';

/** Encrypts the text of a user's name; one that begins with "?" comes from another computer. */
const codec = {
  encode: (key: string, value: unknown) =>
    key === 'userName' && !String(value).startsWith('🔒') ? `🔒${value}` : value,
  decode(key: string, value: unknown, onSealed?: () => void) {
    if (key !== 'userName') return value;
    if (keyFile === 'unreadable') throw new Error('EACCES');
    if (!String(value).startsWith('🔒?')) return String(value).replace('🔒', '');
    onSealed?.();
    return value;
  },
};
let keyFile: 'there' | 'unreadable' = 'there';
const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };

let folder: string;
let now: Date;
let store: StoreFiles;
let backups: Backups;
const inData = (name: string): string => join(folder, 'data', name);
const inBackups = (name: string): string => join(folder, 'backups', name);

/** Starts on what the last run has left. */
function start(): void {
  store = new StoreFiles({ dir: join(folder, 'data'), log, codec, now: () => now });
  const files = new BackupFiles(join(folder, 'backups'), () => now);
  backups = new Backups({ files, store, codec, log, version: '1', now: () => now });
  backups.lookForLost();
  store.loadAll();
}

beforeEach(() => {
  keyFile = 'there';
  folder = mkdtempSync(join(tmpdir(), 'lorwen-backups-'));
  now = new Date(2026, 2, 5, 0, 30, 15);
  start();
});
afterEach(() => rmSync(folder, { recursive: true }));

const files = () => readdirSync(join(folder, 'backups')).sort();
const contentOf = (name: string) => JSON.parse(readFileSync(inBackups(name), 'utf8'));
const diary = (id: number) => ({ id: `diary_${id}`, date: '2026-03-05', content: `第 ${id} 篇`, timestamp: id });
const write = (...ids: number[]): void => store.write('diaries', [...(store.read('diaries') ?? []), ...ids.map(diary)]);
const writtenIds = () => store.read('diaries')?.map(({ timestamp }) => timestamp);

test('a day has one snapshot, the latest, as the data lie on the disk', async () => {
  store.write('userName', '小满');
  await backups.save();
  write(1);
  await backups.save();
  expect(files()).toEqual(['backup-2026-03-05.json']);
  expect(contentOf(files()[0]!)).toEqual({
    userName: '🔒小满',
    diaries: [diary(1)],
    _backupDate: now.toISOString(),
    _version: '1',
  });
});

test('a snapshot needs nothing decrypted', async () => {
  store.write('userName', '小满');
  keyFile = 'unreadable';
  start();
  expect(contentOf(basename(await backups.save()))).toMatchObject({ userName: '🔒小满' });
});

test.each<[string, () => void]>([
  ['damaged', () => writeFileSync(inData('diaries.json'), '')],
  ['deleted by another program', () => rmSync(inData('diaries.json'))],
  ['deleted with the whole data folder', () => rmSync(join(folder, 'data'), { recursive: true })],
])('what a file held before it was %s stays in a backup until it is restored', async (_how, lose) => {
  write(...Array(30).keys());
  await backups.save();
  lose();
  for (let day = 5; day < 30; day++) {
    now = new Date(2026, 2, day, 9);
    start();
    write(100 + day);
    await backups.save();
    await backups.save();
  }
  expect(writtenIds()).not.toContain(0);
  const [held, ...others] = backups.list().filter(({ lost }) => lost.length > 0);
  expect([held, others]).toMatchObject([{ date: '2026-03-05', lost: ['diaries'] }, []]);
  expect(files().filter((name) => !name.includes('safety'))).toHaveLength(14);

  store.write('userName', '小满');
  expect(backups.restore(held!.name, 'lost')).toEqual([]);
  expect([writtenIds()?.length, writtenIds()?.at(-1), store.read('userName')]).toEqual([30 + 25, 0, '小满']);
  expect(backups.list().every(({ lost }) => lost.length === 0)).toBe(true);
});

test.each<[StoreKey, unknown, unknown, unknown]>([
  [
    'moodRecords',
    [{ date: '03-03', mood: 'calm' }],
    [{ date: '03-05', mood: 'happy' }],
    [
      { date: '03-05', mood: 'happy' },
      { date: '03-03', mood: 'calm' },
    ],
  ],
  [
    'bodyStats',
    { heightCm: 170, records: [{ id: 'a', date: '03-03' }] },
    { heightCm: null, records: [{ id: 'b', date: '03-05' }] },
    {
      heightCm: 170,
      records: [
        { id: 'b', date: '03-05' },
        { id: 'a', date: '03-03' },
      ],
    },
  ],
  ['checkInData', { '03-03': true }, { '03-05': true }, { '03-03': true, '03-05': true }],
  // An API key never ends up beside another service's address.
  ['aiConfig', { apiKey: 'old' }, { apiKey: 'new', baseUrl: 'new' }, { apiKey: 'old' }],
])('what is found again of %s stands beside what was written since', async (key, lost, since, together) => {
  store.write(key, lost as never);
  await backups.save();
  writeFileSync(inData(`${key}.json`), '');
  start();
  store.write(key, since as never);
  expect(backups.restore(files()[0]!, 'lost')).toEqual([]);
  expect(store.read(key)).toEqual(together);
});

test('conversations come back with the list that names them', async () => {
  store.write('agentSessions', { s1: { name: '周报' } } as never);
  store.write('agentChatHistory_s1', [{ timestamp: 1, role: 'user', content: '一段对话' }]);
  await backups.save();
  for (const name of ['agentSessions', 'agentChatHistory_s1']) rmSync(inData(`${name}.json`));
  start();
  expect(backups.restore(files()[0]!, 'lost')).toEqual([]);
  expect(store.read('agentChatHistory_s1')).toMatchObject([{ content: '一段对话' }]);
});

test("copies made within one second never take each other's place", async () => {
  write(0);
  await backups.save();
  writeFileSync(inData('diaries.json'), '');
  start();
  write(1);
  // The day's backup makes way for another, and right after it all data are about to be replaced.
  for (const kind of ['daily', 'safety', 'safety'] satisfies BackupKind[]) await backups.save(kind);
  expect(files()).toHaveLength(4);
  const [held] = backups.list().filter(({ lost }) => lost.length > 0);
  expect(backups.restore(held!.name, 'lost')).toEqual([]);
  expect(writtenIds()).toEqual([1, 0]);
});

test('drafts that come and go leave no copies behind', async () => {
  for (let day = 1; day <= 3; day++) {
    start();
    store.write('aiInputDraft', '写到一半');
    await backups.save();
    store.remove('aiInputDraft');
    start();
    await backups.save();
  }
  expect(files()).toEqual(['backup-2026-03-05.json']);
});

test('replaced data are new or old, never none, and keep what only the file knows', async () => {
  write(1);
  store.write('userName', '小满');
  store.write('diaryDrafts', [{ date: '2026-03-05', diaryId: null, text: '写到一半', savedAt: 1 }]);
  store.write('agentSessions', { s1: { name: '周报' } } as never);
  store.write('agentChatHistory_s1', [{ timestamp: 1, role: 'user', content: '一段对话' }]);
  store.write('pomodoroHistory', [{ id: 'p', minutes: 25, endedAt: 1 }]);
  await backups.save('safety');
  expect(backups.clear()).toEqual([]);
  expect(store.keys().sort()).toEqual(['appMode', 'backupMemory', 'pomodoroHistory']);

  mkdirSync(inData('tasks.json'));
  expect(backups.replace(JSON.stringify({ tasks: [], appMode: 'light' }))).toEqual(['tasks']);
  rmSync(inData('tasks.json'), { recursive: true });
  write(2);
  expect(backups.replace('{"diaries":{"not":"a list"},"tasks":[]}')).toEqual(['diaries']);
  expect(writtenIds()).toEqual([2]);

  const copy = files()[0]!;
  writeFileSync(inBackups(copy), `\uFEFF${JSON.stringify({ ...contentOf(copy), tasks: [null, { id: 'old' }] })}`);
  expect(backups.restore(copy)).toEqual([]);
  expect([writtenIds(), store.read('userName'), store.read('agentChatHistory_s1')]).toEqual([
    [1],
    '小满',
    [{ timestamp: 1, role: 'user', content: '一段对话' }],
  ]);
  expect(JSON.parse(readFileSync(inData('tasks.json'), 'utf8'))).toEqual([null, { id: 'old' }]);
});

test('an export can be read everywhere; a backup tells what cannot be read here', async () => {
  store.write('userName', '小满');
  store.write('aiConfig', { apiKey: 'sk-1', model: 'm', baseUrl: '' });
  const exported = (withKeys: boolean) => JSON.parse(backups.export(withKeys));
  expect(exported(false)).toMatchObject({ userName: '小满', aiConfig: { apiKey: '', model: 'm' }, _version: '1' });
  expect(exported(true)).toMatchObject({ aiConfig: { apiKey: 'sk-1' } });

  const file = await backups.save();
  expect(backups.check('backup-2026-03-05.json')).toEqual({ unreadable: [] });
  writeFileSync(file, '{"userName":"🔒?"}');
  expect(backups.check('backup-2026-03-05.json')).toEqual({ unreadable: ['userName'] });
  for (const text of ['', '[1]', '{"other":1}']) {
    writeFileSync(file, text);
    expect(backups.check('backup-2026-03-05.json')).toBeNull();
  }
});

test('14 days and 14 safety copies stay; other files are neither counted nor deleted', async () => {
  const others = ['lorwen-backup-2026-01-01.json', 'backup-old.json', 'zz.json'];
  mkdirSync(inBackups('2026-03-01'), { recursive: true });
  for (const name of others) writeFileSync(inBackups(name), '{}');
  for (let day = 1; day <= 16; day++) {
    now = new Date(2026, 2, day);
    for (const kind of ['daily', 'safety'] satisfies BackupKind[]) await backups.save(kind);
  }
  const daily = files().filter((name) => /^backup-[\d-]+\.json$/.test(name));
  expect([daily.length, daily[0]]).toEqual([14, 'backup-2026-03-03.json']);
  expect(files().filter((name) => name.includes('safety'))).toHaveLength(14);
  expect(files()).toEqual(expect.arrayContaining(others));

  now = new Date(2020, 0, 1);
  await backups.save();
  expect(files()).toContain('backup-2020-01-01.json');
});

test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1048575, '1024.0 KB'],
  [1048576, '1.0 MB'],
])('%d bytes read as %s', (size, text) => {
  mkdirSync(join(folder, 'backups'));
  writeFileSync(inBackups('notes.json'), 'x'.repeat(size));
  expect(backups.list()).toEqual([{ name: 'notes.json', date: 'notes.json', size, sizeStr: text, lost: [] }]);
});

test.each(['../x.json', 'a/b.json', 'CON.json', 'backup.txt', '', '..'])('refuses to read %j', (name) => {
  expect(() => backups.check(name)).toThrow('非法的备份文件名');
});
