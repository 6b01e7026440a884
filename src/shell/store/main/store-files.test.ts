import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Secrets } from './secrets';
import { StoreFiles } from './store-files';
import { cipherOf } from './test-cipher';

const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
const plain = { encode: (_key: string, value: unknown) => value, decode: (_key: string, value: unknown) => value };
const now = () => new Date(2025, 2, 7, 8, 5, 9, 42);

let dir: string;
const open = (codec = {}) => new StoreFiles({ dir, log, now, codec: { ...plain, ...codec } });
let saves = 0;
/** A page gives keys another value, as if it had had none before. */
const save = (store: StoreFiles, values: object, knownFailure = 0) => {
  const changes = Object.entries(values).map(([key, to]) => ({ key, change: { to }, knownFailure }));
  return store.save({ page: 'page', save: ++saves, changes });
};
const task = (id: string) => ({ id, text: id });
/** What the system says where a folder stands in a file's place. */
const TAKEN = process.platform === 'win32' ? 'EPERM' : 'EISDIR';
/** A file that is there but cannot be read. A junction is a link that Windows lets everybody make. */
const putUnreadable = (name: string) => symlinkSync(join(dir, name), join(dir, name), 'junction');
/** `age` in seconds. */
const put = (name: string, text: string, age = 0) => {
  writeFileSync(join(dir, name), text);
  setAge(name, age);
};
const setAge = (name: string, age: number) => utimesSync(join(dir, name), 1_700_000_000 - age, 1_700_000_000 - age);
const onDisk = (key: string) => JSON.parse(readFileSync(join(dir, `${key}.json`), 'utf8'));

beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'lorwen-data-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(dir, { recursive: true });
});

describe('saving', () => {
  beforeEach(() => {
    vi.useFakeTimers();
    saves = 0;
  });

  test('saves within 150 ms become one write with the last value, and settle together', async () => {
    const store = open();
    const first = save(store, { userName: 'a' });
    vi.advanceTimersByTime(100);
    const second = save(store, { userName: 'b' });
    vi.advanceTimersByTime(49);
    expect([store.readFromDisk('userName'), store.read('userName')]).toEqual([null, 'b']);
    vi.advanceTimersByTime(1);
    expect(onDisk('userName')).toBe('b');
    expect(await Promise.all([first, second])).toEqual([{ ok: true }, { ok: true }]);
  });

  test('a change from the main process builds on what the page has just saved', async () => {
    const store = open();
    void save(store, { tasks: [task('page')] });
    store.update('tasks', (tasks) => [...tasks!, task('agent') as never]);
    vi.runAllTimers();
    expect(onDisk('tasks')).toEqual([task('page'), task('agent')]);
  });

  test('a deleted key stays deleted: no waiting save, no left-over journal brings it back', async () => {
    const store = open();
    put('tasks.json.journal', '["old"]');
    const saved = save(store, { tasks: [] });
    store.remove('tasks');
    vi.runAllTimers();
    expect(await saved).toEqual({ ok: true });
    expect(open().loadAll().data).toEqual({});
  });

  test.each([undefined, () => {}, 'no list'])('%j is no value and changes nothing', (value) => {
    const store = open();
    store.write('tasks', [task('a')] as never);
    expect(() => store.write('tasks', value as never)).toThrow(TypeError);
    expect(onDisk('tasks')).toEqual([task('a')]);
  });

  test('what a page has from elsewhere is stored whole, and seen as far as it has its form', () => {
    const store = open();
    const told: unknown[] = [];
    store.updates.add(({ values }) => told.push(...values));
    void save(store, { tasks: [null, task('a')] });
    vi.runAllTimers();
    expect([store.read('tasks'), onDisk('tasks')]).toEqual([[task('a')], [null, task('a')]]);
    expect(told).toEqual([{ key: 'tasks', steps: [expect.objectContaining({ save: 1 }), {}] }]);
  });

  test('values that were saved together reach the disk in their order, or not at all', async () => {
    const store = open();
    store.write('trash', []);
    mkdirSync(join(dir, 'tasks.json'));
    const both = save(store, { trash: [{ id: 't', type: 'task', item: {} }], tasks: [] });
    // Made before anybody can know that the one before it fails.
    const later = save(store, { trash: [] });
    vi.advanceTimersByTime(150);
    await expect(both).rejects.toThrow(TAKEN);
    await expect(later).rejects.toThrow(TAKEN);
    await expect(save(store, { trash: ['after'] })).rejects.toThrow(TAKEN);
    expect(onDisk('trash')).toEqual([]);
    const knowing = save(store, { trash: ['knowing'] }, saves);
    vi.advanceTimersByTime(150);
    await knowing;
    expect(onDisk('trash')).toEqual(['knowing']);
  });

  test('deleting and restoring at once keep their own order on the disk', () => {
    const store = open();
    const order: string[] = [];
    store.updates.add(({ values }) => order.push(values.map(({ key }) => key).join()));
    void save(store, { trash: [], tasks: [] });
    void save(store, { tasks: [task('a')] });
    void save(store, { tasks: [], trash: [] });
    void save(store, { userName: 'a' });
    vi.advanceTimersByTime(150);
    expect(order).toEqual(['trash,tasks', 'tasks,trash', 'userName']);
  });

  const long = { ...task('long'), text: '长'.repeat(2_000_000) };
  const added = [long, task('new')];
  test.each<[string, (store: StoreFiles) => unknown, string[] | string]>([
    ['nothing happens', () => {}, ['long']],
    ['the page changes it again', (store) => save(store, { tasks: added }), ['long', 'new']],
    ['the main process changes it', (store) => store.write('tasks', added as never), ['long', 'new']],
    ['its place is taken', () => mkdirSync(join(dir, 'tasks.json')), TAKEN],
  ])('a long list is written while the process goes on, and meanwhile %s', async (_what, act, expected) => {
    const store = open();
    const saved = save(store, { userName: '小满', tasks: [long] }).catch(({ code }) => code);
    vi.advanceTimersByTime(150);
    expect(existsSync(join(dir, 'userName.json'))).toBe(false);
    act(store);
    const answer = await saved;
    expect(answer.ok ? onDisk('tasks').map(({ id }: { id: string }) => id) : answer).toEqual(expected);
    vi.useRealTimers();
    await expect.poll(() => readdirSync(dir)).toEqual(answer.ok ? ['tasks.json', 'userName.json'] : ['tasks.json']);
  });
});

