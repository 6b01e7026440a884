/*
 * Drives the plan tool from end to end against a model server and a pool of sub-agents that answer
 * as told; `parsePlan` and `newestPlan` are also called directly. `taskWith` builds a fresh task
 * in its own temporary folder, by default with a current plan, and collects the prompts and
 * progress events that come out. The model server is shared between the tests, so a test sets its
 * answer before it makes the call that needs it.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { apiConfigOf, scriptedPool, toolContext } from '../../../../../../testing/agent-run';
import { startModelServer } from '../../../../../../testing/servers/chat-model';
import type { AgentProgressEvent, AgentRunResult } from '../../../../../shell/bridge/shared/types';
import type { ToolContext } from '../../../main/context';
import type { TaskClock } from '../../../main/task-clock';
import { newestPlan, parsePlan } from './plan';
import { PlanTool } from './plan-tool';

const server = await startModelServer();
afterAll(() => server.close());

/**
 * The first step carries quotes, a line break and a backslash, which must reach the sub-agent
 * unchanged. The others have little more than a title, as models leave fields out.
 */
const steps = [
  { id: 1, title: '读 "代码"', description: '看\n\\x"', tools: ['file_read', 'grep'], files_involved: [] },
  { id: 2, title: '改' },
  { id: 3, title: '测' },
];
const plan = { task_summary: '修好它', complexity: 'low', steps, risks: [{}] };

/** A task with a plan, whose sub-agents answer as the function says. */
function taskWith(answer: (prompt: string) => Partial<AgentRunResult> = () => ({}), parts: Partial<ToolContext> = {}) {
  const events: AgentProgressEvent[] = [];
  const prompts: string[] = [];
  const subAgentPool = scriptedPool((prompt) => {
    prompts.push(prompt);
    return answer(prompt);
  });
  // `parts` is spread last, so a test can replace what is set here, even with `undefined`.
  const context = toolContext({
    workDir: mkdtempSync(join(tmpdir(), 'lorwen-plan-')),
    apiConfig: apiConfigOf(server),
    subAgentPool,
    _currentPlan: plan,
    onProgress: (event) => events.push(event),
    ...parts,
  });
  return { context, events, prompts, call: (args: object) => new PlanTool().call({ ...args }, context) };
}

test('a plan is found in whatever the model wraps around it; anything else is a plan without steps', () => {
  const json = JSON.stringify(plan);
  for (const reply of [`好的：\n\`\`\`json\n${json}\n\`\`\`\n请看`, json, `计划 ${json} 完`])
    expect(parsePlan(reply)).toEqual(plan);
  for (const reply of ['null', '5', '[]', '做不到', '{"steps": 3}']) expect(parsePlan(reply).steps).toEqual([]);
  // The id 0 gives way to the step's place in the list, the bare text becomes a title, and the 5
  // is dropped because it is no record.
  expect(parsePlan('{"steps": [{"id": 0}, "测", 5]}').steps).toEqual([{ id: 1 }, { id: 2, title: '测' }]);
  expect(parsePlan('{"plan": {"steps": ["读", "改"]}}').steps).toMatchObject([{ title: '读' }, { title: '改', id: 2 }]);
});

test('the planner sees the task, the folder and no secret; its plan becomes the current one', async () => {
  const { context, events, call } = taskWith(undefined, {
    _currentPlan: undefined,
    maskForModel: async (text) => text.replaceAll('秘密', '[[SEC:0001]]'),
  });
  for (const name of ['.git', 'node_modules', 'src']) mkdirSync(join(context.workDir, name));
  writeFileSync(join(context.workDir, 'src', 'a.ts'), '');
  // A blank task is refused before a request or an event goes out, so the events checked below are
  // just two.
  expect((await call({ task: ' ' })).error).toBe('start 操作需要 task 参数');
  server.answer({ text: [JSON.stringify(plan)] });
  expect(await call({ task: '找出秘密' })).toMatchObject({ success: true, plan });
  const { messages, ...sent } = server.requests.at(-1)!.body;
  expect(sent).toMatchObject({ temperature: 0.3, max_tokens: 8192 });
  // The `$` proves that `.git` and `node_modules` are left out, and that the folder's own names
  // come before the nested ones.
  expect(messages[1]!.content).toMatch(
    /## 用户任务\n找出\[\[SEC:0001\]\]\n\n## 上下文信息\n工作区: .*\n目录内容: src, src\/a\.ts$/,
  );
  expect(events).toMatchObject([
    { type: 'plan_start' },
    { type: 'plan_generated', plan: { steps: 3, complexity: 'low', risks: 1 } },
  ]);
  server.answer({ status: 500, body: 'busy' });
  expect(await call({ action: 'refine', feedback: '短一点' })).toMatchObject({ error: 'API 调用失败 [500]: busy' });
  // A reply without JSON parses to a plan with no steps. `refine` turns it down, so the first plan
  // stays current, as it does after the status 500.
  server.answer({ text: ['好的，第二步我会改短。'] });
  expect(await call({ action: 'refine', feedback: '短一点' })).toMatchObject({ success: false });
  expect(context._currentPlan).toEqual(plan);
});

