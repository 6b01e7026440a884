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
import { StoreFiles } from './store-files';

const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
const plain = { encode: (_key: string, value: unknown) => value, decode: (_key: string, value: unknown) => value };
const now = () => new Date(2025, 2, 7, 8, 5, 9, 42);

let dir: string;
const open = (codec = {}) =>
  new StoreFiles({ dir, log, now, codec: { ...plain, needsEncoding: () => false, ...codec } });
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
  beforeEach(() => void vi.useFakeTimers());

  test('saves within 150 ms become one write with the last value, and settle together', async () => {
    const store = open();
    const first = store.save('tasks', 1);
    vi.advanceTimersByTime(100);
    const second = store.save('tasks', 2);
    vi.advanceTimersByTime(49);
    expect(store.readFromDisk('tasks')).toBeNull();
    vi.advanceTimersByTime(1);
    expect(onDisk('tasks')).toBe(2);
    expect(await Promise.all([first, second])).toEqual([{ ok: true }, { ok: true }]);
  });

  test('a change from the main process builds on what the page has just saved', async () => {
    const store = open();
    void store.save('tasks', ['page']);
    store.update('tasks', (tasks) => [...(tasks as string[]), 'agent']);
    vi.runAllTimers();
    expect(onDisk('tasks')).toEqual(['page', 'agent']);
  });

  test('a deleted key stays deleted: no waiting save, no left-over journal brings it back', async () => {
    const store = open();
    put('tasks.json.journal', '["old"]');
    const saved = store.save('tasks', 1);
    store.remove('tasks');
    vi.runAllTimers();
    expect(await saved).toEqual({ ok: true });
    expect(open().loadAll().data).toEqual({});
  });

  test('a value without a JSON form is refused and changes nothing', async () => {
    const store = open();
    store.write('tasks', 1);
    const saved = store.save('tasks', () => {});
    vi.runAllTimers();
    await expect(saved).rejects.toThrow();
    expect(onDisk('tasks')).toBe(1);
  });
});

describe('loading everything', () => {
  test('holds what was saved a moment ago', () => {
    const store = open();
    store.write('tasks', 'old');
    void store.save('tasks', 'new');
    expect(store.loadAll()).toEqual({ data: { tasks: 'new' }, corruptKeys: [] });
  });

  test('a file that does not parse is set aside with its content, once', () => {
    put('diaries.json', '[{"content":');
    put('diaries.corrupt-20250307-080509-042', 'an earlier one');
    put('tasks.json', '[]');
    expect(open().loadAll()).toEqual({ data: { tasks: [] }, corruptKeys: ['diaries'] });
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
    expect(store.loadAll()).toEqual({ data: { tasks: [] }, corruptKeys: ['diaries'] });
    expect(store.loadAll().corruptKeys).toEqual([]);
  });

  test('a healthy file that cannot be read makes the load fail and stays where it is', () => {
    putUnreadable('tasks.json');
    expect(() => open().loadAll()).toThrow();
    expect(readdirSync(dir)).toEqual(['tasks.json']);
  });

  test('a value that cannot be decrypted is reported, and not written over until it can', () => {
    put('diaries.json', '"sealed"');
    const decode = vi
      .fn(() => 'open')
      .mockImplementationOnce(() => {
        throw new Error('no key');
      });
    const store = open({ decode });
    expect(store.loadAll()).toEqual({ data: {}, corruptKeys: ['diaries'] });
    expect(() => store.write('diaries', [])).toThrow('无法解密');
    expect(onDisk('diaries')).toBe('sealed');

    expect(store.loadAll()).toEqual({ data: { diaries: 'open' }, corruptKeys: [] });
    store.write('diaries', []);
    expect(onDisk('diaries')).toEqual([]);
  });

  test('values found in plain text are encrypted on the disk', () => {
    put('diaries.json', '"open"');
    const store = open({
      encode: () => 'sealed',
      decode: () => 'open',
      needsEncoding: (_key: string, value: unknown) => value === 'open',
    });
    expect(store.loadAll().data).toEqual({ diaries: 'open' });
    expect(onDisk('diaries')).toBe('sealed');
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
  put('tasks.json', '\uFEFF[1]');
  put('diaries.json', '[{"content":');
  const store = open();
  const damaged: string[] = [];
  store.damaged.add((key) => damaged.push(key));
  void store.save('userName', '小满');
  const joined = store.joinStored(['tasks', 'diaries', 'userName', 'budgets'], { _version: '1' });
  expect(JSON.parse(joined.toString())).toEqual({ tasks: [1], userName: '小满', _version: '1' });
  expect([damaged, store.keys().sort()]).toEqual([['diaries'], ['tasks', 'userName']]);
  expect(store.joinStored([]).toString()).toBe('{}');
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
