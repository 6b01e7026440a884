import { join } from 'node:path';
import { Listeners } from '../../../../base/data/shared/listeners';
import { errorMessage, isRecord, jsonCopy, recordOf } from '../../../../base/data/shared/objects';
import { JsonFile } from '../../../../base/files/main/json-file';
import type { RuleCategory, RulesData, SecurityLevel, ToolControl } from '../../../../shell/bridge/shared/types';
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
}

type Changed = { ok: true; revision: number } | { ok: false; error: string; conflict?: true };

/** The user's security rules, and the tools that the model doesn't get to see. */
export class SecurityConfig {
  private readonly rulesFile: JsonFile;
  private readonly toolFile: JsonFile;
  private readonly auditRecord: (fields: AuditFields) => void;
  private readonly changed = new Listeners<[]>();
  private engine = new RuleEngine();
  private toolControl: ToolControl = normalizeToolControl(null);

  constructor({ userData, auditRecord = () => {}, onDamaged = () => {} }: SecurityConfigOptions) {
    if (typeof userData !== 'string') throw new Error('[SecurityConfig] userData 必填');
    const file = (name: string): JsonFile => new JsonFile(join(userData, 'security', name), { onDamaged });
    this.rulesFile = file(RULES_FILE);
    this.toolFile = file(TOOL_CONTROL_FILE);
    this.auditRecord = auditRecord;
    this.load();
  }

  /** Reads both files again. What can't be read just now counts as missing, and isn't written over. */
  load(): this {
    this.engine = new RuleEngine(readOrNothing(this.rulesFile));
    if (this.engine.applyPresetUpgrades(this.auditRecord).length > 0) {
      try {
        this.rulesFile.write(this.getRules());
      } catch (error) {
        console.warn('[SecurityConfig] 预设规则没有写入:', errorMessage(error));
      }
    }
    this.toolControl = normalizeToolControl(readOrNothing(this.toolFile));
    return this;
  }

  /** The rules as they are now, for one task or one call. */
  getRulesSnapshot(): RuleEngine {
    return this.engine.snapshot();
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
    const rules = this.getRules();
    for (const category of CATEGORIES) {
      rules[category] = {
        customized: false,
        presetVersionApplied: PRESETS[category].version,
        rules: rulesOfLevel(level, category),
      };
    }
    rules.securityLevel = level;
    return this.commit('config.security-level', { from, to: level });
  }

  /** Replaces the rules of one category. `expectedRevision`: what the rules were changed from. */
  saveRules(patch: unknown): Changed {
    if (!isRecord(patch)) return { ok: false, error: 'patch 格式错误' };
    const { category, rules, expectedRevision } = patch;
    if (typeof expectedRevision === 'number' && expectedRevision !== this.getRevision()) {
      return { ok: false, error: '规则已被其他窗口修改（revision 不一致），请刷新后重试', conflict: true };
    }
    const count = (): number => this.getRules()[category as RuleCategory].rules.length;
    const before = CATEGORIES.includes(category as RuleCategory) ? count() : 0;
    const applied: Applied = this.engine.applyCategoryRules(category as RuleCategory, rules);
    if (!applied.ok) return applied;
    const total = count();
    const [added, removed] = [Math.max(0, total - before), Math.max(0, before - total)];
    return this.commit('config.rules.updated', { ruleCategory: category, added, removed, total });
  }

  resetCategoryToPreset(category: RuleCategory): Changed {
    if (!CATEGORIES.includes(category)) return { ok: false, error: `未知类别 ${category}` };
    const { version } = PRESETS[category];
    const rules = rulesOfLevel('balanced', category);
    this.getRules()[category] = { customized: false, presetVersionApplied: version, rules };
    return this.commit('config.rules.updated', {
      ruleCategory: category,
      resetToPreset: true,
      presetVersion: version,
    });
  }

  /** A change that can't be written stays in force until the application ends. */
  private commit(eventType: string, detail: object): Changed {
    const revision = ++this.getRules().orderedRulesRevision;
    this.rulesFile.write(this.getRules());
    this.auditRecord({ category: 'config', eventType, decision: 'info', detail: { ...detail, revision } });
    this.changed.emit();
    return { ok: true, revision };
  }

  getToolControl(): ToolControl {
    return jsonCopy(this.toolControl);
  }

  saveToolControl(next: unknown): { ok: true } | { ok: false; error: string } {
    const before = this.toolControl;
    const after = normalizeToolControl(next);
    const required = after.disabledBuiltin.find((name) => REQUIRED_TOOLS.includes(name));
    if (required) return { ok: false, error: `工具 ${required} 是 Agent 基本运转所需，不能禁用` };
    this.toolControl = after;
    try {
      this.toolFile.write(after);
    } catch (error) {
      this.toolControl = before;
      return { ok: false, error: `写入失败：${errorMessage(error)}` };
    }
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

  isBuiltinToolDisabled(name: string): boolean {
    return this.toolControl.disabledBuiltin.includes(name);
  }

  isMcpToolDisabled(serverName: string, toolName: string): boolean {
    const tools = this.toolControl.disabledMcp[serverName.toLowerCase()] ?? [];
    return tools.includes('*') || tools.includes(toolName.toLowerCase());
  }

  /** Hears every change that was written. Gives what stops it. */
  subscribe(callback: () => void): () => void {
    return this.changed.add(callback);
  }
}

function readOrNothing(file: JsonFile): unknown {
  try {
    return file.read();
  } catch (error) {
    console.warn('[SecurityConfig] 文件暂时无法读取:', file.path, errorMessage(error));
    return undefined;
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
  return { disabledBuiltin: texts(disabledBuiltin), disabledMcp: byServer };
}
