// From the start of the process to `store-ready`, against a program that only opens an empty page in the same browser.
import { launches } from './harness/launches';
import { middleRound, reportComparison, reportLimit } from './harness/report';
import { stressFolder } from './harness/stress-data';

const app = await launches(await stressFolder());
const times = await middleRound(21, app.untilReady, app.untilEmptyPage);
reportComparison({ name: '启动到数据就绪，对比只打开空白页的程序', ...times, unit: 'ms', goal: 1.5 });
reportLimit({ name: '主进程静止时的内存', value: (await app.memoryAtRest()) / 1024 ** 2, unit: 'MB', goal: 120 });
await app.remove();
