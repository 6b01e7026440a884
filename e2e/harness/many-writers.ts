import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { TaskRecord } from '../../src/shell/store/shared/records';
import { type App, startApp } from './app';

/** Within so many milliseconds each writer saves once, whenever it likes. */
const ROUND_MS = 100;
const WRITERS = ['page', 'second page', 'main'] as const;
type Writer = (typeof WRITERS)[number];

/** A round's change: the writer's own record, the one that belongs to all, a new one; and every other time one goes. */
function changed(tasks: TaskRecord[], writer: string, round: number): TaskRecord[] {
  const text = `${writer} ${round}`;
  const gone = round % 2 === 0 ? `${writer} ${round - 1}` : '';
  return [
    ...tasks
      .filter(({ id }) => id !== gone)
      .map((task) => (task.id === writer || task.id === 'common' ? { ...task, text } : task)),
    { id: text, text } as TaskRecord,
  ];
}

async function writeInPage(page: Page, writer: Writer, rounds: number): Promise<boolean> {
  await page.evaluate(`globalThis.changed = ${changed}`);
  return page.evaluate(
    async ([name, count, ms]) => {
      const store = window.Store!;
      const saves: Promise<unknown>[] = [];
      for (let round = 1; round <= count; round++) {
        const wait = Math.random() * ms;
        await new Promise((done) => setTimeout(done, wait));
        const tasks = (globalThis as unknown as { changed: typeof changed }).changed(store.load('tasks')!, name, round);
        saves.push(store.save({ tasks, budgets: { ...store.load('budgets'), [name]: round } }));
        await new Promise((done) => setTimeout(done, ms - wait));
      }
      return (await Promise.all(saves)).every(Boolean);
    },
    [writer, rounds, ROUND_MS] as const,
  );
}

async function writeInMain({ main: { store } }: App, writer: Writer, rounds: number): Promise<boolean> {
  for (let round = 1; round <= rounds; round++) {
    const wait = Math.random() * ROUND_MS;
    await pause(wait);
    store.update('tasks', (tasks) => changed(tasks!, writer, round));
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
  await second.waitForFunction(() => document.getElementById('splash-screen')?.style.opacity === '0');
  return second;
}

/**
 * Two pages and the main process change one list and one value at random moments. Gives what each of them has in the
 * end, and what they should have: of changes to the same record the one that came last.
 */
export async function writeTogether({ records, rounds }: { records: number; rounds: number }) {
  const first = Array.from({ length: records }, (_, index) => ({ id: `old ${index}`, text: '浇花' }));
  const own = [...WRITERS, 'common'].map((id) => ({ id, text: '' }));
  const app = await startApp({ data: { tasks: [...first, ...own] as never, budgets: {} } });
  const second = await openSecondPage(app);
  let last = '';
  app.main.store.pageSaves.add((key, value) => {
    if (key === 'tasks') last = (value as TaskRecord[]).find(({ id }) => id === 'common')!.text;
  });
  app.main.store.updates.add(({ values }) => {
    const isMains = values.some(({ key, steps }) => key === 'tasks' && steps.some(({ page }) => !page));
    if (isMains) last = app.main.store.read('tasks')!.find(({ id }) => id === 'common')!.text;
  });
  const written = await Promise.all([
    writeInPage(app.page, 'page', rounds),
    writeInPage(second, 'second page', rounds),
    writeInMain(app, 'main', rounds),
  ]);

  const isLeft = (round: number): boolean => round % 2 === 0 || round === rounds;
  const added = WRITERS.flatMap((writer) =>
    Array.from({ length: rounds }, (_, index) => index + 1)
      .filter(isLeft)
      .map((round) => `${writer} ${round}`),
  );
  const texts = (tasks: readonly TaskRecord[]): string[] => tasks.map(({ id, text }) => `${id}: ${text}`).sort();
  const expected = {
    tasks: texts([
      ...(first as TaskRecord[]),
      ...WRITERS.map((writer) => ({ id: writer, text: `${writer} ${rounds}` }) as TaskRecord),
      { id: 'common', text: last } as TaskRecord,
      ...added.map((id) => ({ id, text: id }) as TaskRecord),
    ]),
    budgets: Object.fromEntries(WRITERS.map((writer) => [writer, rounds])),
  };
  const inPage = async (page: Page) => {
    const [tasks, budgets] = await page.evaluate(() => [window.Store!.load('tasks')!, window.Store!.load('budgets')]);
    return { tasks: texts(tasks as TaskRecord[]), budgets };
  };
  return {
    isWritten: written.every(Boolean),
    expected,
    onDisk: () => ({ tasks: texts(app.stored('tasks') as TaskRecord[]), budgets: app.stored('budgets') }),
    inPages: () => Promise.all([app.page, second].map(inPage)),
    remove: app.remove,
  };
}
