import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import { McpManager, type McpManagerOptions } from '../../mcp/main/mcp-manager';
import { McpStatusDedup } from '../../mcp/main/status-dedup';
import { detectClaudeCliAvailable } from '../../tools/code/main/claude/find-claude';

/** What a task uses of features that it can do without. */
export interface TaskNeighbours {
  /** The connections of one task to MCP servers. */
  makeMcpManager?(context: MainContext, options: McpManagerOptions): McpManager;
  /** Whether the windows should hear of a server's state. */
  isMcpNews?(event: AgentProgressEvent): boolean;
  /** Whether the coding CLI can be started. */
  detectClaudeCli?(): boolean | Promise<boolean>;
}

const serverNews = new McpStatusDedup();

export const neighbours: TaskNeighbours = {
  makeMcpManager: (context, options) => new McpManager(context, options),
  detectClaudeCli: () => detectClaudeCliAvailable(),
  isMcpNews: (event) => serverNews.shouldBroadcast(event as { server?: unknown }),
};

/** Never rejects. */
export async function findClaudeCode(): Promise<boolean> {
  try {
    return (await neighbours.detectClaudeCli?.()) === true;
  } catch {
    return false;
  }
}
