/*
 * Runs whole tasks against a local model server and checks what the memory is told of them, what
 * it writes to disk and what later prompts show of it. The server lists requests of the task and
 * of the memory separately, and the tests read both. A run resolves once the day's summary is
 * dealt with, while the fact scan and the folding of old days go on behind it, so their files are
 * polled for. Runs given the same `app` share its folders and clock and act as successive tasks of
 * one user.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { agentContext, agentRun } from '../../../../testing/agent-run';
import { type Reply, startModelServer, textOf } from '../../../../testing/servers/chat-model';
import { memoryQueue } from '../../memory/main/conveyor/files';
import { _resetThrottle } from '../../memory/main/facts/deep-memory';
import { SaveMemoryTool } from '../../memory/main/workspace/save-memory-tool';
import { memoryDirOf } from './memory-work';

const server = await startModelServer();
afterAll(() => server.close());
// The server serves all tests, so the reply for the memory and both request lists start afresh.
// Setting `length` empties the arrays in place, which keeps the server's own references valid.
beforeEach(() => {
  _resetThrottle();
  server.remember({ text: ['- 用户要搬去杭州'], usage: { prompt_tokens: 1, completion_tokens: 1, total_tokens: 2 } });
  server.requests.length = 0;
  server.memoryRequests.length = 0;
});

const PLANS = '我下个月要搬去杭州，新家离公司很近，想在阳台上种满绣球花，还打算每天早上沿着运河跑半小时再去上班。';

const SAVED = { name: 'tone', description: '语气', type: 'feedback', content: '回答要短' };

const isScan = (text: string): boolean => text.includes('原子事实');
/**
 * Whatever is no scan counts here, so a request that folds old days would show up as well.
 */
const summaries = (): string[] => server.memoryRequests.map(textOf).filter((text) => !isScan(text));

/**
 * A file that isn't there reads as empty, so polling can start before the work behind a task has
 * written it.
 */
const stored = ({ userData }: { userData: string }, name: string): string => {
  const path = join(userData, 'memory', name);
  return existsSync(path) ? readFileSync(path, 'utf8') : '';
};
/** The scan goes on behind a task, and there is only one at a time. */
const scanned = (app: { userData: string }) => expect.poll(() => stored(app, 'facts.json')).toContain('"lastRun"');

/**
 * `options` is spread after the default folder, so an explicit `sessionsDir: undefined` takes the
 * folder away, as the sub-agent below needs.
 */
function run({ app = agentContext(), ...options }: NonNullable<Parameters<typeof agentRun>[1]> = {}) {
  return agentRun(server, { sessionsDir: join(app.userData, 'agent-sessions'), ...options, app });
}

test('the memory hears of a task while it runs and at its end, each word once', async () => {
  const look = { calls: [{ name: 'file_read', args: {} }] };
  // Ten turns with a call, then the answer: the tenth turn starts a summary, as 10 % 10 is 0, and
  // the eleventh reply is left for the one at the end.
  server.answer(...Array.from({ length: 10 }, () => look), { text: [`看完了。${PLANS}`] });
  const { runtime, app, types, all } = run({ tools: { file_read: () => 1 } });
  const memories = join(app.workDir, '.lorwen/memory');
  mkdirSync(memories, { recursive: true });
  writeFileSync(join(memories, 'tone.md'), '---\nname: tone\ntype: feedback\n---\n\n回答要短');
  expect(await runtime.run(PLANS, [{ role: 'user', content: '昨天的事' }])).toMatchObject({ success: true });

  const [first, second, ...more] = summaries();
  expect(more).toEqual([]);
  expect(first).toContain(`用户：${PLANS}`);
  expect(first).not.toMatch(/昨天的事|看完了/);
  // The first summary has moved the watermark past the ten turns, so its result appears as what
  // the day already holds and the new fragment starts with the closing words.
  expect(second).toMatch(
    /## 当天已有摘要\n\n- 用户要搬去杭州\n\n## 新增对话片段\n\n（当时的文件夹：.*）\nLorwen：看完了/,
  );
  expect(types().slice(-3)).toEqual(['complete', 'token_usage', 'stats']);
  expect(all('stats')[0]).toMatchObject({ memoryLoaded: 1 });
  expect(textOf(server.requests[0]!)).toContain('回答要短');
  // The run's own summaries are no news for it.
  expect(textOf(server.requests.at(-1)!)).not.toContain('- 用户要搬去杭州');
  // A scan still going could send its request into the next test, after the lists were emptied.
  await scanned(app);
});

