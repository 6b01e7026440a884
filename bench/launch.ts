// From the start of the process to `store-ready`, against the same browser opening an empty page.
import { launches } from './harness/launches';
import { byTurns, reportComparison, reportLimit } from './harness/report';
import { stressFolder } from './harness/stress-data';

const app = await launches(await stressFolder());
const times = await byTurns(15, app.untilReady, app.emptyPage);
reportComparison({ name: '启动到数据就绪，对比同一浏览器打开空白页', ...times, unit: 'ms', goal: 1.5 });
// Part of every start. With NODE_EXTRA_CA_CERTS in the environment, Node reads those certificates first.
reportLimit({ name: '其中 Node 自己，一行代码也不运行', value: app.emptyNode(), unit: 'ms' });
reportLimit({ name: '主进程静止时的内存', value: (await app.memoryAtRest()) / 1024 ** 2, unit: 'MB', goal: 120 });
await app.remove();
