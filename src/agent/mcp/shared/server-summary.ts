import type { McpServerSummary } from '../../../shell/bridge/shared/types/agent';
import { writeArguments } from './argument-text';

/** Where a server is or how it is started. */
export function serverSummary({ url, type, command, args }: McpServerSummary): string {
  if (url) return `远程·${type === 'sse' ? 'SSE·' : ''}${hostOf(url)}`;
  return command ? `本地·${writeArguments([command, ...args])}` : '配置不完整';
}

const hostOf = (address: string): string => (URL.canParse(address) && new URL(address).host) || address;
