import {
  cpSync,
  existsSync,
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
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { keepUnfinishedIn } from '../../../base/files/main/unfinished';
import { StoreFiles } from '../../store/main/store-files';
import type { StoreKey } from '../../store/shared/keys';
import { BackupFiles, type BackupKind } from './backup-files';
import { Backups } from './backups';

/** `size`: how many bytes the folder may hold. `move`: called before each file gets another name. */
const disk = vi.hoisted(() => ({ size: Number.POSITIVE_INFINITY, move: () => {} }));
vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>();
  return {
    ...fs,
    writeFileSync(file: number, content: string | Uint8Array) {
      if (used() + Buffer.byteLength(content) > disk.size) throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' });
      fs.writeFileSync(file, content);
    },
    renameSync(from: string, to: string) {
      disk.move();
      fs.renameSync(from, to);
    },
  };
});
/** Folders that a kill leaves as they are. */
const WRITTEN = ['data', 'unfinished'];
/** In bytes. */
function used(): number {
  const files = [...WRITTEN, 'backups'].flatMap((name) =>
    existsSync(join(folder, name)) ? readdirSync(join(folder, name)).map((file) => join(folder, name, file)) : [],
  );
  return files.reduce((sum, file) => sum + statSync(file).size, 0);
}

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
  keepUnfinishedIn(join(folder, 'unfinished'));
  store = new StoreFiles({ dir: join(folder, 'data'), log, codec, now: () => now });
  const files = new BackupFiles(join(folder, 'backups'), () => now);
  backups = new Backups({ files, store, codec, log, version: '1', now: () => now });
  backups.takeBack();
  backups.lookForLost();
  store.loadAll();
}

