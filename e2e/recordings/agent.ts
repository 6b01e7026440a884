// Progress events as the engine sends them, without the id of their task.
import type { AgentProgressEvent } from '../../src/shell/bridge/shared/types';
import type { FileChangeSummary } from '../../src/shell/store/shared/records';

export type Recorded = AgentProgressEvent;

/**
 * Shared by all recordings of a test file, so ids never repeat there. The two constant recordings
 * below use up call_1 to call_9 while the module loads, and a test's own first call gets call_10.
 * Tests should not rely on a certain id.
 */
let calls = 0;
const nextCall = (): string => `call_${++calls}`;

/** A call with its result; of a sub-agent, with its name. */
export function call(toolName: string, args: Record<string, unknown>, data: unknown, agentId?: string): Recorded[] {
  // Start and end carry the same id, which is what ties a result to its call.
  const toolCallId = nextCall();
  // Without an agent the key is left out altogether, not set to undefined.
  const by = agentId ? { agentId } : {};
  return [
    { type: 'tool_start', toolName, toolCallId, args, ...by },
    { type: 'tool_complete', toolName, toolCallId, success: true, elapsed: 120, data, ...by },
  ];
}

/**
 * Ends in tool_error where a good call has tool_complete. The analysis stays the same whatever
 * error is passed in.
 */
export function failedCall(toolName: string, args: Record<string, unknown>, error: string): Recorded[] {
  const toolCallId = nextCall();
  return [
    { type: 'tool_start', toolName, toolCallId, args },
    {
      type: 'tool_error',
      toolName,
      toolCallId,
      error,
      analysis: { type: 'UNKNOWN', severity: 'medium', message: '命令没有成功', suggestions: ['看看输出的最后几行'] },
    },
  ];
}

/**
 * Every turn costs the same, so the running sums are plain multiples. For turn(3) the prompt sum
 * is 3600, the total 3840 and the context used 19200 of 128000, which is the 15 given as
 * contextPct. Change one of these figures and its partners must follow.
 */
export const turn = (turns: number, maxTurns = 200): Recorded[] => [
  { type: 'turn_start', turns, maxTurns },
  { type: 'api_call', turns, model: 'test-model' },
  {
    type: 'token_usage',
    model: 'test-model',
    prompt: 1200,
    completion: 80,
    total: 1280,
    cached: 400,
    cumulativePrompt: 1200 * turns,
    cumulativeCompletion: 80 * turns,
    cumulativeTotal: 1280 * turns,
    cumulativeCached: 400 * turns,
    contextWindow: 128_000,
    contextUsed: 6400 * turns,
    contextPct: 5 * turns,
    compressCount: 0,
  },
];

/**
 * Turn 0 means that no turn has started yet; turn(1) usually follows.
 */
export const begin = (prompt = '看看这个项目'): Recorded[] => [
  { type: 'start', turns: 0, model: 'test-model', workDir: '/projects/shop', prompt },
];

/**
 * The message comes first and the figures after it. Both events give the same elapsed time, and
 * perfStats stays at zero however many calls were played before.
 */
export const finish = (message: string, turns = 1, filesChanged?: FileChangeSummary): Recorded[] => [
  { type: 'complete', message, turns, elapsedMs: 4200, filesChanged },
  {
    type: 'stats',
    status: 'complete',
    elapsedTime: 4200,
    perfStats: { totalCalls: 0, totalErrors: 0 },
    turns,
    maxTurns: 200,
    memoryLoaded: 2,
  },
];

/**
 * States go to the three tasks by position, and each call sends the whole list again. With fewer
 * than three states the remaining tasks have no status.
 */
const todo = (...states: string[]): Recorded[] =>
  call(
    'todo_write',
    { todos: ['找出错误', '改正', '再测一遍'].map((content, index) => ({ content, status: states[index] })) },
    { message: '已更新' },
  );

