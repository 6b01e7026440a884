/*
 * Plays two pages against one store with files in a temporary folder, and checks that pages, store
 * and files agree in the end. Requests, answers and updates wait in separate queues until the test
 * takes them out, so an answer may overtake an update or the other way round. The random test runs
 * a drawn list of steps on a new `Desk`, delivers all that is left, then compares. The tests after
 * it cover single cases.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { StoreFiles } from '../main/store-files';
import type { LoadedData, PageSave, StoreUpdate } from '../shared/updates';
import { PageValues } from './page-values';

const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
/** The last one comes later than the others. */
const KEYS = ['tasks', 'stickynotes', 'trash'] as const;
/** Pages ask for a value anew rather than being told so much. */
const LONG = '长'.repeat(100_000);

let dir: string;
beforeEach(() => {
  vi.useFakeTimers();
  dir = mkdtempSync(join(tmpdir(), 'lorwen-pages-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(dir, { recursive: true });
});

type Record = { id: string; text: string; content: string; type: string; item: object };
const record = (id: string, text: string): Record => ({ id, text, content: text, type: 'diary', item: {} });

/** A main process and its pages, whose messages arrive when the test says so. */
class Desk {
  diskIsFull = false;
  readonly store: StoreFiles;
  readonly pages: TestPage[] = [];

  constructor() {
    const encode = (_key: string, value: unknown): unknown => {
      if (this.diskIsFull) throw new Error('full');
      return value;
    };
    this.store = new StoreFiles({ dir, log, codec: { encode, decode: (_key, value) => value } });
    // Both pages are told of each update, the one that saved it too: that is how its save becomes
    // part of its base. The JSON copy keeps a page from sharing objects with the store.
    this.store.updates.add((update) => {
      for (const page of this.pages)
        page.toPage.push(() => page.values.hear(JSON.parse(JSON.stringify(update)) as StoreUpdate));
    });
    this.pages.push(new TestPage('A', this.store), new TestPage('B', this.store));
  }

  /** Until nobody has anything to say any more. */
  async deliver(): Promise<void> {
    // A delivered message can cause others, in promise reactions or after a timer, so one pass
    // isn't enough: 12 rounds of 200 ms give the chain 2.4 s of fake time to end.
    for (let round = 0; round < 12; round++) {
      for (const { toMain, answers, toPage } of this.pages)
        for (const line of [toMain, answers, toPage]) while (line.length > 0) line.shift()!();
      await vi.advanceTimersByTimeAsync(200);
    }
  }
}

class TestPage {
  readonly toMain: (() => void)[] = [];
  readonly toPage: (() => void)[] = [];
  readonly answers: (() => void)[] = [];
  readonly values: PageValues;
  isReady = false;

  constructor(name: string, store: StoreFiles) {
    // One call takes two deliveries: the request out of `toMain` runs `answer`, and the result out
    // of `answers` settles the promise, also when it is a failure. undefined goes uncopied, since
    // JSON has no text for it and parsing would throw.
    const ask = <T>(answer: () => Promise<T> | T): Promise<T> =>
      new Promise((resolve, reject) => {
        this.toMain.push(() => {
          Promise.resolve()
            .then(answer)
            .then(
              (value) =>
                this.answers.push(() => resolve(value === undefined ? value : JSON.parse(JSON.stringify(value)))),
              (error) => this.answers.push(() => reject(error)),
            );
        });
      });
    const line = {
      send: (save: PageSave) => ask(() => store.save(JSON.parse(JSON.stringify(save)))),
      read: (key: string) => ask(() => store.readForPage(key)),
    };
    this.values = new PageValues(name, line, () => {});
    // Must come before the answer: an update that arrives ahead of it is then held and followed in
    // `fill`. Otherwise the page would skip it, as it doesn't know the key yet.
    this.values.expectData();
    void ask(() => store.loadAll()).then((data) => {
      this.values.fill(data as LoadedData);
      this.isReady = true;
    });
  }
}

/** What can happen, and in which order, is up to fast-check. */
const step = fc.oneof(
  fc.record({
    who: fc.constantFrom(0, 1, 'main'),
    act: fc.constantFrom('add', 'edit', 'remove', 'move', 'addTwice'),
    key: fc.nat(2),
    at: fc.nat(9),
  }),
  { weight: 3, arbitrary: fc.record({ page: fc.nat(1), line: fc.constantFrom('toMain', 'toPage', 'answers') }) },
  fc.constantFrom('wait', 'disk full', 'disk free', 'another program writes'),
);
type Step = typeof step extends fc.Arbitrary<infer T> ? T : never;

/**
 * `at` is cut down to the list: with 2 records, 5 inserts at 5 % 3 = 2, the end, or picks the
 * record at 5 % 2 = 1. On an empty list every act adds, as there is nothing to edit, remove or
 * move.
 */
function changed(list: readonly Record[], act: string, at: number, id: string): Record[] {
  const place = at % (list.length + 1);
  if (act.startsWith('add') || list.length === 0)
    return [...list.slice(0, place), record(id, at === 9 ? LONG : 'new'), ...list.slice(place)];
  const target = list[at % list.length]!;
  if (act === 'edit') return list.map((item) => (item === target ? { ...item, text: id } : item));
  const others = list.filter((item) => item !== target);
  return act === 'remove' ? others : [target, ...others];
}

const settle = () => vi.advanceTimersByTimeAsync(0);

const pathOf = (key: string): string => join(dir, `${key}.json`);
const listOf = (key: string): unknown[] =>
  existsSync(pathOf(key)) ? (JSON.parse(readFileSync(pathOf(key), 'utf8')) as unknown[]) : [];

/**
 * Entries that are no records. They lie among the records in the file, must survive each save, and
 * must not be shown to a page.
 */
const ODD = [null, { odd: 1 }];

async function run(steps: readonly Step[], isReady: boolean, isNew: boolean): Promise<void> {
  const [a, b] = [record('a', 'a'), record('b', 'b')];
  // All runs share the folder of their one test, so each sets up its files anew before it makes a
  // store.
  for (const key of KEYS)
    if (isNew) rmSync(pathOf(key), { force: true });
    else writeFileSync(pathOf(key), JSON.stringify([a, ODD[0], b, ODD[1]]));
  const desk = new Desk();
  const [added, removed] = [new Set<string>(), new Set<string>()];
  let count = 0;
  if (isReady) await desk.deliver();
  for (const next of steps) {
    if (next === 'wait') await vi.advanceTimersByTimeAsync(150);
    else if (next === 'another program writes') {
      const list = [...listOf('tasks'), record(`other ${++count}`, 'other')];
      if (existsSync(pathOf('tasks'))) writeFileSync(pathOf('tasks'), JSON.stringify(list));
    } else if (typeof next === 'string') desk.diskIsFull = next === 'disk full';
    else if ('line' in next) desk.pages[next.page]![next.line as 'toMain'].shift()?.();
    else {
      const { who, act, at } = next;
      const key = KEYS[next.key]!;
      const id = `new ${++count}`;
      const change = (list: readonly Record[] | null | undefined): Record[] => {
        const after = changed(list ?? [], act, at, id);
        // Counts as removed even if the save fails later, so the last check leaves such a record
        // out whether or not it came back.
        for (const item of list ?? []) if (!after.some((other) => other.id === item.id)) removed.add(item.id);
        return after;
      };
      // Only an add whose save succeeded must be found at the end. An edit on an empty list adds,
      // too, but isn't counted.
      const note = () => act !== 'edit' && act !== 'remove' && act !== 'move' && added.add(id);
      if (who === 'main') {
        try {
          desk.store.update(key, change as never);
          note();
        } catch {}
      } else {
        const { values, isReady } = desk.pages[who as number]!;
        if (!isReady) continue;
        const contents = { [key]: change(values.load(key) as Record[]) };
        const twin = key === 'tasks' ? 'stickynotes' : 'tasks';
        // Puts the same id in a second list, so that one message carries two keys and a failure
        // takes both back.
        if (act === 'addTwice') contents[twin] = [...((values.load(twin) ?? []) as Record[]), record(id, 'twin')];
        values.save(contents).then(note, () => {});
      }
    }
    // Ends the event: a page's save is queued in `toMain` now, so saves of different steps don't
    // join into one message.
    await settle();
  }
  desk.diskIsFull = false;
  for (const key of KEYS) desk.store.read(key);
  await desk.deliver();
  for (const key of KEYS) {
    const file = listOf(key);
    const seen = file.filter((item) => item && typeof item === 'object' && 'id' in item) as Record[];
    if (!isNew) expect(file).toEqual(expect.arrayContaining(ODD));
    expect(desk.store.read(key) ?? []).toEqual(seen);
    for (const { values } of desk.pages) expect(values.load(key) ?? []).toEqual(seen);
  }
  const ids = KEYS.flatMap((key) => (desk.store.read(key) ?? []).map(({ id }) => id));
  for (const id of added) if (!removed.has(id)) expect(ids).toContain(id);
}

test('however messages and failures fall, everybody ends with what is on the disk', async () => {
  // `size: 'max'` lets the lists really grow towards 60 steps; by default fast-check prefers
  // shorter ones.
  await fc.assert(fc.asyncProperty(fc.array(step, { maxLength: 60, size: 'max' }), fc.boolean(), fc.boolean(), run), {
    numRuns: 200,
  });
}, 120_000);

test('what a page saves without having read it takes the place of all that is there', async () => {
  const desk = new Desk();
  await desk.deliver();
  desk.store.write('agentLastTaskState_s', { a: 1, b: 1 } as never);
  const { values } = desk.pages[0]!;
  // Both leave as one message. The second save only changes what the first will send, and the mark
  // that it replaces everything stays, so { a: 3 } is written and b is gone rather than merged.
  void values.save({ agentLastTaskState_s: { a: 2 } });
  void values.save({ agentLastTaskState_s: { a: 3 } });
  await desk.deliver();
  expect([desk.store.read('agentLastTaskState_s'), values.load('agentLastTaskState_s')]).toEqual([{ a: 3 }, { a: 3 }]);
});

test('a page that never asked for all data reads single values, and hears of these alone', async () => {
  const desk = new Desk();
  desk.store.write('userName', '小满');
  const heard = vi.fn();
  const line = { send: async () => {}, read: async (key: string) => desk.store.readForPage(key) };
  // Without `fill` this page knows no key until it has read or saved it. The update of
  // `userProfile` is therefore dropped, while `userName` is heard twice: once from the read, once
  // from the update.
  const page = new PageValues('float', line, heard);
  desk.store.updates.add((update) => page.hear(update));
  expect(await page.read('userName')).toBe('小满');
  desk.store.write('userProfile', '爱爬山');
  desk.store.write('userName', '满满');
  expect([page.load('userName'), page.load('userProfile')]).toEqual(['满满', undefined]);
  expect(heard.mock.calls).toEqual([
    ['userName', '小满'],
    ['userName', '满满'],
  ]);
});

test('when there is none of a list that comes after the start, that is no news', async () => {
  const { store } = new Desk();
  store.write('stickynotes', [record('a', 'a')] as never);
  const heard = vi.fn();
  const line = { send: async () => {}, read: async (key: string) => store.readForPage(key) };
  const page = new PageValues('main', line, heard);
  page.fill(store.loadAll() as LoadedData);
  // `fill` has already asked for the late keys, and a read joins a question that is under way. The
  // empty list that stood for the trash becomes undefined without a call.
  await Promise.all([page.read('trash'), page.read('stickynotes')]);
  expect(heard.mock.calls).toEqual([['stickynotes', [record('a', 'a')]]]);
});
