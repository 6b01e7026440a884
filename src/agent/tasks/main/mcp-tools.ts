import { errorMessage } from '../../../base/data/shared/objects';
import type { MainContext } from '../../../shell/start/main/context';
import { firstStartsOf } from '../../mcp/main/first-starts';
import { McpManager } from '../../mcp/main/mcp-manager';
import { openLoginPage } from '../../mcp/main/open-login-page';
import { McpStatusDedup } from '../../mcp/main/status-dedup';
import type { ToolRegistry } from '../../tools/main/registry';
import type { TaskProgress } from './task-progress';

/** For all tasks: the windows hear of each server once. */
const serverNews = new McpStatusDedup();

/**
 * Gives a task the tools of the user's MCP servers. Servers whose tools are known from an earlier time start with the
 * first call of one; the others are asked for theirs in the background.
 */
export function offerMcpTools(
  context: MainContext,
  registry: ToolRegistry,
  progress: Pick<TaskProgress, 'ofMcp'>,
  workDir?: string,
): McpManager {
  const asked = new Set<string>();
  /** Those that the windows show as connecting: they also hear how it ends. */
  const shown = new Set<string>();
  const manager = new McpManager(context, {
    workDir,
    openExternal(address) {
      const message = `请在浏览器里完成授权。浏览器没有打开的话，把这个地址复制过去：${address}`;
      progress.ofMcp({ type: 'notice', message }, true);
      return openLoginPage(context, address);
    },
    onToolsChanged(added, removed) {
      for (const tool of added) registry.register(tool);
      for (const tool of removed) if (registry.get(tool.name) === tool) registry.unregister(tool.name);
    },
    onProgress(event) {
      const { server = '' } = event as { server?: string };
      if (asked.has(server)) return;
      const isNews = serverNews.shouldBroadcast({ server }) || shown.has(server);
      const isUnderWay = event.type === 'mcp_connecting' || event.type === 'mcp_reconnecting';
      if (isNews && isUnderWay) shown.add(server);
      else shown.delete(server);
      progress.ofMcp(event, isNews);
    },
  });
  try {
    seed(context, manager, registry, asked);
  } catch (error) {
    context.log.warn('[MCP] 工具桩注册失败:', errorMessage(error));
  }
  return manager;
}

/** `asked` holds the servers that are only being asked for their tools: nobody hears of that. */
function seed(context: MainContext, manager: McpManager, registry: ToolRegistry, asked: Set<string>): void {
  const { log } = context;
  const count = manager.registerCachedTools();
  if (count > 0) log.info(`[MCP] 已从缓存注册 ${count} 个工具桩（懒连接：首次调用时才连服务器）`);
  for (const tool of manager.getTools()) if (!registry.get(tool.name)) registry.register(tool);
  const firstStarts = firstStartsOf(context);
  const ask = async (name: string): Promise<void> => {
    asked.add(name);
    // Two downloads of one server at a time get into each other's way.
    await firstStarts.endOf(name);
    const [outcome] = await manager.connectServers([name]);
    asked.delete(name);
    if (outcome?.success) log.info(`[MCP] 后台连接了 ${name}`);
  };
  for (const [name, { disabled }] of Object.entries(manager.config.mcpServers)) {
    if (disabled || manager.manifest[name]?.tools?.length) continue;
    ask(name).catch((error) => log.warn(`[MCP] 后台连接 ${name} 失败:`, errorMessage(error)));
  }
}
