import { join } from 'node:path';
import { attempt } from '../../../../base/data/shared/attempt';
import { Listeners } from '../../../../base/data/shared/listeners';
import { errorMessage, isRecord, jsonCopy, recordOf } from '../../../../base/data/shared/objects';
import { JsonFile } from '../../../../base/files/main/json-file';
import type { RuleCategory, RulesData, SecurityLevel, ToolControl } from '../../../../shell/bridge/shared/types';
import { ownToolName } from '../../shared/tool-meta';
import type { AuditFields } from '../ledger/audit-log';
import { CATEGORIES, PRESETS, rulesOfLevel, SECURITY_LEVELS } from './presets';
import { type Applied, RuleEngine } from './rule-engine';

export const RULES_FILE = 'rules.json';
export const TOOL_CONTROL_FILE = 'tool-control.json';

/** The agent can't work without them. */
export const REQUIRED_TOOLS: readonly string[] = [
  'ask_user',
  'todo_write',
  'read_memory',
  'save_memory',
  'current_status',
];

interface SecurityConfigOptions {
  userData: string;
  auditRecord?: (fields: AuditFields) => void;
  /** Hears of a damaged file that was set aside. */
  onDamaged?: (aside: string) => void;
  /** Hears of a file that can't be read just now. */
  onUnreadable?: (path: string) => void;
}

type Changed = { ok: true; revision: number } | { ok: false; error: string; conflict?: true };

const UNREADABLE = '安全规则暂时读不出来，读到之前什么都不放行';
const forbidden = (id: string) => ({
  rules: [{ id, matcher: '*', action: 'deny', note: UNREADABLE, enabled: true, source: 'user' }],
});

/**
 * The user's security rules, and the tools that the model doesn't get to see. While one of the files can't be read, all
 * that it may forbid is forbidden, and each use tries again.
 */
export class SecurityConfig {
  private readonly rulesFile: JsonFile;
  private readonly toolFile: JsonFile;
  private readonly auditRecord: (fields: AuditFields) => void;
  private readonly changed = new Listeners<[]>();
  private readEngine: RuleEngine | null = null;
  private readControl: ToolControl | null = null;

  constructor(options: SecurityConfigOptions) {
    const { userData, auditRecord = () => {}, onDamaged = () => {}, onUnreadable } = options;
    if (typeof userData !== 'string') throw new Error('[SecurityConfig] userData 必填');
    const file = (name: string): JsonFile =>
      new JsonFile(join(userData, 'security', name), { onDamaged, onUnreadable });
    this.rulesFile = file(RULES_FILE);
    this.toolFile = file(TOOL_CONTROL_FILE);
    this.auditRecord = auditRecord;
    this.load();
  }

  /** Reads both files again. */
  load(): this {
    this.readEngine = null;
    this.readControl = null;
    orNull(() => this.engine);
    orNull(() => this.toolControl);
    return this;
  }

  /** Throws while the file can't be read. */
  private get engine(): RuleEngine {
    if (this.readEngine) return this.readEngine;
    const engine = new RuleEngine(this.rulesFile.read());
    if (engine.applyPresetUpgrades(this.auditRecord).length > 0)
      attempt('[SecurityConfig] 写入预设规则', () => this.rulesFile.write(engine.getData()));
    this.readEngine = engine;
    return engine;
  }

  /** Throws while the file can't be read. */
  private get toolControl(): ToolControl {
    this.readControl ??= normalizeToolControl(this.toolFile.read());
    return this.readControl;
  }

  /** The rules as they are now, for one task or one call. */
  getRulesSnapshot(): RuleEngine {
    const engine = orNull(() => this.engine);
    if (engine) return engine.snapshot();
    return new RuleEngine(Object.fromEntries(CATEGORIES.map((category) => [category, forbidden(category)])));
  }

  /** The live data. */
  getRules(): RulesData {
    return this.engine.getData();
  }

  getRevision(): number {
    return this.getRules().orderedRulesRevision;
  }

  getSecurityLevel(): SecurityLevel | 'custom' {
    const rules = this.getRules();
    return CATEGORIES.some((category) => rules[category].customized) ? 'custom' : rules.securityLevel;
  }

  /** Gives every category the rules of a level, whatever the user has changed. */
  applySecurityLevel(level: SecurityLevel): Changed {
    if (!SECURITY_LEVELS.includes(level)) return { ok: false, error: `未知档位 ${level}` };
    const from = this.getSecurityLevel();
    const next = this.engine.snapshot();
    const rules = next.getData();
    for (const category of CATEGORIES) {
      rules[category] = {
        customized: false,
        presetVersionApplied: PRESETS[category].version,
        rules: rulesOfLevel(level, category),
      };
    }
    rules.securityLevel = level;
    return this.commit(next, 'config.security-level', { from, to: level });
  }