/** Looks, plans, edits, runs a command that fails, mends it, and reports in Markdown. */
export const PLAN_AND_EDITS: readonly Recorded[] = [
  ...begin(),
  ...turn(1),
  { type: 'reasoning_delta', content: '先看看目录里有什么，' },
  { type: 'reasoning_delta', content: '再决定从哪里下手。' },
  ...call('file_list', { dir_path: '.' }, { files: [{ name: 'total.mjs', type: 'file', size: 82 }] }),
  ...todo('in_progress', 'pending', 'pending'),
  ...turn(2),
  ...call(
    'file_read',
    { file_path: 'total.mjs' },
    { content: 'export const total = (a) => a.reduce((s, x) => s - x, 0);' },
  ),
  ...call('file_edit', { file_path: 'total.mjs', old_string: 's - x', new_string: 's + x' }, { replaced: 1 }),
  ...todo('completed', 'completed', 'in_progress'),
  ...turn(3),
  ...failedCall('bash', { command: 'node total.test.mjs' }, 'Error: Cannot find module'),
  ...call('bash', { command: 'node test/total.test.mjs' }, { exitCode: 0, output: 'all good' }),
  ...todo('completed', 'completed', 'completed'),
  ...finish('**改好了**：`total.mjs` 里把减号写成了加号。\n\n| 测试 | 结果 |\n| --- | --- |\n| total | 通过 |', 3, {
    count: 1,
    added: 1,
    deleted: 1,
    files: [{ path: '/projects/shop/total.mjs', added: 1, deleted: 1 }],
  }),
];

/** Two helpers work side by side, and one of them asks. */
export const HELPERS_WITH_QUESTION: readonly Recorded[] = [
  ...begin('比较两个框架'),
  ...turn(1),
  { type: 'tool_start', toolName: 'run_subagent', toolCallId: 'sub', args: { prompt: '查一查' } },
  { type: 'start', turns: 0, model: 'test-model', workDir: '/projects/shop', prompt: '查 A', agentId: 'agent-1' },
  { type: 'start', turns: 0, model: 'test-model', workDir: '/projects/shop', prompt: '查 B', agentId: 'agent-2' },
  { type: 'reasoning_delta', content: 'A 的文档在哪', agentId: 'agent-1' },
  { type: 'reasoning_delta', content: 'B 更新得很勤', agentId: 'agent-2' },
  ...call(
    'web_search',
    { query: 'A' },
    { results: [{ title: 'A', url: 'https://a.example', snippet: '' }] },
    'agent-1',
  ),
  {
    type: 'confirm_request',
    confirmId: 'question-1',
    toolName: 'ask_user',
    args: { question: '更看重速度还是生态？' },
    category: 'read',
    riskLevel: 'low',
    reason: '',
    askOptions: ['速度', '生态'],
    allowText: true,
    agentId: 'agent-2',
  },
];

/** What two tasks report, in the order in which it comes in. */
export function interleave(...recordings: (readonly Recorded[])[]): [task: number, event: Recorded][] {
  // The longest recording sets the number of rounds; shorter ones drop out once they have run dry.
  const longest = Math.max(...recordings.map(({ length }) => length));
  // Each round takes one event from every recording that still has one. For [a0, a1] and [b0] this
  // gives [0, a0], [1, b0], [0, a1]. The final flat joins the rounds by one level only, so the
  // pairs stay whole.
  return Array.from({ length: longest }, (_, at) =>
    recordings.flatMap((events, task): [number, Recorded][] => (events[at] ? [[task, events[at]]] : [])),
  ).flat();
}

/** A long task: calls, thoughts and counts. */
export function longWork(events: number): Recorded[] {
  const all = [...begin()];
  // A step adds 11 events: 3 for the turn, 6 thoughts and 2 for the call. For 30 events three
  // steps run and make 1 + 33 = 34.
  for (let step = 1; all.length < events; step++)
    all.push(
      ...turn(step),
      ...Array.from({ length: 6 }, (): Recorded => ({ type: 'reasoning_delta', content: `第 ${step} 步想到了一点，` })),
      ...call('file_read', { file_path: `src/part-${step}.ts` }, { content: 'export const x = 1;\n'.repeat(50) }),
    );
  // Cuts to the exact count, which may fall inside a step: 33 events end with a call that has no
  // result. No finish is added, so the task still counts as running.
  return all.slice(0, events);
}
