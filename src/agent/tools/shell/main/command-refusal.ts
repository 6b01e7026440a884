import type { JsonRecord } from '../../../../base/data/shared/objects';
import type { AuditCategory } from '../../../../shell/bridge/shared/types';
import type { PathGuard } from '../../../security/main/path-guard';
import { t1k } from '../../../security/shared/audit-text';
import { checkCommandHardSafety } from '../../../security/shared/command-safety';
import { OP_LABELS } from '../../../security/shared/path-denials';

/** Why something is done in no case, whatever the user allows. */
export interface Refusal {
  /** What the model reads. */
  reason: string;
  /** What the ledger gets, once. */
  audit: { category: AuditCategory; eventType: string; detail: JsonRecord };
}

/** They look at the whole text, so that a search for "reboot" is refused like the command. */
const BLOCKED_PATTERNS: readonly RegExp[] = [
  /\brm\s+-rf\s+[/~]/i,
  /\bdel(?:\s+\/[sfq])+\s+[a-z]:/i,
  /\bformat\s+[a-z]:/i,
  /\bshutdown/i,
  /\breboot/i,
  /\bregedit\b/i,
  /\bnet\s+use\b/i,
  /\brm\s+-rf\s+\*/i,
];

const CONFIRM_PATTERNS: readonly RegExp[] = [
  /\brm\s+-rf\b/i,
  /\brmdir\s+\/s\b/i,
  />\s*[/\w]/,
  /\|\s*(?:sh|bash)\b/i,
  /\bgit\s+push\s+--force/i,
  /\bgit\s+reset\s+--hard/i,
];

// biome-ignore lint/suspicious/noMisleadingCharacterClass: each of them hides words from the patterns above
const INVISIBLE = /[\u00AD\u034F\u061C\u180B-\u180E\u200B-\u200F\u202A-\u202E\u2060-\u2064\uFEFF]/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: so does each of these
const CONTROLS = /[\u0000-\u0008\u000E-\u001F\u007F-\u009F]/g;

/** A command as the patterns see it: nothing in it can hide a word. It is never run. */
export function normalizeForMatch(command: unknown): string {
  if (typeof command !== 'string') return '';
  return command
    .normalize('NFKC')
    .replace(INVISIBLE, '')
    .replace(/[\t\n\r\f\v]/g, ' ')
    .replace(CONTROLS, '');
}

const fitsAny = (patterns: readonly RegExp[], command: unknown): boolean => {
  const copy = normalizeForMatch(command);
  return patterns.some((pattern) => pattern.test(copy));
};

export const isBlockedCommand = (command: unknown): boolean => fitsAny(BLOCKED_PATTERNS, command);
export const needsConfirm = (command: unknown): boolean => fitsAny(CONFIRM_PATTERNS, command);

interface RuleAnswer {
  action: string;
  ruleId?: string;
  note?: string;
}

/** The four checks before a command runs. `rule`: the first of the user's rules that fits it. */
export function refusalOfCommand(command: string, guard: PathGuard, rule: RuleAnswer | null): Refusal | null {
  const refusal = (reason: string, eventType: string, detail: JsonRecord): Refusal => ({
    reason,
    audit: { category: 'command', eventType, detail: { ...detail, command: t1k(command) } },
  });
  if (isBlockedCommand(command))
    return refusal(`危险命令已拦截: ${command}`, 'command.blocked', { source: 'blocklist' });

  const safety = checkCommandHardSafety(command);
  if (!safety.ok) {
    const { program, reason } = safety;
    const source = 'program-blocklist';
    return refusal(`危险命令已拦截（程序黑名单：${program}）: ${command}`, 'command.blocked', {
      source,
      program,
      reason,
    });
  }

  const scan = guard.scanCommand(command);
  if (!scan.allowed) {
    const { path, op, level, reason, suggestion } = scan;
    return refusal(
      `[PathGuard] 拒绝执行：命令中的路径「${path}」不允许${OP_LABELS[op]}。${reason}。建议：${suggestion}`,
      'command.blocked',
      { source: 'pathguard', path: t1k(path), op, level },
    );
  }

  if (rule?.action !== 'deny') return null;
  const { ruleId = null, note = null } = rule;
  return refusal(
    `安全规则拒绝执行该命令${note ? `：${note}` : ''}。如需调整请到 设置 → 安全中心 修改规则。`,
    'command.rule-denied',
    { source: 'tool', ruleId, note },
  );
}
