import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import { toolLabel } from '../../tools/shared/tool-card';

/** What a task is doing, in one line. */
export interface ProgressText {
  text: string;
  /** The model thinks: three dots move. */
  thinks?: true;
  /** Something runs: the seconds are shown. */
  runs?: true;
  /** Holds until anything else is heard. */
  waits?: true;
}

export const THINKS: ProgressText = { text: '正在思考...', thinks: true };

/** What an event says about its task; null: nothing new. Turns and ends of sub-agents are no news of the task. */
export function progressText(event: AgentProgressEvent): ProgressText | null {
  switch (event.type) {
    case 'start':
      return event.agentId ? null : { text: 'Lorwen开始工作...' };
    case 'turn_start':
      return event.agentId ? null : THINKS;
    case 'tool_start':
      return { text: `正在${toolLabel(event.toolName)}...`, runs: true };
    case 'tool_complete':
      return { text: `${toolLabel(event.toolName)}${event.success ? '完成' : '失败'}` };
    case 'tool_cancelled':
      return { text: `${toolLabel(event.toolName)}已取消` };
    case 'tool_error':
      return { text: `${toolLabel(event.toolName)}出错` };
    case 'confirm_request': {
      const { askOptions, args, toolName } = event;
      return {
        text: askOptions
          ? `Lorwen想问你：${String(args.question ?? '').split('\n')[0]}`
          : `等待你确认：${toolLabel(toolName)}`,
      };
    }
    case 'answer':
      return { text: '后台的子任务还在做', thinks: true };
    case 'complete':
      return event.agentId ? null : { text: '任务完成 · 整理记忆中', thinks: true };
    case 'api_waiting': {
      const { tries, reason, waited } = event;
      if (!tries && waited === 0) return null;
      const text = tries ? `模型服务没能回答，正在重试（${reason}）` : `模型还没有回应，已经等了 ${waited} 秒`;
      return { text, thinks: true, waits: true };
    }
    default:
      return null;
  }
}

interface McpStatus {
  text: string;
  state: 'connecting' | 'connected' | 'failed';
}

/** What is told of an MCP server; null for other events. */
export function mcpStatus(event: AgentProgressEvent): McpStatus | null {
  const server = ('server' in event && event.server) || '未知服务器';
  switch (event.type) {
    case 'mcp_connecting':
      return { text: `正在连接 MCP 服务器 ${server}…`, state: 'connecting' };
    case 'mcp_connected':
      return { text: `已连接 ${server}（${event.tools || 0} 个工具）`, state: 'connected' };
    case 'mcp_connect_failed':
      return { text: `${server} 连接失败：${event.error || '未知原因'}`, state: 'failed' };
    case 'mcp_reconnecting': {
      const seconds = Math.max(1, Math.round((event.delay || 0) / 1000));
      return { text: `${server} 意外断开，${seconds} 秒后第 ${event.attempt || 1} 次重连…`, state: 'connecting' };
    }
    case 'mcp_reconnected':
      return { text: `${server} 已重新连接`, state: 'connected' };
    case 'mcp_reconnect_failed':
      return { text: `${server} 重连失败（已尝试 ${event.attempts || 3} 次），该服务器工具暂不可用`, state: 'failed' };
    default:
      return null;
  }
}
