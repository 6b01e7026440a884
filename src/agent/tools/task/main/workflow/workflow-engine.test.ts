/*
 * Runs real scripts through `executeWorkflow`, with sub-agents replaced by a function, and looks
 * at the result, the reported events and the number of cancellations. The first cases are about
 * what a script may write and what it gets back. The later ones are about its limits: what it can
 * reach, how many sub-agents it may start in all and at once, and how it ends when it fails or
 * never would.
 */
import { expect, test } from 'vitest';
import type { AgentProgressEvent } from '../../../../../shell/bridge/shared/types';
import { executeWorkflow, type WorkflowOptions } from './workflow-engine';

/** Its sub-agents say what they were asked, in small letters. */
async function run(script: string, options: Partial<WorkflowOptions> = {}) {
  // Filled by the default `onProgress` only. A test that passes its own, as the one about four at
  // once does, has to keep its own list.
  const events: AgentProgressEvent[] = [];
  let cancelled = 0;
  const result = await executeWorkflow({
    script,
    runAgent: async (prompt) => prompt.toLowerCase(),
    onProgress: (event) => events.push(event),
    onCancel: () => void cancelled++,
    ...options,
  });
  return { result, events, cancelled };
}

// Each script's value has crossed as JSON, so a Map arrives as an object, a Set as an array and a
// missing value as null. In the last row the opening quote counts too: 1 + 102,399 characters make
// the 102,400 that are kept.
test.each<[string, unknown]>([
  ['return parallel(["A", "B", "C"].map((name) => () => agent(name)))', ['a', 'b', 'c']],
  ['return parallel([agent("A"), agent({ prompt: "B", label: "b" }), "C"])', ['a', 'b', 'C']],
  [
    'const bad = [{ task: "A" }, "", null, ["A"], undefined]; let no = 0; for (const one of bad) await agent(one).catch(() => no++); return no',
    5,
  ],
  ['return parallel(["A", "B"]).catch((error) => error.message)', expect.stringContaining('需要函数数组')],
  ['return agent("see " + agent("A")).catch((error) => error.message)', expect.stringContaining('少了 await')],
  ['return pipeline([agent("X")], (v) => agent(v + "!"))', ['x!']],
  ['const found = new Map(); found.set("a", new Set([await agent("A")])); return found', { a: ['a'] }],
  [
    'console.error("没找到"); return Promise.allSettled([parallel(1)])',
    [{ reason: expect.stringContaining('parallel') }],
  ],
  ['```js\nreturn await agent("A")\n```', 'a'],
  ['return pipeline(["X", "Y"], (v, item, i) => agent(v + i), (v, item) => v + item)', ['x0X', 'y1Y']],
  ['let all = ""; for (const file of args.files) all += await agent(file); return all', 'onetwo'],
  [
    'try { await parallel(1) } catch (error) { return error.message }',
    expect.stringContaining('需要函数数组，如 [() =>'),
  ],
  ['phase("开始")', null],
  ['```js\nconsole.error({ a: 1 });\nreturn agent("A")\n```', 'a'],
  ['return () => 1', '[function]'],
  ['return { day: new Date(0), gone: undefined }', { day: '1970-01-01T00:00:00.000Z' }],
  ['const ring = {}; ring.ring = ring; return ring', '[object Object]'],
  ['return "长".repeat(200000)', `"${'长'.repeat(102_399)}\n...[结果超长，截断]...`],
])('%s', async (script, result) => {
  const answer = (await run(script, { args: { files: ['One', 'Two'] } })).result;
  expect(answer).toMatchObject({ success: true, result });
});

test('a script has nothing of this program, whatever it tries', async () => {
  const names = ['process', 'require', 'globalThis', 'setTimeout', 'fetch', 'Buffer', 'ArrayBuffer', 'send', 'done'];
  // Reaches the constructor of functions through `agent` and builds one outside strict mode, where
  // `this` is the global object. Even there both types must be "undefined", which gives the
  // doubled word.
  const wayOut = 'agent.constructor.constructor("return typeof process + typeof this.require")()';
  const { result } = await run(`return [${names.map((name) => `typeof ${name}`)}, ${wayOut}]`);
  expect(result).toMatchObject({ result: [...names.map(() => 'undefined'), 'undefinedundefined'] });
});