describe('loading everything', () => {
  test('holds what was saved a moment ago', () => {
    const store = open();
    store.write('userName', 'old');
    void save(store, { userName: 'new' });
    expect(store.loadAll()).toEqual({
      data: { userName: 'new' },
      corruptKeys: [],
      lockedKeys: [],
      sealed: {},
      number: 2,
    });
  });

  test('a file that does not parse is set aside with its content, once', () => {
    put('diaries.json', '[{"content":');
    put('diaries.corrupt-20250307-080509-042', 'an earlier one');
    put('tasks.json', '[]');
    expect(open().loadAll()).toMatchObject({ data: { tasks: [] }, corruptKeys: ['diaries'] });
    expect(readFileSync(join(dir, 'diaries.corrupt-20250307-080509-042-2'), 'utf8')).toBe('[{"content":');
    expect(open().loadAll().corruptKeys).toEqual([]);
  });

  test('a damaged key is still reported after a change or a failure came between its finding and the page', () => {
    put('diaries.json', '[{"content":');
    const store = open();
    store.readAhead();
    store.write('tasks', []);
    putUnreadable('locked.json');
    expect(() => store.loadAll()).toThrow();
    rmSync(join(dir, 'locked.json'));
    expect(store.loadAll()).toMatchObject({ data: { tasks: [] }, corruptKeys: ['diaries'] });
    expect(store.loadAll().corruptKeys).toEqual([]);
  });

  test('what is written while a long encrypted list is read ahead counts, and what cannot be decrypted is reported', async () => {
    const diary = (id: string, content = 'sealed') => ({ id, date: '2025-03-07', content });
    const list = Array.from({ length: 1000 }, (_, index) => diary(`${index}`));
    put('diaries.json', JSON.stringify(list));
    const opened = (value: unknown) => (value as typeof list).map((entry) => ({ ...entry, content: 'opened' }));
    const store = open({ decode: (_key: string, value: unknown) => opened(value) });
    const reading = store.readAhead();
    store.write('diaries', [diary('new', 'opened') as never]);
    await reading;
    expect(store.loadAll().data).toEqual({ diaries: [diary('new', 'opened')] });

    put('diaries.json', JSON.stringify(list));
    const prepare = vi.fn();
    await open({ decode: (_key: string, value: unknown) => opened(value) }).readAhead(prepare);
    expect(prepare.mock.calls).toEqual([[opened(list), undefined]]);

    const locked = open({
      decode(_key: string, value: unknown, onSealed: () => void) {
        onSealed();
        return value;
      },
    });
    await locked.readAhead();
    expect(locked.loadAll().sealed).toEqual({ diaries: 1 });
  });

  test('a thread opens what is long, and what it leaves or fails at is opened here', async () => {
    const stored = [{ id: 'a', date: '2025-03-07', content: 'sealed'.repeat(200_000) }];
    const opened = [{ ...stored[0]!, content: 'by a thread' }];
    put('diaries.json', JSON.stringify(stored));
    put('dailyReflections.json', '[]');
    for (const answer of [
      async () => ({ stored, opened }),
      async () => null,
      () => Promise.reject(new Error('ended')),
    ]) {
      const openBeside = vi.fn(answer);
      const store = new StoreFiles({ dir, log, codec: plain, openBeside });
      await store.readAhead();
      expect(openBeside.mock.calls).toEqual([['diaries', join(dir, 'diaries.json')]]);
      expect(store.read('diaries')).toEqual((await answer().catch(() => null))?.opened ?? stored);
    }
  });

  test('a healthy file that cannot be read makes the load fail and stays where it is', () => {
    putUnreadable('tasks.json');
    expect(() => open().loadAll()).toThrow();
    expect(readdirSync(dir)).toEqual(['tasks.json']);
  });

  test('what was in a lost file can be read while it cannot be written, and is written again once it can', () => {
    const store = open();
    store.write('userName', '小满');
    rmSync(join(dir, 'userName.json'));
    mkdirSync(join(dir, 'userName.json'));
    expect(store.read('userName')).toBe('小满');
    rmSync(join(dir, 'userName.json'), { recursive: true });
    store.flush();
    expect(onDisk('userName')).toBe('小满');
  });

  test('a value that cannot be decrypted is reported, and not written over until it can', () => {
    put('userName.json', '"sealed"');
    const decode = vi
      .fn(() => 'open')
      .mockImplementationOnce(() => {
        throw new Error('no key');
      })
      .mockImplementationOnce(() => {
        throw new Error('no key');
      });
    const store = open({ decode });
    expect(store.loadAll()).toMatchObject({ data: {}, corruptKeys: [], lockedKeys: ['userName'] });
    expect(() => store.write('userName', '')).toThrow('无法解密');
    expect(onDisk('userName')).toBe('sealed');

    expect(store.loadAll()).toMatchObject({ data: { userName: 'open' }, lockedKeys: [] });
    store.write('userName', 'new');
    expect(onDisk('userName')).toBe('new');
  });

  test('values found in plain text are encrypted on the disk', () => {
    put('userName.json', '"open"');
    const store = open({ encode: () => 'sealed', decode: () => 'open' });
    expect(store.loadAll().data).toEqual({ userName: 'open' });
    expect(onDisk('userName')).toBe('sealed');
  });

  test('takes any file name for a key, and neither folders nor what macOS lays beside files', () => {
    put('__proto__.json', '{"polluted":true}');
    put('._tasks.json', '\0');
    mkdirSync(join(dir, 'folder.json'));
    const { data, corruptKeys } = open().loadAll();
    expect([Object.keys(data), corruptKeys]).toEqual([['__proto__'], []]);
    expect(data.polluted).toBeUndefined();
  });
});

