/*
 * Builds the card that asks the user about an operation. `confirmationOf` first settles the
 * category, and the badge, look, impact, sign, action and grant all follow from that one. The
 * words for each call come from `contentOf`; here the reason is put in front where it tells
 * something special, and hidden characters are made visible. The grant depends on the autonomy
 * level as well.
 */
import { mapStrings } from '../../../base/data/shared/objects';
import { linesOf } from '../../../base/data/shared/text';
import { visibleName, visibleText } from '../../../base/data/shared/visible-text';
import type { AgentProgressEvent, AskedCall, GrantCategory } from '../../../shell/bridge/shared/types';
import type { CronJob } from '../../../shell/store/shared/records';
import { GRANT_NAMES, isGrantCategory } from '../../loop/shared/grants';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { AutonomyLevel } from '../../shared/agent-settings';
import { type CallContent, contentOf } from './call-content';

export type ConfirmRequest = Extract<AgentProgressEvent, { type: 'confirm_request' }>;

/** What a card says of an operation before the user allows it. */
export interface Confirmation {
  look: 'write' | 'exec' | 'delete' | 'high';
  badge: string;
  /** Of several, each can be left out. */
  calls: CallContent[];
  /** Of a high risk, why. */
  warnings: string[];
  impact: string;
  action: string;
  /** In front of the action. */
  sign: '✓' | '✕';
  grant: { category: GrantCategory; label: string } | null;
}

/**
 * By category; one without an entry falls back to the reason of the request.
 */
const CONSEQUENCES: Readonly<Record<string, string>> = {
  high_exec: '该命令可能破坏代码、修改系统配置或泄露密钥。',
  critical_write: '覆盖后可能影响应用启动或安全策略。',
  external: '子代理执行危险操作时会逐项向你确认，只读操作自动放行。请先确认任务描述完整无误。',
};
/**
 * Anchored at both ends, so that only a whole category counts: "external" is no command, though it
 * begins like "exec".
 */
const RUNS = /^(bash|command|exec|high_exec)$/;
const DELETES = /^(file_)?delete$/;

/** `jobs` are the user's scheduled ones, which a call names by their ids. */
export function confirmationOf(
  asked: ConfirmRequest,
  level: AutonomyLevel,
  jobs: readonly CronJob[] = [],
): Confirmation {
  // Has to come first: with the category as it was asked, deleting a job would be offered a grant
  // for commands.
  const request = { ...asked, category: kindOf(asked) };
  const { category, toolName, reason, agentId, alike = [], server } = request;
  const isHigh = request.riskLevel === 'high';
  const badge = badgeOf(category, isHigh);
  const consequence = CONSEQUENCES[category] ?? reason;
  // With the server 硬盘, "mcp__disk__run" becomes "mcp__硬盘__run". The name is given by a function
  // because a "$" in a plain replacement string could be read as a pattern.
  const named = server ? toolName.replace(/^mcp__.+?(?=__)/i, () => `mcp__${server}`) : toolName;
  // Why this call is asked about, where others of its tool wouldn't be.
  const isSpecial = !isHigh && reason !== '' && reason !== getToolMeta(toolName)?.reason;
  // The request is itself the first call, and only there is a special reason told, not again for
  // those alike. The full stop is left out when no description follows.
  const calls = [request, ...alike].map((call: AskedCall, at): CallContent => {
    const { preview, path, description, ...content } = contentOf(named, call, jobs);
    const why = isSpecial && at === 0 ? `${reason}${description && '。'}` : '';
    return {
      ...mapStrings({ ...content, description: why + description }, visibleText),
      path: visibleName(path),
      preview,
    };
  });
  // The order of the cases counts. A deletion looks like one even at high risk, and a command of
  // high risk looks `high` but keeps the ✓. The set drops the doubled warning where the
  // consequence is just the reason again.
  return {
    calls,
    look: DELETES.test(category) ? 'delete' : isHigh ? 'high' : RUNS.test(category) ? 'exec' : 'write',
    badge: agentId ? `子任务 · ${badge}` : badge,
    warnings: isHigh ? [...new Set([reason, consequence])].filter(Boolean).map(visibleText) : [],
    impact: impactOf(request),
    sign: DELETES.test(category) || (isHigh && !RUNS.test(category)) ? '✕' : '✓',
    action: DELETES.test(category) ? '删除' : category === 'critical_write' || request.replaced ? '覆盖' : '执行',
    grant: grantOf(request, level),
  };
}

/** Sub-agents and changes to jobs need the same yes as commands, but are none: allowing them must not allow those. */
function kindOf({ toolName, category }: ConfirmRequest): ConfirmRequest['category'] {
  const own = getToolMeta(toolName)?.category;
  return category === 'exec' && (own === 'external' || own === 'automation') ? own : category;
}

function badgeOf(category: string, isHigh: boolean): string {
  // Asked before the risk, so a dangerous command still reads 执行 and not 高风险.
  if (RUNS.test(category)) return '执行';
  if (DELETES.test(category)) return '删除';
  if (isHigh) return '高风险';
  return { external: '委派', automation: '定时', read: '读取', network: '联网', browser: '联网' }[category] ?? '写入';
}

function impactOf({ toolName, category, args }: ConfirmRequest): string {
  const writes = category === 'write' || category === 'critical_write';
  // Line ends don't add a line: "a\r\nb\r\n" counts as 2.
  if (writes && typeof args.content === 'string') return `写入 ${linesOf(args.content).length} 行`;
  return RUNS.test(category) && toolName !== 'browser' ? '终端命令' : '';
}

function grantOf({ category, riskLevel, server }: ConfirmRequest, level: AutonomyLevel): Confirmation['grant'] {
  if (level === 'cautious' || !isGrantCategory(category)) return null;
  // These three can be granted only while the risk isn't high.
  if (category === 'write' || category === 'exec' || category === 'browser')
    return riskLevel === 'high' ? null : { category, label: `本次会话均允许${GRANT_NAMES[category]}` };
  // Taken for a server's category: without a name for it, "mcp:my_notes" is shown as "my_notes".
  return { category, label: visibleText(`本次会话均允许 ${server ?? category.slice('mcp:'.length)} 的 MCP 工具`) };
}
