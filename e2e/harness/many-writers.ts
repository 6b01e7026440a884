import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { type App, startApp } from './app';
import { isReady } from './driver';

/** Within so many milliseconds each writer saves once, whenever it likes. */
const ROUND_MS = 100;
/** Two pages and the main process. The record that a writer changes has its number, those that it adds the next ones. */
const WRITERS = [1_000_000, 2_000_000, 3_000_000] as const;
/** The record that all of them change. */
const COMMON = 999_999;

interface List {
  key: string;
  /** The field that tells the records apart. */
  by: 'id' | 'date' | 'timestamp';
  /** The field that changes. */
  text: string;
  /** Where the list isn't the value itself: by their ids in a record, or the cards of one project. */
  within?: 'record' | 'project';
  more?: object;
}

/** One of each kind of list that pages and main process, or several windows, change at the same time. */
const LISTS: List[] = [
  { key: 'tasks', by: 'id', text: 'text' },
  { key: 'knowledgeCards', by: 'id', text: 'title' },
  { key: 'moodRecords', by: 'date', text: 'mood' },
  { key: 'workModeProjects', by: 'id', text: 'title', within: 'project' },
  { key: 'cronJobs', by: 'id', text: 'name', more: { type: 'every', spec: '60', payload: {}, enabled: false } },
  { key: 'agentSessions', by: 'id', text: 'name', within: 'record' },
  { key: 'agentChatHistory_session_1', by: 'timestamp', text: 'content', more: { type: 'message', role: 'user' } },
];

type Item = Record<string, unknown>;
type Values = Record<string, unknown>;

/** Runs in the pages, too. */
const tools = {
  listOf(value: unknown, { within }: List): Item[] {
    if (within === 'project') return (value as { nodes: Item[] }[])[0]!.nodes;
    return within === 'record' ? Object.values(value as Record<string, Item>) : (value as Item[]);
  },
  valueOf(items: Item[], { within, by }: List): unknown {
    if (within === 'project') return [{ id: 'project', name: '新书', nodes: items }];
    return within === 'record' ? Object.fromEntries(items.map((item) => [item[by], item])) : items;
  },
  item({ by, text, more }: List, number: number, said: string): Item {
    return { ...more, [by]: by === 'timestamp' ? number : String(number), [text]: said };
  },
  /** A round's change: the writer's own record, the one that belongs to all, a new one; and every other time one goes. */
  changed(value: unknown, list: List, writer: number, common: number, round: number): unknown {
    const { by, text } = list;
    const said = `${writer} ${round}`;
    const gone = round % 2 === 0 ? writer + round - 1 : 0;
    const items = tools.listOf(value, list).filter((item) => Number(item[by]) !== gone);
    const next = items.map((item) => ([writer, common].includes(Number(item[by])) ? { ...item, [text]: said } : item));
    return tools.valueOf([...next, tools.item(list, writer + round, said)], list);
  },
};

async function writeInPage(page: Page, writer: number, rounds: number): Promise<boolean> {
  await page.evaluate(`globalThis.tools = { ${Object.values(tools).join(', ')} }`);
  return page.evaluate(
    async ([lists, own, common, count, ms]) => {
      const store = window.Store as unknown as {
        read(key: string): Promise<unknown>;
        save(values: Values): Promise<unknown>;
      };
      const { changed } = (globalThis as unknown as { tools: typeof tools }).tools;
      const saves: Promise<unknown>[] = [];
      for (const { key } of lists) await store.read(key);
      for (let round = 1; round <= count; round++) {
        const wait = Math.random() * ms;
        await new Promise((done) => setTimeout(done, wait));
        const values: Values = {};
        for (const list of lists) values[list.key] = changed(await store.read(list.key), list, own, common, round);
        saves.push(store.save({ ...values, budgets: { ...window.Store!.load('budgets'), [own]: round } }));
        await new Promise((done) => setTimeout(done, ms - wait));
      }
      return (await Promise.all(saves)).every(Boolean);
    },
    [LISTS, writer, COMMON, rounds, ROUND_MS] as const,
  );
}

