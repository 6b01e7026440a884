import type { MainContext } from '../../../shell/start/main/context';

/** The settings' way to MCP servers. What it runs on is loaded with the first question. */
export function registerMcpSettings(context: MainContext): void {
  const { bridge } = context;
  const load = async () => {
    const { McpSettings, answered } = await import('./settings-channels');
    return { settings: new McpSettings(context), answered };
  };
  bridge.handle('mcp-preset-list', async () => (await load()).settings.presets());
  bridge.handle('mcp-preset-apply', async (preset) => {
    const { settings, answered } = await load();
    return answered(() => settings.applyPreset(preset ?? {}));
  });
  bridge.handle('mcp-server-list', async () => {
    const { settings, answered } = await load();
    return answered(() => settings.servers());
  });
  bridge.handle('mcp-server-add', async (server) => {
    const { settings, answered } = await load();
    const answer = await answered(() => settings.add(server ?? {}));
    return { message: answer.ok ? '' : (answer as { error: string }).error, ...answer };
  });
  bridge.handle('mcp-server-remove', async (server) => {
    const { settings, answered } = await load();
    return answered(() => settings.remove(server?.name));
  });
  bridge.handle('mcp-server-toggle', async (server) => {
    const { settings, answered } = await load();
    return answered(() => settings.toggle(server?.name, Boolean(server?.disabled)));
  });
  bridge.handle('mcp-server-oauth-login', async (server) => {
    const { settings, answered } = await load();
    return answered(() => settings.login(server?.name));
  });
  bridge.handle('firecrawl-mcp-setup', async (key) => {
    const { settings, answered } = await load();
    const answer = await answered(() => settings.applyPreset({ id: 'firecrawl', key }));
    return answer.ok
      ? { ok: true, message: 'Firecrawl MCP 配置已写入，下次 Agent 任务即生效' }
      : { ok: false, error: `写入配置文件失败：${answer.error}` };
  });
  bridge.handle('firecrawl-mcp-status', async () => {
    const { presets } = await (await load()).settings.presets();
    return { configured: presets.some(({ id, configured }) => id === 'firecrawl' && configured) };
  });
}
