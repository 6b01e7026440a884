import type { RuleCategory, SecurityLevel, SecurityRule } from '../../../../shell/bridge/shared/types';

export const CATEGORIES: readonly RuleCategory[] = ['file', 'command', 'network'];
export const SECURITY_LEVELS: readonly SecurityLevel[] = ['relaxed', 'balanced', 'strict'];

type Preset = readonly [
  id: string,
  matcher: string,
  action: SecurityRule['action'],
  note: string,
  op?: SecurityRule['op'],
];

const rules = (presets: readonly Preset[]): readonly SecurityRule[] =>
  presets.map(([id, matcher, action, note, op]) => ({
    id: `preset-${id}`,
    matcher,
    ...(op && { op }),
    action,
    note,
    enabled: true,
    source: 'preset',
  }));

/** What the program brings along. A higher version replaces the rules of categories that the user hasn't changed. */
export const PRESETS: Readonly<Record<RuleCategory, { version: number; rules: readonly SecurityRule[] }>> = {
  file: {
    version: 2,
    rules: rules([
      ['file-docs-write-ask', '~/Documents/**', 'ask', '用户文档区写入需确认', 'write'],
      ['file-ssh-deny', '~/.ssh/**', 'deny', 'SSH 凭据目录（与 PathGuard 地板双保险）', 'any'],
      ['file-gnupg-deny', '~/.gnupg/**', 'deny', 'GPG 密钥目录', 'any'],
      ['file-env-deny', '**/.env', 'deny', '密钥配置文件禁止写入', 'write'],
    ]),
  },
  command: {
    version: 1,
    rules: rules([
      ['cmd-git-force-push-ask', 'git push --force*', 'ask', '强推需确认'],
      ['cmd-git-reset-hard-ask', 'git reset --hard*', 'ask', '硬重置需确认'],
      ['cmd-shutdown-deny', 'shutdown*', 'deny', '关机命令拒绝（与 BashTool 黑名单对齐）'],
      ['cmd-reboot-deny', 'reboot*', 'deny', '重启命令拒绝'],
    ]),
  },
  network: { version: 1, rules: [] },
};

/** What the strict level adds behind the presets. */
export const STRICT_ADDON: Readonly<Record<RuleCategory, readonly SecurityRule[]>> = {
  file: [],
  command: rules([
    ['cmd-git-push-ask', 'git push*', 'ask', '严格档：一切推送需确认'],
    ['cmd-sudo-ask', 'sudo*', 'ask', '严格档：提权命令需确认'],
  ]),
  network: rules([['net-all-ask', '*', 'ask', '严格档：一切网络访问需确认']]),
};

export function rulesOfLevel(level: SecurityLevel, category: RuleCategory): SecurityRule[] {
  if (level === 'relaxed') return [];
  return structuredClone([...PRESETS[category].rules, ...(level === 'strict' ? STRICT_ADDON[category] : [])]);
}

/** The one that came with the application and says the same: the editor stores all rules of a list as the user's own. */
export const presetLike = (
  category: RuleCategory,
  { matcher, op = 'any', action }: SecurityRule,
): SecurityRule | undefined =>
  [...PRESETS[category].rules, ...STRICT_ADDON[category]].find(
    (preset) => preset.matcher === matcher && (preset.op ?? 'any') === op && preset.action === action,
  );
