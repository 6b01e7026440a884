import { expect, test } from 'vitest';
import type { McpServerSummary } from '../../../shell/bridge/shared/types/agent';
import { serverSummary } from './server-summary';

test.each<[Partial<McpServerSummary>, string]>([
  [{ url: 'https://mcp.test:8443/sse', type: 'sse' }, '远程·SSE·mcp.test:8443'],
  [{ url: 'mcp.test', type: 'streamable' }, '远程·mcp.test'],
  [{ command: 'npx', args: ['-y', 'x'] }, '本地·npx -y x'],
  [{}, '配置不完整'],
])('%j', (server, summary) => {
  expect(serverSummary({ args: [], ...server } as McpServerSummary)).toBe(summary);
});