test('the limit of sub-agents is an error that the script may catch', async () => {
  const script = 'for (;;) await agent("x")';
  const { result, events, cancelled } = await run(script);
  // The refused request is counted as well, hence 21, while only the 20 that were let through are
  // reported. Without a catch, the error ends the script and cancels once.
  expect(result).toMatchObject({ success: false, agents: 21, error: expect.stringContaining('总数上限（20 个）') });
  expect([events.length, cancelled]).toEqual([20, 1]);
  expect((await run(`try { ${script} } catch { return "enough" }`)).result).toMatchObject({
    success: true,
    result: 'enough',
    agents: 21,
  });
});

test('four work at once, the others wait for their turn', async () => {
  const events: AgentProgressEvent[] = [];
  // One entry for each sub-agent that has really started, so its length shows how many have had a
  // place.
  const finish: (() => void)[] = [];
  const ended = run(
    'phase("找"); console.log("a", 1); return (await parallel([..."123456"].map((n) => () => agent(n, { label: n })))).join("")',
    {
      runAgent: (prompt) => new Promise((resolve) => finish.push(() => resolve(prompt))),
      onProgress: (event) => events.push(event),
    },
  );
  // One phase, one console line and six sub-agents: those that still wait for a place are reported
  // already.
  await expect.poll(() => events.length).toBe(8);
  expect(events.slice(0, 3)).toEqual([
    { type: 'workflow_phase', title: '找' },
    { type: 'workflow_console', message: 'a 1' },
    { type: 'workflow_agent', label: '1', prompt: '1' },
  ]);
  expect(finish).toHaveLength(4);
  // A place that becomes free lets in exactly one more, whichever of the four ends: the third
  // brings the fifth, the first brings the sixth.
  finish[2]!();
  await expect.poll(() => finish.length).toBe(5);
  finish[0]!();
  await expect.poll(() => finish.length).toBe(6);
  // Two of these have ended before; resolving a promise again does nothing.
  for (const end of finish) end();
  // The results stand in the order of the tasks, though the third ended first.
  expect((await ended).result).toEqual({ success: true, result: '123456', agents: 6, phase: '找' });
});

// The last number tells how often `onCancel` must be called: once for a script that ran and
// failed, not at all for one that was refused before it ran or was stopped through its task's
// signal. The message gives 600 ms as one second. The long comment has 2 + 17,067 × 3 = 51,203
// bytes in UTF-8, just above 51,200, though far fewer characters.
test.each<[string, string, Partial<WorkflowOptions>, string, number]>([
  [
    'a loop that never waits',
    'for (;;);',
    { scriptTimeout: 600 },
    'workflow 脚本执行超时（1 秒）。检查是否有死循环。',
    1,
  ],
  ['one that reports', 'for (;;) log(1)', { scriptTimeout: 600 }, '执行超时', 1],
  ['a wait for nothing', 'await new Promise(() => {})', { scriptTimeout: 300 }, '执行超时', 1],
  ['endless recursion', 'const f = () => f() + 1; f()', {}, 'stack', 1],
  ['endless memory', 'const a = []; for (;;) a.push("x".repeat(1e6) + a.length)', {}, 'out of memory', 1],
  ['its own error', 'throw new Error("没找到")', {}, '没找到', 1],
  ['a syntax error', 'return ][', {}, 'workflow 脚本语法错误: ', 0],
  ['a stop of its task', 'for (;;);', { signal: AbortSignal.timeout(300) }, 'aborted', 0],
  ['too much text', `//${'长'.repeat(17_067)}`, {}, '大小上限（51200 字节）', 0],
  ['nothing', ' ', {}, 'workflow script 不能为空', 0],
])('%s ends with its reason, and the application goes on', async (_name, script, options, error, cancels) => {
  const { result, cancelled } = await run(script, options);
  expect(result).toMatchObject({ success: false, error: expect.stringContaining(error) });
  expect(cancelled).toBe(cancels);
});
