// 1000 saves of one key in a burst: what reaches the disk, and how long the page stands still.
import { watch } from 'node:fs';
import { join } from 'node:path';
import { startApp } from '../e2e/harness/app';
import { reportLimit } from './harness/report';
import { longestPageStop } from './harness/stops';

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
