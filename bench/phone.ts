// A phone syncs ten years of records, and somebody who overheard its token sends the longest body there is: how long the
// main process, and with it every window, stands still meanwhile, against one plain parsing of the longest value.
import { startApp } from '../e2e/harness/app';
import { bundle, startChild } from '../e2e/harness/child';
import { reportComparison } from './harness/report';
import { longestMainStop, parseTime, STOP_GOAL } from './harness/stops';
import { cards, tenYearsFolder } from './harness/ten-years';

/** Until what follows the start is over. */
const REST_MS = 3000;

const longest = cards(1000);
const text = JSON.stringify(longest);
const app = await startApp({ userData: tenYearsFolder(), data: { knowledgeCards: longest }, freeze: false });
const { page } = app;
await page.waitForTimeout(REST_MS);
const plain = await parseTime(text);
await page.evaluate(() => window.lorwen.ipc.invoke('sync-set-enabled', true));
const { code, port } = await page.evaluate(() => window.lorwen.ipc.invoke('sync-begin-pairing'));

let hear: (line: string) => void = () => {};
const phone = startChild(await bundle('bench/children/phone.ts'), [String(port), code], (line) => hear(line));
let step = '';
const nextStep = async (): Promise<void> => {
  const line = new Promise<string>((done) => {
    hear = done;
  });
  step = await Promise.race([line, phone.ended.then(() => '')]);
};
for (;;) {
  const ours = await longestMainStop(nextStep);
  if (!step) break;
  reportComparison({ name: `${step}，主进程最长停顿，对比解析 36 MB`, ours, plain, unit: 'ms', goal: STOP_GOAL });
}
await app.remove();
