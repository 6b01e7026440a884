import { errorMessage } from '../../../base/data/shared/objects';
import type { MainContext } from '../../../shell/start/main/context';
import { firstStartsOf } from '../../mcp/main/first-starts';
import { McpManager } from '../../mcp/main/mcp-manager';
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
): McpManager {
  const manager = new McpManager(context, {
    onToolsChanged(added, removed) {
      for (const tool of added) registry.register(tool);
      for (const tool of removed) if (registry.get(tool.name) === tool) registry.unregister(tool.name);
    },
    onProgress: (event) => progress.ofMcp(event, serverNews.shouldBroadcast(event as { server?: unknown })),
  });
  try {
    seed(context, manager, registry);
  } catch (error) {
    context.log.warn('[MCP] 工具桩注册失败:', errorMessage(error));
  }
  return manager;
}

function seed(context: MainContext, manager: McpManager, registry: ToolRegistry): void {
  const { log } = context;
  const registerNew = (): void => {
    for (const tool of manager.getTools()) if (!registry.get(tool.name)) registry.register(tool);
  };
  const count = manager.registerCachedTools();
  if (count > 0) log.info(`[MCP] 已从缓存注册 ${count} 个工具桩（懒连接：首次调用时才连服务器）`);
  registerNew();
  const firstStarts = firstStartsOf(context);
  const unknown = Object.entries(manager.config.mcpServers)
    .filter(([name, { disabled }]) => !disabled && !manager.manifest[name]?.tools?.length)
    .map(([name]) => name);
  // Two downloads of one server at a time get into each other's way.
  for (const name of unknown) void firstStarts.endOf(name)?.then(() => manager.connectServers([name]));
  const missing = unknown.filter((name) => !firstStarts.endOf(name));
  if (missing.length === 0) return;
  const { onProgress } = manager;
  manager.onProgress = () => {};
  void manager
    .connectServers(missing)
    .then((outcomes) => {
      registerNew();
      log.info(`[MCP] 后台连接了 ${outcomes.filter(({ success }) => success).length} 个服务器`);
      for (const { name, success, error } of outcomes) if (!success) log.warn(`[MCP] ${name} 连接失败:`, error);
    })
    .catch((error) => log.warn('[MCP] 后台连接失败:', errorMessage(error)))
    .finally(() => {
      manager.onProgress = onProgress;
    });
}
