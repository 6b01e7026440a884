/*
 * Decides whether a command is refused outright and, separately, whether its text is one to ask
 * about. The refusal goes through its checks in a fixed order and the first hit wins: refused
 * calls, blocked program names, paths that the guard forbids, and last a rule of the user. So a
 * rule can add a refusal but lift none. Each refusal carries both its reason and an entry for the
 * ledger.
 */
import type { JsonRecord } from '../../../../base/data/shared/objects';
import type { AuditCategory } from '../../../../shell/bridge/shared/types';
import { t1k } from '../../shared/audit-text';
import { checkCommandHardSafety } from '../../shared/command-safety';
import { normalizeForMatch } from '../../shared/match-text';
import { OP_LABELS } from '../../shared/path-denials';
import type { PathGuard } from '../path-guard';
import type { Line } from './calls';
import { fits } from './programs/fits';

/** Why something is done in no case, whatever the user allows. */
export interface Refusal {
  /** What the model reads. */
  reason: string;
  /** What the ledger gets, once. */
  audit: { category: AuditCategory; eventType: string; detail: JsonRecord };
}

/**
 * `>\s*[/\w]` fits `echo a > b` but not `2>&1`, where an `&` follows the sign. No pattern has the
 * flag `g`, so `test` keeps no position between commands.
 */
const CONFIRM_PATTERNS: readonly RegExp[] = [
  /\brm\s+-rf\b/i,
  /\brmdir\s+\/s\b/i,
  />\s*[/\w]/,
  /\|\s*(?:sh|bash)\b/i,
  /\bgit\s+push\s+--force/i,
  /\bgit\s+reset\s+--hard/i,
];

export const needsConfirm = (command: unknown): boolean => {
  const copy = normalizeForMatch(command);
  return CONFIRM_PATTERNS.some((pattern) => pattern.test(copy));
};

interface RuleAnswer {
  action: string;
  ruleId?: string;
  note?: string;
}

/** The four checks before a command runs. `rule`: the first of the user's rules that fits it. */
export function refusalOfCommand(
  command: string,
  line: Line,
  guard: PathGuard,
  rule: RuleAnswer | null,
): Refusal | null {
  const refusal = (reason: string, eventType: string, detail: JsonRecord): Refusal => ({
    reason,
    audit: { category: 'command', eventType, detail: { ...detail, command: t1k(command) } },
  });
  if (line.calls.some((call) => fits(call.row.refused, call)))
    return refusal(`危险命令已拦截: ${command}`, 'command.blocked', { source: 'blocklist' });

  for (const { name, isOwn } of line.calls) {
    // Just the name is checked, so an argument such as `format` in `make format` can't match.
    const safety = checkCommandHardSafety(`"${name}"`);
    // "npm run format" is harmless.
    if (safety.ok || isOwn) continue;
    const { program, reason } = safety;
    const source = 'program-blocklist';
    return refusal(`危险命令已拦截（程序黑名单：${program}）: ${command}`, 'command.blocked', {
      source,
      program,
      reason,
    });
  }

  const scan = guard.scanLine(line);
  if (!scan.allowed) {
    const { path, op, level, reason, suggestion } = scan;
    return refusal(
      `[PathGuard] 拒绝执行：命令中的路径「${path}」不允许${OP_LABELS[op]}。${reason}。建议：${suggestion}`,
      'command.blocked',
      { source: 'pathguard', path: t1k(path), op, level },
    );
  }

  // An `ask` ends as null here, the same as no rule at all, so asking is left to the caller.
  if (rule?.action !== 'deny') return null;
  const { ruleId = null, note = null } = rule;
  return refusal(
    `安全规则拒绝执行该命令${note ? `：${note}` : ''}。如需调整请到 设置 → 安全中心 修改规则。`,
    'command.rule-denied',
    { source: 'tool', ruleId, note },
  );
}
