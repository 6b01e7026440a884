/*
 * Connects requests that arrive on the bridge to the MCP settings object. Each request builds its
 * own McpSettings through a dynamic import, and most go through one wrapper that turns a thrown
 * error into a failed reply. Servers that are exported or brought in take a second path with the
 * same late loading, so registering costs little at startup.
 */
import { notOk } from '../../../shell/bridge/shared/failures';
import type { MainContext } from '../../../shell/start/main/context';
import type { McpSettings } from './mcp-settings';

/** The settings' way to MCP servers. What it runs on is loaded with the first question. */
export function registerMcpSettings(context: MainContext): void {
  const { bridge, life } = context;
  const carried = async () => (await import('./carried')).carriedServers(context);
  // Only the two functions are handed over here; their module is loaded when one of them is
  // called.
  life.exportParts.push({
    name: '_servers',
    take: async (withKeys) => (await carried()).take(withKeys),
    bring: async (part) => (await carried()).bring(part),
  });
  const settings = async (): Promise<McpSettings> => new (await import('./mcp-settings')).McpSettings(context);
  /** Settles with what the page shows, also for what nobody expected. */
  const answer = async <T extends object>(work: (settings: McpSettings) => Promise<T>) => {
    // The settings are loaded inside the try, so a failed import is answered like a failed action.
    try {
      // The result is spread last, so an ok of its own would replace the true.
      return { ok: true as const, ...(await work(await settings())) };
    } catch (error) {
      return notOk(error);
    }
  };

  bridge.handle('mcp-preset-list', async () => (await settings()).presets());
  bridge.handle('mcp-preset-apply', (preset) => answer((servers) => servers.applyPreset(preset ?? {})));
  bridge.handle('mcp-server-list', () => answer((servers) => servers.list()));
  bridge.handle('mcp-server-add', async (server) => {
    const added = await answer((servers) => servers.add(server ?? {}));
    // A failure carries its text twice, as error and as message.
    return added.ok ? added : { ...added, message: added.error };
  });
  bridge.handle('mcp-server-remove', (server) => answer((servers) => servers.remove(server?.name)));
  // A missing disabled flag is passed on as false.
  bridge.handle('mcp-server-toggle', (server) =>
    answer((servers) => servers.toggle(server?.name, Boolean(server?.disabled))),
  );
  bridge.handle('mcp-server-oauth-login', (server) => answer((servers) => servers.login(server?.name)));
  bridge.handle('firecrawl-mcp-setup', async (key) => {
    const applied = await answer((servers) => servers.applyPreset({ id: 'firecrawl', key }));
    return applied.ok
      ? { ok: true, message: 'Firecrawl MCP 配置已写入，下次 Agent 任务即生效' }
      : { ok: false, error: `写入配置文件失败：${applied.error}` };
  });
  bridge.handle('firecrawl-mcp-status', async () => {
    const { presets } = await (await settings()).presets();
    return { configured: presets.some(({ id, configured }) => id === 'firecrawl' && configured) };
  });
}