test('a planner that stops in mid-answer ends with its task', async () => {
  const task = new AbortController();
  // The abort comes 50 ms into the answer, long before the 120-second limit, so it is the
  // cancelled task that ends the wait.
  server.answer(() => {
    setTimeout(() => task.abort(), 50);
    return { lines: ['data: {}', 60_000] };
  });
  const { call, events } = taskWith(undefined, { abortSignal: task.signal });
  expect((await call({ task: '找' })).error).toBe('计划生成中止（任务已取消）');
  expect(events.at(-1)).toEqual({ type: 'plan_error', message: '计划生成中止（任务已取消）' });
});

test('steps run one after the other, from where they should', async () => {
  // The reply of a successful agent begins like a failure marker, yet the run must go on to step
  // 3.
  const { events, prompts, call } = taskWith(() => ({ result: '【子代理失败】是我查到的报错' }));
  expect(await call({ action: 'run', current_step: 2 })).toMatchObject({
    success: true,
    aborted: false,
    failed_step: null,
    agents: 2,
    message: '计划执行完成：共 2 步全部执行。',
    completed: [{ step: '2', title: '改', result: '【子代理失败】是我查到的报错' }, { step: '3' }],
  });
  expect(prompts[0]).toMatch(/^你在执行计划「修好它」的第 2\/3 步。\n步骤标题：改\n请完成这一步/);
  // Agent events arrive as `plan_run_step`, while the engine's phase and log events keep their
  // types.
  expect(events).toMatchObject([
    { type: 'workflow_phase', title: '执行计划：修好它' },
    { type: 'workflow_log', message: '步骤 2/3：改' },
    { type: 'plan_run_step', label: '改' },
    { type: 'workflow_log', message: '步骤 3/3：测' },
    { type: 'plan_run_step', label: '测' },
  ]);
});

test('a run stops at the first failed step, and says where to go on', async () => {
  // Far over the 16,000 characters that a next prompt may quote: the record checked below must
  // still hold the whole text.
  const long = '长'.repeat(200_000);
  const { prompts, call } = taskWith((prompt) =>
    prompt.includes('2/3') ? { success: false, error: '编译不过' } : { result: long },
  );
  const { completed, message, ...rest } = await call({ action: 'run' });
  expect(rest).toMatchObject({ success: true, aborted: true, failed_step: '2' });
  expect(message).toBe(
    '计划执行中止：完成 1 步，第 2 步（改）失败，后续步骤未执行。可修复后用 current_step 从失败步续跑。',
  );
  expect(completed).toEqual([
    { step: '1', title: '读 "代码"', result: long },
    { step: '2', title: '改', failed: true, error: '【子代理失败】编译不过' },
  ]);
  // Empty fields give no line, so the tools are followed directly by the closing request.
  expect(prompts[0]).toContain('步骤说明：看\n\\x"\n建议工具：file_read、grep\n请完成');
  expect(prompts).toHaveLength(2);
});

test('a step reads what those before it have found, also after a failure', async () => {
  let isBroken = true;
  const { prompts, call } = taskWith((prompt) => {
    if (prompt.includes('第 2/3 步') && isBroken) return { success: false, error: '没有网络' };
    return { result: `找到了${prompts.length}` };
  });
  expect(await call({ action: 'run' })).toMatchObject({ failed_step: '2' });
  isBroken = false;
  expect(await call({ action: 'run', current_step: 2 })).toMatchObject({ aborted: false });
  // Behind the closing words of `stepPrompt` stand the earlier results. The third prompt repeats
  // step 2 and still gets step 1's reply from the first run; its own reply is `找到了3`, because it
  // is the third prompt sent.
  expect(prompts.map((prompt) => prompt.split('未决问题。')[1])).toEqual([
    '',
    '\n\n【第 1 步的结果】\n找到了1',
    '\n\n【第 1 步的结果】\n找到了1',
    '\n\n【第 1 步的结果】\n找到了1\n\n【第 2 步的结果】\n找到了3',
  ]);
});

test('a plan may say much', async () => {
  // These 27,000 characters travel in the script's `args`, not in its text.
  const description = '写清楚'.repeat(9000);
  const { call } = taskWith(undefined, { _currentPlan: { ...plan, steps: [{ title: '写', description }] } });
  expect(await call({ action: 'run' })).toMatchObject({ success: true, aborted: false });
});

test('more steps than a run may have end it like a failed step', async () => {
  // 20 steps get done and the engine stops at the 21st, which is then recorded like a step that
  // failed.
  const many = { ...plan, steps: Array.from({ length: 22 }, (_, i) => ({ id: i + 1, title: `${i + 1}` })) };
  const { call } = taskWith(undefined, { _currentPlan: many });
  expect(await call({ action: 'run' })).toMatchObject({ success: true, aborted: true, failed_step: '21' });
});

