import { parseJson, recordOf } from '../../../base/data/shared/objects';
import type { AgentProgressEvent, AgentTaskStats } from '../../../shell/bridge/shared/types';
import type { Ms } from '../../../shell/store/shared/records';
import { toolCard } from '../../tools/shared/tool-card';

type ToolState = AgentTaskStats['toolStates'][string];

export function createAgentStats(): AgentTaskStats {
  return {
    status: 'idle',
    startedAt: null,
    completedAt: null,
    totalCalls: 0,
    successCalls: 0,
    errorCalls: 0,
    subAgents: 0,
    subAgentsCompleted: 0,
    memoryLoaded: 0,
    toolStates: {},
    currentTurn: 0,
    maxTurns: 0,
    tokenUsage: null,
    subAgentTokens: { prompt: 0, completion: 0, total: 0 },
  };
}

/** Counts what a task reports. The calls of its sub-agents are its own, their turns and tokens aren't. */
export function countEvent(stats: AgentTaskStats, event: AgentProgressEvent, now: Ms): void {
  if (event.agentId && countSubAgent(stats, event)) return;
  switch (event.type) {
    case 'start':
      Object.assign(stats, { status: 'running', startedAt: now });
      break;
    case 'complete':
      endStats(stats, 'complete', now);
      stats.currentTurn = event.turns || stats.currentTurn;
      break;
    case 'error':
      endStats(stats, 'error', now);
      break;
    case 'turn_start':
      stats.currentTurn = event.turns || 0;
      stats.maxTurns = event.maxTurns || stats.maxTurns;
      break;
    case 'token_usage':
      countTokens(stats, event);
      break;
    case 'tool_start':
    case 'tool_complete':
    case 'tool_error':
    case 'tool_cancelled':
      countCall(stats, event, now);
      break;
    case 'stats':
      takeFinalStats(stats, event, now);
  }
}

/** However a task ends, nothing of it runs on. The first end counts. */
export function endStats(stats: AgentTaskStats, status: AgentTaskStats['status'], now: Ms): void {
  Object.assign(stats, { status, completedAt: stats.completedAt ?? now });
  for (const [tool, { state }] of Object.entries(stats.toolStates))
    if (state === 'running') setState(stats, tool, { state: 'idle', detail: '已取消', updatedAt: now });
}

function setState(stats: AgentTaskStats, tool: string, state: Omit<ToolState, 'elapsed'>, elapsed = 0): void {
  stats.toolStates[tool] = { ...state, elapsed };
}

/** false: it counts like the task's own. */
function countSubAgent(stats: AgentTaskStats, event: AgentProgressEvent): boolean {
  if (event.type === 'start') stats.subAgents++;
  // Each sends exactly one, however it ends.
  else if (event.type === 'stats') stats.subAgentsCompleted++;
  else if (event.type === 'token_usage')
    for (const name of ['prompt', 'completion', 'total'] as const) stats.subAgentTokens[name] += event[name] || 0;
  return !event.type.startsWith('tool_');
}

function countTokens(stats: AgentTaskStats, event: Extract<AgentProgressEvent, { type: 'token_usage' }>): void {
  // Background calls have counts of their own.
  if (event.utility) return;
  stats.tokenUsage = {
    prompt: event.cumulativePrompt ?? 0,
    completion: event.cumulativeCompletion ?? 0,
    total: event.cumulativeTotal ?? 0,
    cachedTokens: event.cumulativeCached ?? 0,
    contextPct: event.contextPct ?? 0,
    compressCount: event.compressCount ?? 0,
  };
}

type CallEvent = Extract<
  AgentProgressEvent,
  { type: 'tool_start' | 'tool_complete' | 'tool_error' | 'tool_cancelled' }
>;

function countCall(stats: AgentTaskStats, event: CallEvent, now: Ms): void {
  const { toolName, type } = event;
  if (!toolName) return;
  const { state } = toolCard(toolName);
  const show = (next: ToolState['state'], detail: string, elapsed?: number): void =>
    setState(stats, toolName, { state: next, detail, updatedAt: now }, elapsed);
  if (type === 'tool_start') {
    stats.totalCalls++;
    const args = typeof event.args === 'string' ? parseJson(event.args) : event.args;
    show('running', state?.(recordOf(args)) ?? '执行中...');
  } else if (type === 'tool_cancelled') show('idle', '已取消');
  else if (type === 'tool_complete' && event.success) {
    stats.successCalls++;
    show('done', state?.({}, event.data ?? null) ?? '完成', event.elapsed || 0);
  } else {
    stats.errorCalls++;
    const elapsed = type === 'tool_complete' ? event.elapsed || 0 : 0;
    // What is wrong with a plan is told to the model.
    const reason = toolName !== 'todo_write' && event.error;
    show('error', reason || (type === 'tool_error' ? '执行出错' : '失败'), elapsed);
  }
}

function takeFinalStats(stats: AgentTaskStats, event: Extract<AgentProgressEvent, { type: 'stats' }>, now: Ms): void {
  const { status, perfStats, memoryLoaded, turns, maxTurns } = event;
  endStats(stats, status, now);
  // They leave out what sub-agents called; then the page's own counts tell more.
  if (perfStats && perfStats.totalCalls >= stats.totalCalls) {
    stats.totalCalls = perfStats.totalCalls;
    stats.errorCalls = perfStats.totalErrors;
    stats.successCalls = Math.max(0, stats.totalCalls - stats.errorCalls);
  }
  stats.memoryLoaded = memoryLoaded ?? stats.memoryLoaded;
  if (!turns) return;
  stats.currentTurn = turns;
  stats.maxTurns = maxTurns || stats.maxTurns;
}
