/*
 * Turns the progress events of tasks, sub-agents and MCP connections into lines of the application
 * log. An event first becomes a level, a text and optional data, or null when it is not worth a
 * line; only then is the origin put in front and the line written at its level. No state is kept
 * between events, so they may come in any order and from several tasks at once.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { Log, LogLevel } from '../../../shell/log/main/log';

/** Whose event it is, when not the task's own. */
export type ProgressSource = 'subagent' | 'mcp';

/**
 * A tuple and not an object, so that each case below stays one short return; `data` is left out
 * where the text says it all.
 */
type Line = [level: LogLevel, text: string, data?: unknown];

/** null: streamed text, token counts and the like have no place in the log. */
function lineOf(event: AgentProgressEvent): Line | null {
  // A new event type falls through to the default and stays unlogged until it gets a case here.
  switch (event.type) {
    case 'start': {
      const { turns, model, workDir, prompt, taskId } = event;
      return ['info', '[Agent] 任务开始', { turns, model, workDir, prompt, taskId }];
    }
    case 'turn_start':
      // Without numbers the line still reads well: no `turns` and no `maxTurns` gives 0/?, turn 3
      // of 25 gives 3/25.
      return ['info', `[Agent] 轮次 ${event.turns || 0}/${event.maxTurns || '?'}`];
    case 'api_call':
      return ['info', '[Agent] API 调用中', { turns: event.turns, model: event.model }];
    case 'api_waiting': {
      const { waited, turns, tries, reason } = event;
      // Without `tries` this is plain waiting: at `waited` 0 nothing is logged, later reports are
      // info. With `tries` set the request has failed before, so it is a warning, even at `waited`
      // 0.
      if (!tries) return waited === 0 ? null : ['info', '[Agent] 等待模型回应', { waited, turns }];
      return ['warn', '[Agent] 模型请求失败，稍后再试', { waited, turns, tries, reason }];
    }
    case 'tool_start':
      return ['info', `[Agent] 工具开始: ${event.toolName}`, event.args];
    case 'tool_complete': {
      const { success, elapsed, error, summary } = event;
      // A missing or empty error spreads nothing, so the key `error` appears only when there is
      // one.
      return ['info', `[Agent] 工具完成: ${event.toolName}`, { success, elapsed, ...(error && { error }), summary }];
    }
    case 'tool_error':
      // `message` steps in only when `error` is null or undefined.
      return [
        'error',
        `[Agent] 工具异常: ${event.toolName}`,
        { error: event.error ?? event.message, analysis: event.analysis },
      ];
    case 'error': {
      const { message, stack, turn, lastTool } = event;
      return ['error', '[Agent] 任务错误', { message, stack, turn, lastTool }];
    }
    case 'complete':
      return ['info', '[Agent] 任务完成', { turns: event.turns }];
    case 'stats': {
      const { status, elapsedTime, perfStats, turns, memoryLoaded } = event;
      // Only the totals are taken over; an event without `perfStats` throws here and ends in the
      // catch of the caller.
      const calls = { calls: perfStats.totalCalls, errors: perfStats.totalErrors };
      return ['info', '[Agent] 任务统计', { status, elapsed: elapsedTime, ...calls, turns, memoryLoaded }];
    }
    case 'auto_compress':
      return ['info', '[Agent] 上下文压缩', { message: event.message, count: event.compressCount }];
    case 'confirm_request': {
      const { toolName, category, riskLevel, args } = event;
      return ['info', `[Agent] 等待确认: ${toolName}`, { category, risk: riskLevel, args }];
    }
    case 'confirm_timeout':
      return ['warn', `[Agent] 确认超时(断点保存): ${event.toolName}`];
    case 'mcp_connecting':
    case 'mcp_connected':
    case 'mcp_reconnected':
      return ['info', `${event.type} ${event.server}`];
    case 'mcp_connect_failed':
      return ['warn', `${event.type} ${event.server}`, event.error];
    case 'mcp_reconnecting':
    case 'mcp_reconnect_failed':
      return ['warn', `${event.type} ${event.server}`];
    default:
      return null;
  }
}

/** What the log keeps of an event; the log itself masks and cuts the data. Never throws. */
export function logAgentProgress(log: Log, event: AgentProgressEvent, source?: ProgressSource): void {
  try {
    const line = lineOf(event);
    if (!line) return;
    const [level, text, data] = line;
    // The parts go from the outside in: a sub-agent `single-1` of task `msg_1` that starts bash
    // gives "[子Agent:single-1] [msg_1] [Agent] 工具开始: bash". A task's own event has no first part.
    const whose = source === 'mcp' ? '[MCP] ' : source === 'subagent' ? `[子Agent:${event.agentId ?? '?'}] ` : '';
    const task = event.taskId ? `[${event.taskId}] ` : '';
    log[level](`${whose}${task}${text}`, data);
  } catch (error) {
    // Goes to the console, since the log itself may be what has just thrown. Swallowing the error
    // keeps a bad event from stopping the task that reported it.
    console.error('[Agent] logAgentProgress 自身异常:', errorMessage(error));
  }
}
