import type { McpServerSummary } from '../../../shell/bridge/shared/types/agent';
import { writeArguments } from './argument-text';

/** Where a server is or how it is started. */
export function serverSummary({ url, type, command, args }: McpServerSummary): string {
  if (url) return `远程·${type === 'sse' ? 'SSE·' : ''}${hostOf(url)}`;
  return command ? `本地·${writeArguments([command, ...args])}` : '配置不完整';
}

/** How its last start went; "" for a failure, which has a line of its own, and for one that tasks don't use yet. */
export function startSummary({ isStarting, failure, tools, disabled, authType, oauth }: McpServerSummary): string {
  if (isStarting) return '正在第一次启动，可能要下载几分钟…';
  if (failure) return '';
  if (tools) return `${tools} 个工具`;
  const isWaiting = disabled || (authType === 'oauth' && !oauth?.hasToken);
  return isWaiting ? '' : '下次 Agent 任务生效';
}

const hostOf = (address: string): string => (URL.canParse(address) && new URL(address).host) || address;
