// Ten years of daily use: 5,700 diaries, 20,000 growth events, 10,000 bills, 3,000 tasks, 2,000 notes, a full recycle bin.
import { startApp } from '../e2e/harness/app';
import { launches } from './harness/launches';
import { median, middleRound, reportComparison, reportLimit } from './harness/report';
import { longestMainStop, longestPageStop } from './harness/stops';
import { tenYearsFolder } from './harness/ten-years';

const STARTS = 21;
const ROUNDS = 7;
/** Longer than it takes until a save is on the disk and heard of. */
const SAVE_MS = 400;

/**
 * The launches and the app below share this folder, so it may only go at the very end.
 */
const userData = tenYearsFolder();
const started = await launches(userData);
const times = await middleRound(STARTS, started.untilReady, started.browserAlone);
reportComparison({ name: '启动到数据就绪，对比浏览器打开空白页', ...times, unit: 'ms', goal: 2.3 });

const app = await startApp({ userData, size: { width: 1400, height: 900 }, freeze: false });
const { page } = app;
// Nothing that changes is drawn here.
await page.evaluate(() => {
  // Moves to the settings, so that the stops measured below come from saving and not from drawing
  // lists again.
  location.hash = 'settings/general';
});
await page.waitForTimeout(3000);

const SAVES = {
  // The random number makes the text a new one in each round, so no round saves what is there
  // already.
  写一篇日记: () => window.saveDiary?.('2025-06-03', `又写了一篇 ${Math.random()}`),
  // A task that was completed in one round is passed over in the next, which takes the first open
  // one after it.
  完成一个任务: () => window.toggleTask?.(window.getTasks!().find(({ completed }) => !completed)!.id),
  记一笔账: () => window.addTransaction?.('expense', '餐饮', 10, '2025-06-03'),
  写一张便利贴: () => window.addStickyNote?.(`标题 ${Math.random()}`, '内容', 'pink'),
  删除一个任务: () => window.deleteTask?.(window.getTasks!()[0]!.id),
  自动备份: () => window.lorwen.ipc.invoke('save-backup-file'),
};
for (const [name, act] of Object.entries(SAVES)) {
  // One act gives both numbers: the main process is watched around the whole measurement of the
  // page. With seven rounds the median is the fourth value in order.
  const stops = { page: [] as number[], main: [] as number[] };
  for (let round = 0; round < ROUNDS; round++)
    stops.main.push(
      await longestMainStop(async () => stops.page.push(await longestPageStop(page, act, undefined, SAVE_MS))),
    );
  reportLimit({ name: `${name}，页面最长停顿`, value: median(stops.page), unit: 'ms', goal: 16 });
  reportLimit({ name: `${name}，主进程最长停顿`, value: median(stops.main), unit: 'ms', goal: 50 });
}
// The app quits before what it ran on is removed.
await app.quit();
await started.remove();
