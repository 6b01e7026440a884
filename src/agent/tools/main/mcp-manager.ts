import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { Tool } from './tool';

/** The connections of one task to MCP servers, as the task host and the tools use them. */
export interface McpManager {
  readonly config: { mcpServers: Record<string, { disabled?: boolean }> };
  readonly manifest: Record<string, { tools?: unknown[] }>;
  onProgress: (event: AgentProgressEvent) => void;
  /** Offers the tools that servers had the last time, without starting any server; gives their number. */
  registerCachedTools(): number;
  getTools(): Tool[];
  connectServers(names: string[]): Promise<{ name: string; success: boolean; error?: string }[]>;
  /** For good: nothing connects after it. */
  disconnectAll(): Promise<void>;
}
