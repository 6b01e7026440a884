import type { GrantCategory } from '../../../shell/bridge/shared/types';

/** What the user can allow for the rest of a conversation: writing, commands, or all tools of an MCP server. */
export function isGrantCategory(category: unknown): category is GrantCategory {
  return typeof category === 'string' && /^(write|exec|mcp:.+)$/s.test(category);
}
