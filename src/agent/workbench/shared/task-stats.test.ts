import { expect, test } from 'vitest';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import { countEvent, createAgentStats } from './task-stats';

const start = { type: 'start', turns: 0, model: 'm', workDir: '/w', prompt: 'p' } as const;
const called = (toolName: string, args: object, data: unknown, more: object = {}): AgentProgressEvent[] => [
  { type: 'tool_start', toolName, toolCallId: 'c', args: args as Record<string, unknown> },
  { type: 'tool_complete', toolName, toolCallId: 'c', success: true, elapsed: 5, data, ...more },
];
const tokens = { type: 'token_usage', model: 'm', prompt: 5, completion: 2, total: 7 } as const;
const end = (status: 'complete' | 'cancelled', totalCalls: number, totalErrors: number): AgentProgressEvent => ({
  type: 'stats',
  status,
  elapsedTime: 1,
  perfStats: { totalCalls, totalErrors },
  turns: 3,
  maxTurns: 9,
  memoryLoaded: 4,
});

function statsOf(...events: AgentProgressEvent[]) {
  const stats = createAgentStats();
  for (const [at, event] of events.entries()) countEvent(stats, event, 1000 + at);
  return stats;
}
const detailOf = (...events: AgentProgressEvent[]) => Object.values(statsOf(...events).toolStates)[0]!;

test.each<[string, AgentProgressEvent[], object]>([
  [
    'sub-agents count apart, but for their calls',
    [
      start,
      { ...start, agentId: 'a' },
      { ...tokens, agentId: 'a' },
      { type: 'turn_start', turns: 8, maxTurns: 9, agentId: 'a' },
      { type: 'error', message: 'x', end: 'failed', agentId: 'a' },
      ...called('glob', {}, {}).map((event) => ({ ...event, agentId: 'a' })),
      { ...end('complete', 1, 0), agentId: 'a' },
    ],
    {
      status: 'running',
      subAgents: 1,
      subAgentsCompleted: 1,
      totalCalls: 1,
      successCalls: 1,
      currentTurn: 0,
      tokenUsage: null,
      subAgentTokens: { prompt: 5, completion: 2, total: 7 },
    },
  ],
  [
    'the final figures overrule what was counted',
    [start, ...called('glob', {}, {}), end('complete', 5, 2)],
    { totalCalls: 5, successCalls: 3, errorCalls: 2, currentTurn: 3, maxTurns: 9, memoryLoaded: 4 },
  ],
  [
    'unless there are none',
    [start, ...called('glob', {}, {}), end('complete', 0, 0)],
    { totalCalls: 1, successCalls: 1 },
  ],
  [
    'which leave out what sub-agents called',
    [start, ...[1, 2].flatMap(() => called('glob', {}, {}, { agentId: 'a', success: false })), end('complete', 1, 0)],
    { totalCalls: 2, successCalls: 0, errorCalls: 2 },
  ],
  [
    'the first end counts',
    [start, { type: 'complete', message: 'x', turns: 2 }, end('complete', 0, 0)],
    { status: 'complete', completedAt: 1001 },
  ],
  [
    'background calls leave the counts alone',
    [start, { ...tokens, cumulativeTotal: 7 }, { ...tokens, utility: true }],
    { tokenUsage: { prompt: 0, completion: 0, total: 7, cachedTokens: 0, contextPct: 0, compressCount: 0 } },
  ],
])('%s', (_what, events, expected) => {
  expect(statsOf(...events)).toMatchObject(expected);
});

test.each<[string, AgentProgressEvent[], state: string, detail: string]>([
  ['a call', called('bash', { command: 'x'.repeat(80) }, {}).slice(0, 1), 'running', `命令：${'x'.repeat(60)}`],
  ['its result', called('bash', { command: 'ls' }, { exitCode: 0 }), 'done', '执行成功'],
  ['a failed one', called('bash', {}, null, { success: false, error: '不行' }), 'error', '不行'],
  ['a refused plan', called('todo_write', {}, null, { success: false, error: '缺少 activeForm' }), 'error', '失败'],
  [
    'arguments as text',
    [{ ...called('web_search', {}, 0)[0]!, args: '{"query":"茶"}' } as AgentProgressEvent],
    'running',
    '搜索：茶',
  ],
  ['a size', called('file_write', { path: 'a' }, { bytes: 2048 }), 'done', '2 KB'],
  ['a number of records', called('read_app_data', { key: 'tasks' }, { total_count: 0 }), 'done', '0 条记录'],
  ['a list', called('json_query', { source: 'a.json' }, [{ a: 1 }, { a: 2 }]), 'done', '2 条结果'],
  ['a tool without a card', called('constructor', {}, {}), 'done', '完成'],
  [
    'a cancelled call',
    [called('bash', {}, 0)[0]!, { type: 'tool_cancelled', toolName: 'bash', toolCallId: 'c' }],
    'idle',
    '已取消',
  ],
  ['a call that its task left open', [called('bash', {}, 0)[0]!, end('cancelled', 1, 0)], 'idle', '已取消'],
])('the panel says of %s how it stands', (_what, events, state, detail) => {
  expect(detailOf(...events)).toMatchObject({ state, detail });
});
