// 1000 saves of one key in a burst: what reaches the disk, and how long the page stands still.
import { watch } from 'node:fs';
import { join } from 'node:path';
import { startApp } from '../e2e/harness/app';
import { reportLimit } from './harness/report';

const app = await startApp();
let writes = 0;
// A write ends with the journal taking the file's place.
const watcher = watch(join(app.userData, 'data'), (event, name) => {
  if (event === 'rename' && name === 'learningStreak.json') writes++;
});

const longestBlock = await app.page.evaluate(async () => {
  let last = performance.now();
  let longest = 0;
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
    port2.postMessage(null);
  };
  port2.postMessage(null);
  await new Promise((done) => setTimeout(done, 50));
  longest = 0;
  const saves = Array.from({ length: 1000 }, (_, day) =>
    window.Store?.save('learningStreak', { lastDate: '2026-03-05', days: day } as never),
  );
  await Promise.all(saves);
  port1.close();
  return longest;
});
watcher.close();
reportLimit({ name: '连续保存 1000 次，写入磁盘的次数', value: writes, unit: '' });
reportLimit({ name: '连续保存 1000 次，页面最长停顿', value: longestBlock, unit: 'ms', goal: 16 });
await app.remove();