test('snapshots join what lies on the disk, and set aside what is damaged', () => {
  put('tasks.json', `\uFEFF${JSON.stringify([null, task('a')])}`);
  put('diaries.json', '[{"content":');
  const store = open();
  const damaged: string[] = [];
  store.damaged.add((key) => damaged.push(key));
  void save(store, { userName: '小满' });
  const joined = store.joinStored(['tasks', 'diaries', 'userName', 'budgets'], { _version: '1' });
  expect(JSON.parse(Buffer.concat(joined).toString())).toEqual({
    tasks: [null, task('a')],
    userName: '小满',
    _version: '1',
  });
  expect([damaged, store.keys().sort()]).toEqual([['diaries'], ['tasks', 'userName']]);
  expect(Buffer.concat(store.joinStored([])).toString()).toBe('{}');
});

test('the phone gets all of a value, or nothing while a part of it stays sealed', async () => {
  put('tasks.json', JSON.stringify([null, task('a')]), 60);
  const store = open({
    decode: (key: string, value: unknown, onSealed: () => void) => {
      if (key === 'aiConfig' && JSON.stringify(value).includes('sealed')) onSealed();
      return value;
    },
  });
  expect(store.readOpened('tasks')).toEqual({ value: [null, task('a')], time: 1_699_999_940_000 });
  const told: unknown[] = [];
  store.updates.add(({ values }) => told.push(...values[0]!.steps));
  const at = (updatedAt: number) => ({ ...task('b'), updatedAt });
  const replace = (content: unknown, time = 0, isDue = true) =>
    store.replaceOpened('tasks', content, time, () => isDue);
  expect(await replace([null, at(5), task('a')], 1_600_000_000_000)).toBe(true);
  expect(store.readOpened('tasks')).toEqual({ value: [null, at(5), task('a')], time: 1_600_000_000_000 });
  expect(store.read('tasks')).toEqual([at(5), task('a')]);
  // Pages let no record's time go back, so they must read this one anew.
  await replace([at(3)]);
  expect(await replace([], 0, false)).toBe(false);
  expect(told).toEqual([{ change: expect.anything() }, {}]);
  await expect(replace({})).rejects.toThrow('No value of tasks');

  put('aiConfig.json', '{"apiKey":"sealed"}');
  expect(() => store.readOpened('aiConfig')).toThrow('无法解密');
  store.write('aiConfig', { apiKey: 'typed again' } as never);
  expect(store.readOpened('aiConfig').value).toEqual({ apiKey: 'typed again' });
});