  /** Replaces the rules of one category. `expectedRevision`: what the rules were changed from. */
  saveRules(patch: unknown): Changed {
    if (!isRecord(patch)) return { ok: false, error: 'patch 格式错误' };
    const { category, rules, expectedRevision } = patch;
    if (typeof expectedRevision === 'number' && expectedRevision !== this.getRevision()) {
      return { ok: false, error: '规则已被其他窗口修改（revision 不一致），请刷新后重试', conflict: true };
    }
    const next = this.engine.snapshot();
    const applied: Applied = next.applyCategoryRules(category as RuleCategory, rules);
    if (!applied.ok) return applied;
    const [before, total] = [this.engine, next].map(
      (engine) => engine.getData()[category as RuleCategory].rules.length,
    );
    const [added, removed] = [Math.max(0, total! - before!), Math.max(0, before! - total!)];
    return this.commit(next, 'config.rules.updated', { ruleCategory: category, added, removed, total });
  }

  resetCategoryToPreset(category: RuleCategory): Changed {
    if (!CATEGORIES.includes(category)) return { ok: false, error: `未知类别 ${category}` };
    const { version } = PRESETS[category];
    const next = this.engine.snapshot();
    // Once nothing is the user's own, the settings show the strict level again: it has to be in force.
    const rules = rulesOfLevel(next.getData().securityLevel === 'strict' ? 'strict' : 'balanced', category);
    next.getData()[category] = { customized: false, presetVersionApplied: version, rules };
    return this.commit(next, 'config.rules.updated', {
      ruleCategory: category,
      resetToPreset: true,
      presetVersion: version,
    });
  }

  /** A change counts once it is written. */
  private commit(next: RuleEngine, eventType: string, detail: object): Changed {
    const revision = ++next.getData().orderedRulesRevision;
    this.rulesFile.write(next.getData());
    this.readEngine = next;
    this.auditRecord({ category: 'config', eventType, decision: 'info', detail: { ...detail, revision } });
    this.changed.emit();
    return { ok: true, revision };
  }

  getToolControl(): ToolControl {
    return jsonCopy(this.toolControl);
  }

  saveToolControl(next: unknown): { ok: true } | { ok: false; error: string } {
    const after = normalizeToolControl(next);
    const required = after.disabledBuiltin.find((name) => REQUIRED_TOOLS.includes(name));
    if (required) return { ok: false, error: `工具 ${required} 是 Agent 基本运转所需，不能禁用` };
    let before: ToolControl;
    try {
      before = this.toolControl;
      this.toolFile.write(after);
    } catch (error) {
      return { ok: false, error: `写入失败：${errorMessage(error)}` };
    }
    this.readControl = after;
    const detail = {
      disabledBuiltinCount: after.disabledBuiltin.length,
      disabledMcpServers: Object.keys(after.disabledMcp).length,
      added: after.disabledBuiltin.filter((name) => !before.disabledBuiltin.includes(name)),
      removed: before.disabledBuiltin.filter((name) => !after.disabledBuiltin.includes(name)),
    };
    this.auditRecord({ category: 'config', eventType: 'config.tool-control.updated', decision: 'info', detail });
    this.changed.emit();
    return { ok: true };
  }

  /** Under whatever name it is known. */
  isBuiltinToolDisabled(name: string): boolean {
    const tool = ownToolName(name);
    const control = orNull(() => this.toolControl);
    return control ? control.disabledBuiltin.includes(tool) : !REQUIRED_TOOLS.includes(tool);
  }

  isMcpToolDisabled(serverName: string, toolName: string): boolean {
    const control = orNull(() => this.toolControl);
    const tools = control ? (control.disabledMcp[serverName.toLowerCase()] ?? []) : ['*'];
    return tools.includes('*') || tools.includes(toolName.toLowerCase());
  }

  /** Hears every change that was written. Gives what stops it. */
  subscribe(callback: () => void): () => void {
    return this.changed.add(callback);
  }
}

function orNull<T>(read: () => T): T | null {
  try {
    return read();
  } catch {
    return null;
  }
}

function normalizeToolControl(value: unknown): ToolControl {
  const { disabledBuiltin, disabledMcp } = recordOf(value);
  const texts = (list: unknown): string[] =>
    Array.isArray(list) ? list.filter((name): name is string => typeof name === 'string') : [];
  // Servers go by the segment of their tools' names, in lower case; one may be named like what every object inherits.
  const byServer: ToolControl['disabledMcp'] = Object.create(null);
  for (const [server, tools] of Object.entries(recordOf(disabledMcp))) {
    if (Array.isArray(tools)) byServer[server.toLowerCase()] = texts(tools).map((name) => name.toLowerCase());
  }
  return { disabledBuiltin: [...new Set(texts(disabledBuiltin).map(ownToolName))], disabledMcp: byServer };
}
