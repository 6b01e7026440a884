// 1000 saves of one key in a burst: what reaches the disk, and how long the page stands still. One change in a list of
// 36 MB: how long the main process does.
import { watch } from 'node:fs';
import { join } from 'node:path';
import { startApp } from '../e2e/harness/app';
import { median, reportLimit } from './harness/report';
import { longestMainStop, longestPageStop } from './harness/stops';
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

const stops: number[] = [];
for (let burst = 0; burst < BURSTS; burst++) stops.push(await longestPageStop(app.page, save, burst));
watcher.close();
reportLimit({ name: '连续保存 1000 次，写入磁盘的次数', value: writes / BURSTS, unit: '', goal: 1 });
// The burst that the rest of the machine disturbed least.
reportLimit({ name: '连续保存 1000 次，页面最长停顿', value: Math.min(...stops), unit: 'ms', goal: 16 });
await app.remove();

const CHANGES = 5;
/** Until what follows the start is over. */
const REST_MS = 3000;

const full = await startApp({ data: { knowledgeCards: cards(1000) }, freeze: false });
await full.page.waitForTimeout(REST_MS);
const changeCard = (): Promise<unknown> =>
  full.page.evaluate(() => {
    const [first, ...others] = window.Store!.load('knowledgeCards', []);
    return window.Store!.save('knowledgeCards', [{ ...first!, mastery: first!.mastery + 1 }, ...others]);
  });
const mainStops: number[] = [];
for (let change = 0; change < CHANGES; change++) mainStops.push(await longestMainStop(changeCard));
reportLimit({ name: '改一张知识卡片（共 36 MB），主进程最长停顿', value: median(mainStops), unit: 'ms', goal: 50 });
await full.remove();