async function writeInMain({ main: { store } }: App, writer: number, rounds: number): Promise<boolean> {
  for (let round = 1; round <= rounds; round++) {
    const wait = Math.random() * ROUND_MS;
    await pause(wait);
    for (const list of LISTS)
      store.update<string>(list.key, (value) => tools.changed(value, list, writer, COMMON, round));
    store.update('budgets', (budgets) => ({ ...budgets, [writer]: round }));
    await pause(ROUND_MS - wait);
  }
  return true;
}

/** One more page of the application, in a window of its own. */
async function openSecondPage({ main, page }: App): Promise<Page> {
  const opened = page.context().waitForEvent('page');
  const window = { name: 'main', title: '', width: 900, height: 700, background: '#fff' } as const;
  main.host.createWindow(window).loadPage('index.html');
  const second = await opened;
  await second.waitForFunction(isReady);
  return second;
}

/** What the record that belongs to all should say in the end, by list: what reached the store last. */
function followCommon({ main: { store } }: App): Map<string, unknown> {
  const last = new Map<string, unknown>();
  const take = (key: string): void => {
    const list = LISTS.find((other) => other.key === key);
    const common = list && tools.listOf(store.read<string>(key), list).find((item) => Number(item[list.by]) === COMMON);
    if (common) last.set(key, common[list.text]);
  };
  // Pages' saves count from the moment in which they come, not only once the disk has them.
  const save = store.save.bind(store);
  store.save = (pageSave) => {
    const saved = save(pageSave);
    for (const { key } of pageSave.changes) take(key);
    return saved;
  };
  store.updates.add(({ values }) => {
    for (const { key, steps } of values) if (steps.some(({ page }) => !page)) take(key);
  });
  return last;
}

/**
 * Two pages and the main process change the same lists and one value at random moments. Gives what each of them has in
 * the end, and what they should have: of changes to the same record the one that came last.
 */
export async function writeTogether({ records, rounds }: { records: number; rounds: number }) {
  const old = Array.from({ length: records }, (_, index) => index + 1);
  const first = (list: List): unknown =>
    tools.valueOf(
      [...old, COMMON, ...WRITERS].map((number) => tools.item(list, number, '')),
      list,
    );
  const data = { ...Object.fromEntries(LISTS.map((list) => [list.key, first(list)])), budgets: {} };
  const app = await startApp({ data: data as never });
  const second = await openSecondPage(app);
  const last = followCommon(app);
  const [own, others, mains] = WRITERS;
  const written = await Promise.all([
    writeInPage(app.page, own, rounds),
    writeInPage(second, others, rounds),
    writeInMain(app, mains, rounds),
  ]);

  const isLeft = (round: number): boolean => round % 2 === 0 || round === rounds;
  const left = Array.from({ length: rounds }, (_, index) => index + 1).filter(isLeft);
  const texts = (value: unknown, list: List): string[] =>
    tools
      .listOf(value, list)
      .map((item) => `${item[list.by]}: ${item[list.text]}`)
      .sort();
  const wanted = (list: List): string[] =>
    [
      ...old.map((number) => `${number}: `),
      `${COMMON}: ${last.get(list.key)}`,
      ...WRITERS.map((writer) => `${writer}: ${writer} ${rounds}`),
      ...WRITERS.flatMap((writer) => left.map((round) => `${writer + round}: ${writer} ${round}`)),
    ].sort();
  const all = (values: Values): Values => ({
    ...Object.fromEntries(LISTS.map((list) => [list.key, texts(values[list.key], list)])),
    budgets: values.budgets,
  });
  const keys = Object.keys(data);
  const inPage = async (page: Page) => {
    const values = await page.evaluate(
      (names) => Promise.all(names.map((key) => window.Store!.read(key as never) as Promise<unknown>)),
      keys,
    );
    return all(Object.fromEntries(keys.map((key, place) => [key, values[place]])));
  };
  return {
    isWritten: written.every(Boolean),
    expected: {
      ...Object.fromEntries(LISTS.map((list) => [list.key, wanted(list)])),
      budgets: Object.fromEntries(WRITERS.map((writer) => [writer, rounds])),
    },
    onDisk: () => all(Object.fromEntries(keys.map((key) => [key, app.stored(key)]))),
    inPages: () => Promise.all([app.page, second].map(inPage)),
    remove: app.remove,
  };
}