test('an API key that only another edition can decrypt stays on the disk until another is typed', () => {
  const edition = (name: string): StoreFiles => new StoreFiles({ dir, log, codec: new Secrets(cipherOf(name), log) });
  const a = { baseUrl: 'https://a', apiKey: 'sk-a', model: 'm' };
  const preset = { ...a, id: '1', name: '', provider: 'custom', needsKey: true, createdAt: '' as const, isSeed: false };
  const login = { mode: 'manual', http: 'http://me:pass@proxy:80', https: '' } as const;
  const first = edition('first');
  first.write('aiConfig', a);
  first.write('aiModelPresets', [preset, { ...preset, id: '2' }]);
  first.write('proxyConfig', login);

  const second = edition('second');
  const change = (config: Partial<typeof a>) => second.update('aiConfig', (value) => ({ ...value!, ...config }));
  expect(second.read('aiConfig')).toEqual({ ...a, apiKey: '' });
  change({ model: 'n' });
  change({ model: 'o' });
  second.update('proxyConfig', (value) => ({ ...value!, mode: 'system' as never }));
  second.update('aiModelPresets', (list) => [
    { ...list![1]!, apiKey: 'typed' },
    { ...list![0]!, name: '新' },
  ]);
  expect(edition('first').read('aiConfig')).toEqual({ ...a, model: 'o' });
  expect(edition('first').read('proxyConfig')).toEqual({ ...login, mode: 'system' });
  expect(edition('first').read('aiModelPresets')).toMatchObject([{ apiKey: '' }, { apiKey: 'sk-a', name: '新' }]);
  expect(edition('second').read('aiModelPresets')).toMatchObject([{ apiKey: 'typed' }, { apiKey: '' }]);
  // What was typed here can also be deleted here, and no key gets to another service.
  second.update('aiModelPresets', (list) => [
    { ...list![0]!, apiKey: '' },
    { ...list![1]!, baseUrl: 'https://b' },
  ]);
  expect(onDisk('aiModelPresets')).toMatchObject([{ apiKey: '' }, { apiKey: '' }]);
});

test.each([
  ['newer than its file', '"journal"', 0, 10, 'journal'],
  ['without a file', '"journal"', 0, null, 'journal'],
  ['older than its file', '"journal"', 10, 0, 'file'],
  ['as old as its file', '"journal"', 10, 10, 'file'],
  ['newer, but cut off', '"jour', 0, 10, 'file'],
])('at the start, a journal %s', (_name, journal, journalAge, fileAge, winner) => {
  if (fileAge !== null) put('tasks.json', '"file"', fileAge);
  put('tasks.json.journal', journal, journalAge);
  open();
  expect(onDisk('tasks')).toBe(winner);
  expect(existsSync(join(dir, 'tasks.json.journal'))).toBe(false);
});

test('a newer journal whose file is locked is kept for the next start', () => {
  mkdirSync(join(dir, 'tasks.json'));
  put('tasks.json/inside', '');
  setAge('tasks.json', 10);
  put('tasks.json.journal', '"journal"');
  open();
  rmSync(join(dir, 'tasks.json'), { recursive: true });
  open();
  expect(onDisk('tasks')).toBe('journal');
});
