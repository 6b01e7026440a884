// The memo page with 5,000 diaries and 3,000 tasks: from the address to the painted list, and from a change to the next picture.
import { startApp } from '../e2e/harness/app';
import type { DiaryRecord, TaskRecord } from '../src/shell/store/shared/records';
import { median, reportLimit } from './harness/report';

const ROUNDS = 9;
const HOUR_MS = 3_600_000;
const now = Date.now();
/**
 * The Swedish locale writes a local date as year-month-day, such as 2025-06-03.
 */
const day = (ms: number): string => new Date(ms).toLocaleDateString('sv');
/**
 * Three a day, which makes about four and a half years.
 */
const diaries = Array.from({ length: 5000 }, (_, index): DiaryRecord => {
  const timestamp = now - index * 8 * HOUR_MS;
  return {
    id: `diary_${timestamp}_1`,
    date: day(timestamp),
    content: `第 ${index} 篇。${'今天也过得很好。'.repeat(40)}`,
    timestamp,
  };
});
const tasks = Array.from({ length: 3000 }, (_, index): TaskRecord => {
  const createdAt = now - index * HOUR_MS;
  const completed = index % 2 === 1;
  const priority = (['high', 'medium', 'low', null] as const)[index % 4]!;
  const times = { dueDate: day(createdAt), time: null, createdAt, completedAt: completed ? createdAt + HOUR_MS : null };
  return {
    id: `task_${createdAt}_1`,
    text: `任务 ${index}`,
    completed,
    period: 'daily',
    priority,
    repeat: null,
    ...times,
  };
});
const app = await startApp({ data: { diaries, tasks }, size: { width: 1400, height: 900 } });

type Act = 'open-diary' | 'open-task' | 'write' | 'tick';

/**
 * The function given to `evaluate` runs in the page and sees nothing of this module, so `act` goes
 * in as an argument and the helpers are defined inside. Only what follows `start` counts: getting
 * to the right page and resting there do not.
 */
async function medianOf(act: Act): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    times.push(
      await app.page.evaluate(async (what) => {
        // A frame callback runs before its picture is painted; the timer set in it fires
        // afterwards.
        const painted = (): Promise<void> => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        const visit = async (module: 'memo' | 'settings', part: string): Promise<void> => {
          // Listens before it navigates, so the event can't be missed. It fires only when the
          // address changes: going where the page already is would wait forever.
          const followed = new Promise((done) => addEventListener('hashchange', done, { once: true }));
          window.Router?.navigateTo(module, part);
          await followed;
          await painted();
        };
        const part = what === 'open-task' || what === 'tick' ? 'task' : 'diary';
        // An opening is timed from another page, a change on the memo page itself, which is
        // visited only if it isn't shown yet.
        if (what.startsWith('open')) await visit('settings', 'general');
        else if (location.hash !== `#memo/${part}`) await visit('memo', part);
        await new Promise((done) => setTimeout(done, 800));
        const start = performance.now();
        if (what.startsWith('open')) await visit('memo', part);
        if (what === 'write') window.saveDiary?.('2025-06-03', '又写了一篇新的日记');
        if (what === 'tick') window.toggleTask?.(window.getTasks?.('daily').find((task) => task.completed)?.id ?? '');
        // For an opening, `visit` has waited for the picture already.
        if (!what.startsWith('open')) await painted();
        return performance.now() - start;
      }, act),
    );
  }
  return median(times);
}

reportLimit({ name: '五千篇日记：打开日记本', value: await medianOf('open-diary'), unit: 'ms', goal: 100 });
reportLimit({ name: '五千篇日记：写完一篇后重画', value: await medianOf('write'), unit: 'ms', goal: 50 });
reportLimit({ name: '三千个任务：打开任务清单', value: await medianOf('open-task'), unit: 'ms', goal: 100 });
reportLimit({ name: '三千个任务：改动一个后重画', value: await medianOf('tick'), unit: 'ms', goal: 50 });
await app.remove();