test('a task that is stopped while its memory is written has succeeded', async () => {
  server.answer({ text: ['好了'] });
  // The memory's model never answers, so the task hangs in its closing summary until it is
  // stopped.
  server.remember({ silent: true });
  const { runtime, all, app } = run();
  const result = runtime.run(PLANS);
  await expect.poll(() => server.memoryRequests.length).toBe(1);
  runtime.stop();
  expect(await result).toMatchObject({ success: true, result: '好了' });
  expect(all('stats').map(({ status }) => status)).toEqual(['complete']);
  // After a stop `taskFinished` returns before it starts the folding or the scan, so no second
  // request goes out.
  expect(server.memoryRequests).toHaveLength(1);

  // The next one tells what this one couldn't.
  server.remember({ text: ['- 用户要搬去杭州'] });
  const other = '我家的猫叫团子，今年三岁，最爱吃三文鱼，昨天把阳台上新种的绣球花全都刨了出来，我又好气又好笑。';
  await run({ app, startMessageId: 'msg_2' }).runtime.run(other);
  // The first request is the one that got no answer. Its fragment was put on disk before the
  // summary was tried, so the next run in the same memory folder tells it first and then its own.
  expect(summaries().slice(1)).toEqual([expect.stringContaining('搬去杭州'), expect.stringContaining('猫叫团子')]);
  await run({ app, startMessageId: 'msg_3' }).runtime.run('在吗');
  expect(summaries()).toHaveLength(3);
  await scanned(app);
});

test('whoever stops the memory work of a task waits for nobody else’s', async () => {
  server.answer({ text: ['好了'] });
  const { runtime, app, types } = run();
  // Holds the queue of this memory folder for good. The summary of the task can't get its turn,
  // and without the stop below `result` would never settle.
  void memoryQueue.run(memoryDirOf(app.context), () => new Promise(() => {}));
  const result = runtime.run(PLANS);
  await expect.poll(types).toContain('complete');
  runtime.stop();
  expect(await result).toMatchObject({ success: true });
});

test('sub-agents neither read nor feed the memory; a failure of it is none of the task', async () => {
  server.answer({ text: ['好了'] });
  const app = agentContext();
  const memory = join(app.userData, 'memory');
  mkdirSync(memory);
  writeFileSync(join(memory, 'pinned.md'), '- 用户对花生过敏\n');
  // In the way of the folder for the summaries.
  writeFileSync(join(memory, 'daily'), '');
  const { runtime } = run({ app });
  expect(await runtime.run(PLANS)).toMatchObject({ success: true });
  expect(textOf(server.requests[0]!)).toContain('花生过敏');
  await scanned(app);
  // Having a parent and no sessions folder makes this run a sub-agent. It shares the app, so the
  // pinned text lies within its reach and must still stay out of its prompt.
  const { runtime: sub } = run({ app, parent: runtime, sessionsDir: undefined });
  expect(await sub.run(PLANS)).toMatchObject({ success: true });
  expect(textOf(server.requests[1]!)).not.toContain('花生过敏');
  expect(server.memoryRequests).toHaveLength(1);
});

