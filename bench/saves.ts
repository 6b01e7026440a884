// 1000 saves of one key in a burst: what reaches the disk, and how long the page stands still. One change in a list of
// 36 MB: how long the main process does.
import { watch } from 'node:fs';
import { join } from 'node:path';
import { startApp } from '../e2e/harness/app';
import { byTurns, middleRound, reportComparison, reportLimit } from './harness/report';
import { longestMainStop, longestPageStop, parseTime, STOP_GOAL } from './harness/stops';
import { cards } from './harness/ten-years';

const BURSTS = 9;

const app = await startApp();
let writes = 0;
// A write ends with the journal taking the file's place.
const watcher = watch(join(app.userData, 'data'), (event, name) => {
  if (event === 'rename' && name === 'learningStreak.json') writes++;
});

const save = (burst: number): Promise<unknown> =>
  Promise.all(
    Array.from({ length: 1000 }, (_, days) => window.Store?.save('learningStreak', { best: burst, current: days })),
  );

/** What a page without a store of its own would do. */
const saveLocally = (burst: number): void => {
  for (let current = 0; current < 1000; current++)
    localStorage.setItem('bench', JSON.stringify({ best: burst, current }));
};

let burst = 0;
const pageStops = await byTurns(
  BURSTS,
  () => longestPageStop(app.page, save, burst++),
  () => longestPageStop(app.page, saveLocally, burst),
);
watcher.close();
reportLimit({ name: '连续保存 1000 次，写入磁盘的次数', value: writes / BURSTS, unit: '', goal: 1 });
reportComparison({ name: '连续保存 1000 次，页面最长停顿，对比 localStorage', ...pageStops, unit: 'ms', goal: 2 });
await app.remove();

const CHANGES = 5;
/** Until what follows the start is over. */
const REST_MS = 3000;

const longest = cards(1000);
const text = JSON.stringify(longest);
const full = await startApp({ data: { knowledgeCards: longest }, freeze: false });
await full.page.waitForTimeout(REST_MS);
const changeCard = (): Promise<unknown> =>
  full.page.evaluate(() => {
    const [first, ...others] = window.Store!.load('knowledgeCards', []);
    return window.Store!.save('knowledgeCards', [{ ...first!, mastery: first!.mastery + 1 }, ...others]);
  });
const mainStops = await middleRound(
  CHANGES,
  () => longestMainStop(changeCard),
  () => parseTime(text),
);
reportComparison({
  name: '改一张知识卡片，主进程最长停顿，对比解析 36 MB',
  ...mainStops,
  unit: 'ms',
  goal: STOP_GOAL,
});
await full.remove();
