import { expect, test, vi } from 'vitest';
import { agentContext } from '../../../../e2e/harness/agent-run';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { McpManager, McpManagerOptions } from '../../mcp/main/mcp-manager';
import type { McpTool } from '../../mcp/main/mcp-tool';
import { ToolRegistry } from '../../tools/main/registry';
import { Tool } from '../../tools/main/tool';
import { offerMcpTools } from './mcp-tools';
import { neighbours } from './neighbours';

const tool = (name: string): McpTool => new Tool({ name, description: name, implementation: () => null }) as McpTool;

test('known servers start with their first call; a new one is asked for its tools in silence', async () => {
  const { context } = agentContext();
  const told: [AgentProgressEvent['type'], boolean][] = [];
  const tools = [tool('mcp__docs__find')];
  const connecting = { type: 'mcp_connecting', server: 'new', command: 'npx' } as const;
  let options!: Required<McpManagerOptions>;
  let manager!: McpManager;
  neighbours.makeMcpManager = (_context, given) => {
    options = given as Required<McpManagerOptions>;
    manager = {
      config: { mcpServers: { docs: {}, new: {}, off: { disabled: true } } },
      manifest: { docs: { tools: [{}] } },
      onProgress: given.onProgress,
      registerCachedTools: () => 1,
      getTools: () => tools,
      connectServers: vi.fn(async (names: string[]) => {
        manager.onProgress(connecting);
        tools.push(tool('mcp__new__go'));
        return names.map((name) => ({ name, success: true }));
      }),
      disconnectAll: async () => {},
    } as unknown as McpManager;
    return manager;
  };
  neighbours.isMcpNews = () => false;
  const registry = new ToolRegistry();
  offerMcpTools(context, registry, { ofMcp: ({ type }, isNews) => void told.push([type, isNews]) });
  expect([...registry.tools.keys()]).toEqual(['mcp__docs__find']);
  expect(manager.connectServers).toHaveBeenCalledExactlyOnceWith(['new']);
  await expect.poll(() => [...registry.tools.keys()]).toEqual(['mcp__docs__find', 'mcp__new__go']);
  await expect.poll(() => manager.onProgress).toBe(options.onProgress);
  expect(told).toEqual([]);
  manager.onProgress(connecting);
  expect(told).toEqual([['mcp_connecting', false]]);
  options.onToolsChanged([tool('mcp__new__more')], [tools[1]!]);
  expect([...registry.tools.keys()]).toEqual(['mcp__docs__find', 'mcp__new__more']);
  await expect(options.openExternal('file:///etc/passwd')).rejects.toThrow('已拒绝打开');
});