test('three weeks later it is still remembered', async () => {
  // One function answers three kinds of memory requests, told apart by their wording: the scan
  // gets a fact as JSON, the folding gets the long-term text, and the rest get the day's summary.
  server.remember((request) => {
    const text = textOf(request);
    if (isScan(text)) return { text: ['[{"content":"用户喜欢乌龙茶","tags":["偏好"]}]'] };
    return { text: [text.includes('新沉淀的日记') ? '- 用户住在杭州，爱种花' : '- 用户要搬去杭州'] };
  });
  const app = agentContext();
  // `setDate` changes the app's clock in place and carries over into the next month by itself.
  const later = (days: number) => app.clock.now.setDate(app.clock.now.getDate() + days);
  let count = 0;
  /** Gives what the model was told before and after its calls. */
  const task = async (prompt: string, ...replies: Reply[]): Promise<string[]> => {
    // The id also names the archive that is deleted below. `rmSync` throws if there is none, so
    // each task must have written its own.
    const startMessageId = `msg_${++count}`;
    server.requests.length = 0;
    server.answer(...replies);
    expect(await run({ app, startMessageId }).runtime.run(prompt)).toMatchObject({ success: true });
    // As its host does at once.
    rmSync(join(app.userData, 'agent-sessions', `${startMessageId}.archive.jsonl`));
    return server.requests.map(textOf);
  };
  const call = (name: string, args: object): Reply => ({ calls: [{ name, args }] });

  await task(PLANS, call('pin_memory', { content: '用户对花生过敏' }), { text: ['记住了'] });
  // Waited for while the clock still shows 2026-03-05, the day under which the search below
  // expects the fact.
  await expect.poll(() => stored(app, 'facts.json')).toContain('乌龙茶');

  // The day is over, and is told until it is part of the long-term text.
  later(20);
  // The folding starts only after a task, so the prompt of this one, 20 days later, still shows
  // the old day by itself.
  const [stillADay] = await task(PLANS, { text: ['好'] });
  expect(stillADay).toMatch(/用户对花生过敏[\s\S]*## 近期日记\n### 2026-03-05\n- 用户要搬去杭州/);
  await expect.poll(() => stored(app, 'longterm.md')).toContain('爱种花');

  later(1);
  const [first, second] = await task('我爱喝什么？', call('search_memory', { query: '喝什么茶' }), {
    text: ['乌龙茶'],
  });
  expect(first).toMatch(/用户对花生过敏[\s\S]*## 长期印象\n- 用户住在杭州，爱种花/);
  // Once folded into the long-term text, the day must not be told a second time.
  expect(first).not.toContain('2026-03-05');
  expect(second).toContain('1. 用户喜欢乌龙茶 [偏好] (2026-03-05)');

  // A part of the pinned sentence is enough to find it.
  await task('忘掉花生的事', call('unpin_memory', { content: '花生' }), { text: ['忘了'] });
  const [afterwards] = await task('在吗', { text: ['在'] });
  expect(afterwards).not.toContain('花生过敏');
});

test('a memory of the workspace that a task saves is there for the next one, and no news for itself', async () => {
  server.answer({ calls: [{ name: 'save_memory', args: SAVED }] }, { text: ['好'] });
  const app = agentContext();
  const { runtime, all } = run({ app });
  runtime.getToolContext().toolRegistry.register(new SaveMemoryTool());
  expect(await runtime.run('记一下')).toMatchObject({ success: true });
  expect(all('tool_complete')).toMatchObject([{ toolName: 'save_memory', success: true }]);
  // The second request follows the saving. The run changed its own background there, which
  // `watchOwnChanges` and its like keep from being announced as news.
  expect(textOf(server.requests[1]!)).not.toContain('背景有变化');
  server.answer({ text: ['好'] });
  await run({ app, startMessageId: 'msg_2' }).runtime.run('在吗');
  // The requests were not cleared in between: the first run made numbers 0 and 1, so 2 belongs to
  // the next one.
  expect(textOf(server.requests[2]!)).toContain('### tone [feedback]\n\n回答要短');
});

test('a local model that sees only the end of what it is to remember writes nothing down, and the user hears of it once', async () => {
  // The sentence has 49 characters, so nine of them make 441 and stay below the 500 that a summary
  // hears of one message. Ten such turns are far more text than the 1100 prompt tokens reported
  // below account for.
  const talk = { calls: [{ name: 'file_read', args: {} }], text: [PLANS.repeat(9)] };
  server.remember({ text: ['- 什么都没有'], usage: { prompt_tokens: 1100, completion_tokens: 9 } });
  // Each round has an app of its own, yet only the first may give a notice, so the order of the
  // two matters. An empty array matches only if there was no notice at all.
  for (const notices of [[{ message: expect.stringContaining('上下文') }], []]) {
    server.answer(...Array.from({ length: 10 }, () => talk), { text: ['好了'] });
    const { runtime, app, all } = run({ tools: { file_read: () => 1 } });
    expect(await runtime.run('看看')).toMatchObject({ success: true });
    expect(all('notice')).toMatchObject(notices);
    expect(stored(app, 'daily/2026-03-05.md')).toBe('');
  }
});
