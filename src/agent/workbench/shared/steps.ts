import { isRecord } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import { hideLogins } from '../../../shell/log/shared/logins';
import type { AgentProcessStep, Ms } from '../../../shell/store/shared/records';
import { summarizeToolData } from '../../tasks/shared/tool-data';

const MAX_DATA = 5120;
/** What is left of arguments and results once the task has its reply. */
const MAX_FINISHED = 100;

/** Results as they are kept and shown: long ones are cut, with a note of their length. */
function truncateData(data: unknown): unknown {
  if (data === undefined || data === null || data === '') return data;
  const text = typeof data === 'string' ? data : JSON.stringify(data, null, 2);
  return text.length > MAX_DATA ? `${cutText(text, MAX_DATA)}\n...（已截断，完整内容共 ${text.length} 字）` : data;
}

/** What is typed into a terminal may be a password. */
function withoutInput(toolName: string, args: unknown): unknown {
  if (toolName !== 'terminal' || !isRecord(args) || typeof args.input !== 'string') return args;
  return { ...args, input: `（${args.input.length} 个字符）` };
}

/** What of an event stays in the record of the task's work; null: nothing. */
export function stepOf(event: AgentProgressEvent, now?: Ms): AgentProcessStep | null {
  const step = contentOf(event, now);
  return step && (event.agentId ? { ...step, agentId: event.agentId } : step);
}

function contentOf(event: AgentProgressEvent, now?: Ms): AgentProcessStep | null {
  switch (event.type) {
    case 'thinking':
      return { kind: 'thinking', text: event.message };
    case 'tool_start': {
      const { toolName, toolCallId, args } = event;
      return { kind: 'tool_start', toolName, toolCallId, args: withoutInput(toolName, args), at: now };
    }
    case 'tool_complete': {
      const { toolName, toolCallId, success, error, summary } = event;
      const data = truncateData(summarizeToolData(toolName, event.data));
      return { kind: 'tool_complete', toolName, toolCallId, success, data, error, summary };
    }
    case 'tool_error': {
      const { toolName, toolCallId, error = event.message ?? '', analysis } = event;
      return { kind: 'tool_error', toolName, toolCallId, error, analysis };
    }
    case 'tool_cancelled':
      return {
        kind: 'tool_error',
        toolName: event.toolName,
        toolCallId: event.toolCallId,
        error: 'cancelled by user',
        stoppedAt: now,
      };
    case 'error': {
      const { message, stack, turn, lastTool } = event;
      return { kind: 'error', message, stack, turn, lastTool };
    }
    case 'confirm_timeout':
      return event.agentId ? null : { kind: 'section', text: '=== ⏱️ 确认超时，任务已暂停 ===' };
    default:
      return event.type.startsWith('mcp_') && 'server' in event
        ? { kind: 'mcp', type: event.type, server: event.server as string }
        : null;
  }
}

/** Half a login is no longer known as one: it goes before the cut. None is so long that it begins there and ends further on. */
const LOGIN_LENGTH = 5000;
const shortText = (text: string): string =>
  text.length > MAX_FINISHED ? cutText(hideLogins(cutText(text, LOGIN_LENGTH)), MAX_FINISHED, '…') : text;

function shorten(value: unknown): unknown {
  if (typeof value === 'string') return shortText(value);
  const text = JSON.stringify(value) ?? '';
  return text.length > MAX_FINISHED ? shortText(text) : value;
}

/** The record of a finished task: nobody goes on with it. */
export const shortSteps = (steps: readonly AgentProcessStep[]): AgentProcessStep[] =>
  steps.map((step) => {
    if (step.kind === 'tool_start') return { ...step, args: shorten(step.args) };
    if (step.kind === 'thinking') return { ...step, text: shortText(step.text) };
    return step.kind === 'tool_complete' ? { ...step, data: shorten(step.data) } : step;
  });
