import type { GrantCategory } from '../../../shell/bridge/shared/types';

/** What one click allows for the rest of a conversation, in the user's words. */
export const GRANT_NAMES = { write: '写入', exec: '执行', browser: '操作网页' };
export const ONE_CLICK = Object.keys(GRANT_NAMES) as readonly (keyof typeof GRANT_NAMES)[];

/** The same, or all tools of an MCP server. */
export function isGrantCategory(category: unknown): category is GrantCategory {
  return typeof category === 'string' && /^(write|exec|browser|mcp:.+)$/s.test(category);
}
