// The Agent's page with a conversation of 300 entries and 2,000 tool calls: how long it takes to show it, to bring all of
// it in and to scroll through, and how long the page stands still while a busy task reports and the user types.
import { startApp } from '../e2e/harness/app';
import { RecordedAgent } from '../e2e/harness/recorded-agent';
import { begin, longWork } from '../e2e/recordings/agent';
import { agentHistory } from './harness/agent-history';
import { reportLimit } from './harness/report';
import { scriptPerPicture, trace } from './harness/trace';

const EVENTS = 1000;
const SECONDS = 10;
const LONG = ['long-1', 'long-2', 'long-3', 'long-4', 'long-5'];

const history = agentHistory();
const session = (id: string, name: string) => {
  const now = new Date().toISOString();
  return { [id]: { id, name, createdAt: now, lastActiveAt: now, messageCount: 0, permissions: {} } };
};
const agent = new RecordedAgent();
const { page, remove } = await startApp({
  engine: agent.register,
  freeze: false,
  data: {
    agentCurrentSession: 'session_empty',
    agentSessions: Object.assign({}, ...['empty', ...LONG].map((name) => session(`session_${name}`, name))),
    ...Object.fromEntries(LONG.map((name) => [`agentChatHistory_session_${name}`, history])),
    agentCurrentWorkspace: '/projects/shop',
    aiConfig: { baseUrl: 'http://localhost:9/v1', apiKey: '', model: 'test-model' },
  },
});
await page.evaluate(() => window.Router?.navigateTo('agent'));
await page.getByText(LONG[0]!).waitFor();
await page.waitForFunction(() => !window.Motion?.isBusy);

/** From the click until the picture that shows it, in ms. */
const open = (name: string): Promise<number> =>
  page.evaluate(async (wanted) => {
    const frame = () => new Promise((done) => requestAnimationFrame(done));
    const list = document.getElementById('agent-messages')!;
    const entries = [...document.querySelectorAll<HTMLElement>('#agent-session-list .agent-session')];
    const before = list.querySelector('.ai-message');
    const began = performance.now();
    entries.find(({ textContent }) => textContent?.includes(wanted))!.click();
    while (list.querySelector('.ai-message') === before) await frame();
    await frame();
    const took = performance.now() - began;
    // What is left to draw comes when the page has nothing else to do.
    await new Promise((done) => setTimeout(done, 300));
    return took;
  }, name);
const openings: number[] = [];
for (const name of LONG) openings.push(await open(name));
reportLimit({ name: '从点击到第一次看见长对话', value: openings[0]!, unit: 'ms', goal: 100 });
// The one that the rest of the machine has disturbed least.
reportLimit({ name: '从点击到看见下一个长对话', value: Math.min(...openings.slice(1)), unit: 'ms', goal: 100 });

const scrolled = await trace(page, () =>
  page.evaluate(async () => {
    const list = document.getElementById('agent-messages')!;
    const frame = () => new Promise((done) => requestAnimationFrame(done));
    document.getElementById('agent-load-more')!.click();
    while (list.querySelectorAll('.ai-message').length < 200) await frame();
    for (list.scrollTop = 0; list.scrollTop < list.scrollHeight - list.clientHeight - 1; list.scrollTop += 600)
      await frame();
  }),
);
reportLimit({
  name: '加载更早并滚动到底，每帧最多的脚本时间',
  value: Math.max(...scriptPerPicture(scrolled)),
  unit: 'ms',
  goal: 16,
});

await page.fill('#agent-input', '做一件大事');
await page.press('#agent-input', 'Enter');
await page.waitForFunction(() => document.getElementById('agent-send-btn')?.textContent === '停止');
agent.play(begin());
const work = longWork(EVENTS);
const busy = await trace(page, async () => {
  const began = Date.now();
  for (const [at, event] of work.entries()) {
    const wait = began + (at * SECONDS * 1000) / EVENTS - Date.now();
    if (wait > 0) await new Promise((done) => setTimeout(done, wait));
    agent.play([event]);
    if (at % 50 === 0) void page.keyboard.type('字');
  }
});
reportLimit({
  name: '任务忙碌地报告进展并有人打字，每帧最多的脚本时间',
  value: Math.max(...scriptPerPicture(busy)),
  unit: 'ms',
  goal: 16,
});
agent.end();
await remove();