beforeEach(() => {
  keyFile = 'there';
  folder = mkdtempSync(join(tmpdir(), 'lorwen-backups-'));
  Object.assign(disk, { size: Number.POSITIVE_INFINITY, move() {} });
  now = new Date(2026, 2, 5, 0, 30, 15);
  start();
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Of the data from before; needed only when the replacement is cut off. */
const COPY = 'backup-2026-03-05-safety-003015.json';
const files = () => readdirSync(join(folder, 'backups')).sort();
const contentOf = (name: string) => JSON.parse(readFileSync(inBackups(name), 'utf8'));
const diary = (id: number) => ({ id: `diary_${id}`, date: '2026-03-05', content: `第 ${id} 篇`, timestamp: id });
const write = (...ids: number[]): void => store.write('diaries', [...(store.read('diaries') ?? []), ...ids.map(diary)]);
const writtenIds = () => store.read('diaries')?.map(({ timestamp }) => timestamp);

test('of a day the first snapshot and the newest stay, as the data lie on the disk', async () => {
  for (const minute of [30, 31, 32]) {
    now = new Date(2026, 2, 5, 0, minute, 15);
    write(minute);
    await backups.save();
  }
  expect(files()).toEqual(['backup-2026-03-05-later-003215.json', 'backup-2026-03-05.json']);
  expect(files().map((name) => contentOf(name).diaries.length)).toEqual([3, 1]);
  expect(backups.list()).toMatchObject([{ date: '2026-03-05', time: '00:32' }, { name: 'backup-2026-03-05.json' }]);
});

test('a snapshot tells what lies on the disk, and where it comes from', async () => {
  store.write('userName', '小满');
  write(1);
  await backups.save();
  expect(contentOf(files()[0]!)).toEqual({
    userName: '🔒小满',
    diaries: [diary(1)],
    _backupDate: now.toISOString(),
    _version: '1',
    _lastKey: 84,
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
  expect(new Set(files().map((name) => name.slice(0, 'backup-2026-03-05'.length))).size).toBe(15);

  store.write('userName', '小满');
  backups.restore(held!.name, 'lost', COPY);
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
  backups.restore(files()[0]!, 'lost', COPY);
  expect(store.read(key)).toEqual(together);
});

test('conversations come back with the list that names them', async () => {
  store.write('agentSessions', { s1: { name: '周报' } } as never);
  store.write('agentChatHistory_s1', [{ timestamp: 1, role: 'user', content: '一段对话' }]);
  await backups.save();
  for (const name of ['agentSessions', 'agentChatHistory_s1']) rmSync(inData(`${name}.json`));
  start();
  backups.restore(files()[0]!, 'lost', COPY);
  expect(store.read('agentChatHistory_s1')).toMatchObject([{ content: '一段对话' }]);
});

test("copies made within one second never take each other's place", async () => {
  write(0);
  await backups.save();
  writeFileSync(inData('diaries.json'), '');
  start();
  write(1);
  // Right after the day's backup all data are about to be replaced.
  for (const kind of ['daily', 'safety', 'safety'] satisfies BackupKind[]) await backups.save(kind);
  expect(files()).toHaveLength(4);
  const [held] = backups.list().filter(({ lost }) => lost.length > 0);
  backups.restore(held!.name, 'lost', COPY);
  expect(writtenIds()).toEqual([1, 0]);
});

test('what the user keeps stays as it was, whatever the day brings', async () => {
  write(1);
  const own = basename(await backups.save('own'));
  write(2);
  for (let day = 0; day < 15; day++) {
    now = new Date(now.getTime() + 86_400_000);
    await backups.save();
  }
  expect(contentOf(own)).toMatchObject({ diaries: [diary(1)] });
  expect(files()).toHaveLength(15);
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
  expect(files()).toHaveLength(2);
});

test('replaced data are new or old, never none, and keep what only the file knows', async () => {
  write(1);
  store.write('userName', '小满');
  store.write('appMode', 'light');
  store.write('diaryDrafts', [{ date: '2026-03-05', diaryId: null, text: '写到一半', savedAt: 1 }]);
  store.write('agentSessions', { s1: { name: '周报' } } as never);
  store.write('agentChatHistory_s1', [{ timestamp: 1, role: 'user', content: '一段对话' }]);
  store.write('pomodoroHistory', [{ id: 'p', minutes: 25, endedAt: 1 }]);
  const copy = basename(await backups.save('safety'));
  backups.clear(copy, ['appMode'], false);
  expect(store.keys().sort()).toEqual(['appMode', 'backupMemory']);

  mkdirSync(inData('tasks.json'));
  expect(() => backups.import(JSON.stringify({ diaries: [diary(9)], tasks: [], appMode: 'dark' }), copy)).toThrow(
    process.platform === 'win32' ? 'EPERM' : 'EISDIR',
  );
  expect([store.read('appMode'), store.read('diaries')]).toEqual(['light', null]);
  rmSync(inData('tasks.json'), { recursive: true });
  write(2);
  writeFileSync(inBackups(copy), `\uFEFF${JSON.stringify({ ...contentOf(copy), tasks: [null, { id: 'old' }] })}`);
  backups.restore(copy, 'all', copy);
  expect([writtenIds(), store.read('userName'), store.read('agentChatHistory_s1')]).toEqual([
    [1],
    '小满',
    [{ timestamp: 1, role: 'user', content: '一段对话' }],
  ]);
  expect(JSON.parse(readFileSync(inData('tasks.json'), 'utf8'))).toEqual([null, { id: 'old' }]);
});

/** What a kill before each step of the disk would leave. */
function copyAtEachStep(act: () => void): string[] {
  const moments: string[] = [];
  disk.move = () => {
    moments.push(join(folder, `moment ${moments.length}`));
    for (const name of WRITTEN) cpSync(join(folder, name), join(moments.at(-1)!, name), { recursive: true });
  };
  act();
  disk.move = () => {};
  return moments;
}

function startFrom(moment: string, room: 'full' | 'enough' = 'enough'): void {
  for (const name of WRITTEN) {
    rmSync(join(folder, name), { recursive: true });
    renameSync(join(moment, name), join(folder, name));
  }
  if (room === 'full') disk.size = used();
  start();
  disk.size = Number.POSITIVE_INFINITY;
}

test('wherever a replacement is cut off, the next start finds the data from before, and tells it once', async () => {
  const KEYS = ['userName', 'diaries', 'tasks', 'budgets', 'agentSessions', 'agentChatHistory_s1'] as const;
  const held = () => KEYS.map((key) => store.readWhole(key));
  const other = { tasks: [{ id: 'new', text: '新' }], userName: '别人', agentSessions: { s1: { name: '新' } } };
  write(1);
  store.write('userName', '小满');
  store.write('budgets', { '2026-03': 100 });
  const copy = basename(await backups.save('safety'));
  const before = held();
  const text = JSON.stringify({ ...other, agentChatHistory_s1: [{ timestamp: 1 }] });
  const moments = copyAtEachStep(() => backups.import(text, copy));
  const after = held();
  const isNoted = moments.map((moment) =>
    readdirSync(join(moment, 'data')).some((name) => name.startsWith('dataReplacement')),
  );
  expect(isNoted.filter(Boolean).length).toBeGreaterThan(5);
  for (const [step, moment] of moments.entries()) {
    startFrom(moment, 'full');
    const isOver = step > isNoted.lastIndexOf(true);
    const told = isNoted[step] ? { name: '导入', isWhole: true } : null;
    expect([held(), backups.tellTakenBack()]).toEqual([isOver ? after : before, told]);
    expect(backups.tellTakenBack()).toBeNull();
    start();
    expect([held(), backups.tellTakenBack()]).toEqual([isOver ? after : before, null]);
    expect(backups.list().every(({ lost }) => lost.length === 0)).toBe(true);
  }
});

test.each(['full', 'locked'])('a disk that is %s at any step of a restore changes nothing', async (how) => {
  const KEYS = ['diaries', 'userName', 'tasks', 'budgets'] as const;
  const held = () => KEYS.map((key) => store.readWhole(key));
  write(1);
  store.write('userName', '小满');
  store.write('budgets', { '2026-03': 100 });
  const old = basename(await backups.save('safety'));
  write(2, 3);
  store.write('userName', '长得多的名字');
  store.write('tasks', [{ id: 'new', text: '新' }] as never);
  store.remove('budgets');
  const copy = basename(await backups.save('safety'));
  const before = held();
  let tries = 0;
  for (let isDone = false; !isDone; tries++) {
    let moves = 0;
    const refused = tries;
    if (how === 'full') disk.size = used() + tries * 10;
    else
      disk.move = () => {
        if (moves++ === refused) throw new Error('EIO');
      };
    try {
      backups.restore(old, 'all', copy);
      isDone = true;
    } catch (error) {
      expect(String(error)).toMatch(/ENOSPC|EIO/);
      expect(held()).toEqual(before);
      disk.move = () => {};
      start();
      expect([held(), backups.tellTakenBack()]).toEqual([before, null]);
    }
  }
  expect(tries).toBeGreaterThan(4);
  start();
  expect(held()).toEqual([[diary(1)], '小满', null, { '2026-03': 100 }]);
});

test('what was half replaced stays in a copy when it is taken back', async () => {
  write(1);
  const copy = basename(await backups.save('safety'));
  write(2);
  store.write('dataReplacement', { name: '恢复', copy });
  start();
  expect([writtenIds(), contentOf(files().at(-1)!).diaries]).toEqual([[1], [diary(1), diary(2)]]);
});

test('a replacement that failed is never taken back, though its note was held for a moment', async () => {
  write(1);
  const copy = basename(await backups.save('safety'));
  const held = vi.spyOn(store, 'remove').mockImplementation(() => {
    throw new Error('EBUSY');
  });
  mkdirSync(inData('tasks.json'));
  expect(() => backups.import('{"tasks":[]}', copy)).toThrow();
  rmSync(inData('tasks.json'), { recursive: true });
  held.mockRestore();
  backups.tellTakenBack();
  write(2);
  start();
  expect([writtenIds(), backups.tellTakenBack()]).toEqual([[1, 2], null]);
});

test.each(['lost', 'all'] as const)('wherever a recovery is cut off, it is offered again: %s', async (part) => {
  write(1);
  const held = basename(await backups.save());
  writeFileSync(inData('diaries.json'), '');
  start();
  write(2);
  const copy = basename(await backups.save('safety'));
  const moments = copyAtEachStep(() => backups.restore(held, part, copy));
  expect(moments.length).toBeGreaterThan(2);
  for (const moment of moments) {
    startFrom(moment);
    const isOffered = backups.list().some(({ name, lost }) => name === held && lost.includes('diaries'));
    expect(isOffered || writtenIds()?.includes(1)).toBe(true);
  }
});

test('one odd value in a foreign text keeps out nothing but itself, and leaves what is here', async () => {
  write(1);
  store.write('budgets', { '2026-03': 100 });
  const agentSessions = { s1: { name: '周报' }, '../s 2': { name: '没有文件能叫这个名字' } };
  const text = JSON.stringify({ diaries: '写坏了', budgets: [], tasks: [{ id: 'a', text: '浇花' }], agentSessions });
  expect(backups.import(text, COPY)).toEqual(['diaries', 'budgets']);
  const held = [writtenIds(), store.read('budgets'), store.read('tasks')];
  expect(held).toEqual([[1], { '2026-03': 100 }, [{ id: 'a', text: '浇花' }]]);
  expect(contentOf(basename(await backups.save()))).toMatchObject({ agentSessions, diaries: [diary(1)] });
});

test('what a text of an earlier edition could not hold stays as it is', () => {
  const round = { id: 'p', minutes: 25, endedAt: 1 };
  store.write('pomodoroHistory', [round]);
  write(1);
  backups.import('{"tasks":[]}', COPY);
  expect([store.read('pomodoroHistory'), store.read('diaries')]).toEqual([[round], null]);
  const exported = backups.export(false);
  backups.clear(COPY, [], false);
  expect(store.read('pomodoroHistory')).toBeNull();
  backups.import(exported, COPY);
  expect(store.read('pomodoroHistory')).toEqual([round]);
});

test('an export without API keys and logins leaves those that are here, each with its own service', () => {
  const model = (baseUrl: string, apiKey: string) => ({ baseUrl, apiKey, model: 'm' });
  const preset = (id: string, baseUrl: string, apiKey: string) => ({ id, ...model(baseUrl, apiKey) });
  const own = {
    aiConfig: model('https://a', 'sk-a'),
    visionConfig: model('https://a', 'sk-v'),
    aiModelPresets: [preset('1', 'https://a', 'sk-1'), preset('2', 'https://a', 'sk-2')],
    searchConfig: { provider: 'tavily', apiKey: 'tvly' },
    qweatherApiKey: 'weather',
    proxyConfig: { mode: 'manual', http: 'http://me:pass@proxy:80', https: 'http://me:pass@proxy:81' },
  };
  for (const [key, value] of Object.entries(own)) store.write(key, value);
  const exported = JSON.parse(backups.export(false));
  const held = () => Object.fromEntries(Object.keys(own).map((key) => [key, store.read(key)]));
  backups.import(JSON.stringify(exported), COPY);
  expect(held()).toEqual(own);

  const { aiConfig, aiModelPresets, searchConfig, proxyConfig } = exported;
  const changed = {
    ...exported,
    aiConfig: { ...aiConfig, baseUrl: 'https://b' },
    aiModelPresets: [preset('0', 'https://a', ''), { ...aiModelPresets[1], baseUrl: 'https://b' }, aiModelPresets[0]],
    visionConfig: model('https://a', 'another'),
    searchConfig: { ...searchConfig, provider: 'serper' },
    qweatherApiHost: 'other.example',
    proxyConfig: { ...proxyConfig, http: 'http://other:80' },
  };
  backups.import(JSON.stringify(changed), COPY);
  expect(held()).toEqual({
    aiConfig: model('https://b', ''),
    aiModelPresets: [preset('0', 'https://a', ''), preset('2', 'https://b', ''), preset('1', 'https://a', 'sk-1')],
    visionConfig: model('https://a', 'another'),
    searchConfig: { provider: 'serper', apiKey: '' },
    qweatherApiKey: '',
    proxyConfig: { mode: 'manual', http: 'http://other:80', https: 'http://me:pass@proxy:81' },
  });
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

test('the oldest copy can be restored, though another is made right before', async () => {
  write(1);
  const oldest = basename(await backups.save('safety'));
  for (let copies = 1; copies < 14; copies++) await backups.save('safety');
  write(2);
  backups.check(oldest);
  backups.restore(oldest, 'all', basename(await backups.save('safety')));
  expect(writtenIds()).toEqual([1]);
});

test('a backup that the user is shown can be restored, though the next one has been made by itself', async () => {
  await backups.save();
  write(1);
  const later = basename(await backups.save());
  expect(backups.offer().map(({ name }) => name)).toContain(later);
  write(2);
  now = new Date(2026, 2, 5, 0, 31);
  await backups.save();
  backups.check(later);
  const copy = basename(await backups.save('safety'));
  backups.restore(later, 'all', copy);
  expect(writtenIds()).toEqual([1]);
  // Once nobody chooses any more, it goes as the others do.
  backups.check(copy);
  await backups.save();
  expect(files().filter((name) => name.includes('later'))).toHaveLength(1);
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

test('backups of a clock that was ahead count as the oldest', async () => {
  const made = (from: number, to: number) => files().filter((name) => name >= day(from) && name <= day(to)).length;
  const day = (date: number) => `backup-2026-03-${String(date).padStart(2, '0')}.json`;
  const saveOn = async (...dates: number[]) => {
    for (const date of dates) {
      now = new Date(2026, 2, date);
      await backups.save();
    }
  };
  write(1);
  await saveOn(1, 2, 3);
  store.write('diaries', []);
  await saveOn(28, 29);
  write(4);
  await saveOn(4);
  expect(backups.list().map(({ date }) => date.slice(-2))).toEqual(['04', '03', '02', '01', '29', '28']);
  rmSync(inData('diaries.json'));
  start();
  expect(backups.list().filter(({ lost }) => lost.length > 0)).toMatchObject([{ date: '2026-03-04' }]);
  backups.restore(day(4), 'lost', COPY);
  await saveOn(5, 6, 7, 8, 9, 10, 11, 12, 13, 14);
  expect([made(1, 14), made(28, 29)]).toEqual([14, 0]);
});

test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1048575, '1024.0 KB'],
  [1048576, '1.0 MB'],
])('%d bytes read as %s', (size, text) => {
  mkdirSync(join(folder, 'backups'));
  writeFileSync(inBackups('notes.json'), 'x'.repeat(size));
  expect(backups.list()).toEqual([{ name: 'notes.json', date: 'notes.json', time: '', size, sizeStr: text, lost: [] }]);
});

test.each(['../x.json', 'a/b.json', 'CON.json', 'backup.txt', '', '..'])('refuses to read %j', (name) => {
  expect(() => backups.check(name)).toThrow('非法的备份文件名');
});
