/*
 * Checks the sub-agent tool from its arguments to its answer, with a pool whose replies depend on
 * the prompt alone. The tests share that pool and the list `asked`, which records each prompt that
 * reaches it. The cases cover time limits, the three modes, the shortening of long results, and
 * calls that are refused before a sub-agent starts.
 */
import { expect, test } from 'vitest';
import { scriptedPool, toolContext } from '../../../../../testing/agent-run';
import { SubAgentPool } from '../../main/sub-agent-pool';
import { SubAgentTool } from './sub-agent-tool';
import { WorkflowTool } from './workflow/workflow-tool';

const asked: string[] = [];
const subAgentPool = scriptedPool((prompt) => {
  asked.push(prompt);
  if (prompt.startsWith('fail')) return { success: false, error: '没成' };
  // The empty text for `mute` survives `??`, so it arrives as a success without words. A prompt
  // that isn't listed comes back as "did" and itself, which lets the cases below read what a
  // sub-agent was told.
  return { result: { long: 'a'.repeat(8001), whole: 'b'.repeat(8000), mute: '' }[prompt] ?? `did ${prompt}` };
});
const run = (args: object) => new SubAgentTool().call({ ...args }, toolContext({ subAgentPool }));
const tasks = (...prompts: unknown[]) => prompts.map((prompt) => ({ prompt }));

// 300 is taken for seconds and becomes 300,000 ms, 90,000 stays as it is, and -1 gives way to the
// default of 30 minutes.
test.each([
  [300, 300_000],
  [90_000, 90_000],
  [-1, 1_800_000],
])('a time limit of %i is %i ms: many models write seconds', async (timeout, limit) => {
  const limits: unknown[] = [];
  const pool = new SubAgentPool({
    createRuntime(options) {
      limits.push(options.timeout);
      return { run: async () => ({ success: true, result: '好' }) } as never;
    },
  });
  const context = toolContext({ subAgentPool: pool });
  await new SubAgentTool().call({ prompt: 'x', timeout }, context);
  // The script names the limit in ms already, the tool's own argument is the raw one. Both ways
  // must hand the pool the same number.
  const script = `return agent("x", { timeout: ${limit} })`;
  expect(await new WorkflowTool().call({ script, timeout }, context)).toMatchObject({ result: '好' });
  expect(limits).toEqual([limit, limit]);
});

test('each sub-task has its entry, in the order of the tasks', async () => {
  const { success, summary, message, results } = await run({
    mode: 'parallel',
    tasks: tasks('one', 'fail', 'long', 'whole', 'mute'),
  });
  expect([success, summary, message]).toEqual([
    false,
    { total: 5, success: 4, failed: 1 },
    '并行执行完成: 4 成功, 1 失败',
  ]);
  // 8001 characters are one too many: 4000 stay at each end and one is left out. The 8000 of
  // `whole` just fit.
  const half = 'a'.repeat(4000);
  expect((results as { result: string }[]).map(({ result }) => result)).toEqual([
    'did one',
    '没成',
    `${half}\n...[中间 1 字符已省略]...\n${half}`,
    'b'.repeat(8000),
    '无结果',
  ]);
});

// Only the named fields are compared. A pipeline waits even with `wait: false`, and a text "false"
// counts as false. When its last step fails, `found` still carries what the step before it gave.
test.each<[object, object]>([
  [{ prompt: 'x' }, { success: true, result: 'did x', elapsed_ms: 5, message: '子任务完成' }],
  [
    { mode: 'single', prompt: 'fail' },
    { success: false, result: '没成', message: '子任务失败: 没成' },
  ],
  [
    { mode: 'single', prompt: 'x', wait: 'false' },
    { async: true, agentId: expect.stringMatching(/^async-\d+$/) },
  ],
  [
    { mode: 'parallel', tasks: tasks('a', 'b'), wait: false },
    { async: true, agentIds: { length: 2 } },
  ],
  [
    { mode: 'pipeline', tasks: tasks('a', 'b'), wait: false },
    { success: true, steps: 2, message: '管道执行完成（2 步）' },
  ],
  [
    { mode: 'pipeline', tasks: ['a', 'b'] },
    { success: true, result: 'did b\n\n【上一步的结果】\ndid a' },
  ],
  [
    { mode: 'parallel', tasks: [{ prompt: 'a', context: 'b', files: ['c'] }] },
    { results: [{ result: 'did a\n\ncontext: b\n\nfiles: ["c"]' }] },
  ],
  [
    { mode: 'pipeline', tasks: tasks('fail', 'b') },
    { success: false, message: '管道执行失败：第 1 步：没成' },
  ],
  [
    { mode: 'pipeline', tasks: tasks('a', 'fail') },
    { success: false, result: '', found: { step: 1, result: 'did a' } },
  ],
])('%j', async (args, outcome) => {
  expect(await run(args)).toMatchObject(outcome);
});

test('what can not all be done does not begin', async () => {
  // The tests above have filled the shared list; it must be empty for the last check to mean that
  // no prompt got through.
  asked.length = 0;
  const errors = [
    await run({ mode: 'single' }),
    await run({ mode: 'parallel', tasks: tasks(1, 2, 3, 4, 5, 6) }),
    await run({ mode: 'pipeline', tasks: tasks('a', ' ') }),
    await run({ mode: 'parallel', tasks: 'a' }),
    await new SubAgentTool().call({ mode: 'single', prompt: 'a' }, toolContext()),
  ].map(({ error }) => error);
  expect(errors).toEqual([
    'single 模式需要 prompt 参数',
    '单次最多并行 5 个子任务（当前 6 个）。请分批执行。',
    '第 2 个子任务没有 prompt，请写清楚每个子任务要做什么',
    'parallel 模式需要 tasks 数组',
    '子 Agent 系统未初始化。请重启Lorwen以启用并行能力。',
  ]);
  expect(asked).toEqual([]);
});
