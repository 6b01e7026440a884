import { expect, test, vi } from 'vitest';
import { agentContext } from '../../../../testing/agent-run';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { McpManager, McpManagerOptions } from '../../mcp/main/mcp-manager';
import type { McpTool } from '../../mcp/main/mcp-tool';
import { ToolRegistry } from '../../tools/main/registry';
import { Tool } from '../../tools/main/tool';
import { offerMcpTools } from './mcp-tools';

const tool = (name: string): McpTool => new Tool({ name, description: name, implementation: () => null }) as McpTool;
const connecting = { type: 'mcp_connecting', server: 'new', command: 'npx' } as const;

// Vitest moves this above the imports, so the tested module gets this class too. `tool` is only
// called once a manager is made, when it has long been set.
vi.mock('../../mcp/main/mcp-manager', () => ({
  McpManager: class {
    /**
     * One server for each case: docs has tools in the manifest, new has none, and off is disabled.
     */
    config = { mcpServers: { docs: {}, new: {}, off: { disabled: true } } };
    manifest = { docs: { tools: [{}] } };
    tools = [tool('mcp__docs__find')];
    onProgress: Required<McpManagerOptions>['onProgress'];
    constructor(
      _context: unknown,
      readonly options: Required<McpManagerOptions>,
    ) {
      this.onProgress = options.onProgress;
    }
    registerCachedTools = () => 1;
    getTools = () => this.tools;
    connectServers = vi.fn(async (names: string[]) => {
      // Sent while the server is still being asked, so it must not reach `told`.
      this.onProgress(connecting);
      this.tools.push(tool('mcp__new__go'));
      this.options.onToolsChanged(this.tools.slice(1), []);
      return names.map((name) => ({ name, success: true }));
    });
  },
}));

test('known servers start with their first call; a new one is asked for its tools in silence', async () => {
  const told: [AgentProgressEvent['type'], boolean][] = [];
  const registry = new ToolRegistry();
  const names = () => [...registry.tools.keys()];
  const manager = offerMcpTools(agentContext().context, registry, {
    ofMcp: ({ type }, isNews) => void told.push([type, isNews]),
  }) as McpManager & { options: Required<McpManagerOptions> };
  const { options } = manager;
  expect(names()).toEqual(['mcp__docs__find']);
  await expect.poll(names).toEqual(['mcp__docs__find', 'mcp__new__go']);
  expect(manager.connectServers).toHaveBeenCalledExactlyOnceWith(['new']);
  // Once this has settled the server is no longer among those asked, and the events below get
  // through.
  await vi.mocked(manager.connectServers).mock.results[0]!.value;
  expect(told).toEqual([]);
  // The first event is news, and its failure too, because the windows show the server as
  // connecting. The second round is a repeat, so both of its events come with false.
  manager.onProgress(connecting);
  manager.onProgress({ type: 'mcp_connect_failed', server: 'new', error: 'x' });
  manager.onProgress(connecting);
  manager.onProgress({ type: 'mcp_connected', server: 'new', tools: 1, toolNames: ['go'] });
  expect(told).toEqual([
    ['mcp_connecting', true],
    ['mcp_connect_failed', true],
    ['mcp_connecting', false],
    ['mcp_connected', false],
  ]);
  // The removed tool has to be the very object that is registered; another one of the same name
  // would leave it in place.
  options.onToolsChanged([tool('mcp__new__more')], [manager.getTools()[1]!]);
  expect(names()).toEqual(['mcp__docs__find', 'mcp__new__more']);
});