test('a run has ten minutes for each step; when they are over, what is done stays', async () => {
  let timeIsUp = (): void => {};
  const clock = {
    after(ms: number, ring: () => void) {
      // 3 steps at 600,000 ms each. The callback is kept so that the test can ring it by hand.
      expect(ms).toBe(1_800_000);
      timeIsUp = ring;
      return () => {};
    },
  } as unknown as TaskClock;
  const { context, call } = taskWith(undefined, { clock });
  const pool = context.subAgentPool!;
  const run = pool.runSingle.bind(pool);
  // Step 1 goes to the scripted pool as usual. Step 2 lets the time run out and then never
  // settles, so only the engine's limit can end the run.
  pool.runSingle = (id, task, around) => {
    if (task.prompt.includes('1/3')) return run(id, task, around);
    timeIsUp();
    return new Promise(() => {});
  };
  expect(await call({ action: 'run' })).toMatchObject({
    success: true,
    aborted: true,
    failed_step: '2',
    completed: [{ step: '1' }, { failed: true, error: expect.stringContaining('执行超时（1800 秒）') }],
  });
});

test('for the agent’s own hands the steps come with their state', async () => {
  const { events, call } = taskWith();
  const { plan: given } = await call({ action: 'execute', current_step: 3 });
  expect(given).toMatchObject({
    total_steps: 3,
    start_from: 3,
    steps: [{ status: 'skipped' }, {}, { status: 'pending' }],
  });
  // One event for the one step left; the description it lacks becomes an empty text.
  expect(events).toEqual([{ type: 'plan_execute_step', step: 3, total: 3, title: '测', description: '' }]);
});

test('a step behind the end is none', async () => {
  const { events, prompts, call } = taskWith();
  for (const action of ['run', 'execute'])
    expect(await call({ action, current_step: 4 })).toMatchObject({
      success: false,
      error: expect.stringContaining('只有 3 步'),
    });
  // The step number is checked before an event is sent or a sub-agent started.
  expect([events, prompts]).toEqual([[], []]);
});

test('plans are kept in the workspace and nowhere else', async () => {
  const { context, call } = taskWith();
  expect(await call({ action: 'list' })).toMatchObject({ plans: [], message: '暂无已保存的计划' });
  expect((await call({ action: 'save', plan })).message).toMatch(/^计划已保存: plan-\d+\.json$/);
  expect(await call({ action: 'save', plan: { steps: '读、改' } })).toMatchObject({ success: false });
  await call({ action: 'save', plan, plan_file: 'a.json' });
  const folder = join(context.workDir, '.lorwen/plans');
  writeFileSync(join(folder, 'broken.json'), '{');
  writeFileSync(join(folder, 'notes.txt'), '{');
  // The target lies outside the plans folder and doesn't exist, so a save that followed the link
  // would create it. That is checked below.
  symlinkSync(join(context.workDir, 'outside.json'), join(folder, 'link.json'));
  expect(await call({ action: 'list' })).toMatchObject({
    plans: [
      { filename: 'a.json', task_summary: '修好它', steps: 3, complexity: 'low' },
      { filename: 'broken.json', error: expect.any(String) },
      { filename: 'link.json', error: expect.stringContaining('只能放在工作区') },
      { steps: 3 },
    ],
  });
  for (const plan_file of ['../a.json', '/tmp/a.json', 'link.json', 'a\\b.json'])
    for (const action of ['save', 'load'])
      expect((await call({ action, plan, plan_file })).error).toContain('只能放在工作区');
  expect(existsSync(join(context.workDir, 'outside.json'))).toBe(false);
  // The generated name, `a.json`, `broken.json`, `notes.txt` and the link: the eight refused calls
  // have added nothing.
  expect(readdirSync(folder)).toHaveLength(5);
  expect(await call({ action: 'load', plan_file: 'a.json' })).toMatchObject({ success: true, plan });
  await call({ action: 'save', plan, plan_file: '登录改造' });
  expect((await call({ action: 'list' })).plans).toContainEqual(expect.objectContaining({ filename: '登录改造' }));
  expect((await call({ action: 'load', plan_file: 'b.json' })).error).toBe('计划文件不存在: b.json');
});

test('a task that goes on finds its newest plan in its messages', () => {
  const called = (id: string, name = 'plan') => ({ role: 'assistant', tool_calls: [{ id, function: { name } }] });
  const result = (tool_call_id: string, value: object) => ({
    role: 'tool',
    tool_call_id,
    content: JSON.stringify(value),
  });
  // Call 2 holds the newest plan that counts: 3 failed, 4 is the shorter form from `execute`, and
  // 5 belongs to another tool.
  const messages = [
    called('1'),
    result('1', { success: true, plan: { steps: [] } }),
    called('2'),
    result('2', { success: true, plan }),
    called('3'),
    result('3', { success: false, error: 'x' }),
    called('4'),
    result('4', { success: true, action: 'execute', plan: { steps: [] } }),
    called('5', 'bash'),
    result('5', { success: true, plan: { steps: [] } }),
  ];
  expect(newestPlan(messages)).toEqual(plan);
  expect(newestPlan([])).toBeNull();
});
