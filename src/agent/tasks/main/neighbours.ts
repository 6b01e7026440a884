import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import type { McpManager } from '../../tools/main/mcp-manager';
import type { Tool } from '../../tools/main/tool';

export interface McpManagerOptions {
  userDataPath: string;
  openExternal(address: string): Promise<void>;
  onToolsChanged(added: Tool[], removed: Tool[]): void;
  onProgress(event: AgentProgressEvent): void;
}

/** What a task uses of features that it can do without. */
export interface TaskNeighbours {
  /** The connections of one task to MCP servers. */
  makeMcpManager?(context: MainContext, options: McpManagerOptions): McpManager;
  /** Whether the windows should hear of a server's state. */
  isMcpNews?(event: AgentProgressEvent): boolean;
  /** Whether the coding CLI can be started. */
  detectClaudeCli?(): boolean | Promise<boolean>;
}

export const neighbours: TaskNeighbours = {};

/** Never rejects. */
export async function findClaudeCode(): Promise<boolean> {
  try {
    return (await neighbours.detectClaudeCli?.()) === true;
  } catch {
    return false;
  }
}
