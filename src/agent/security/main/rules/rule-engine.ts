import { homedir } from 'node:os';
import { isRecord, recordOf, recordsOf } from '../../../../base/data/shared/objects';
import type { RuleCategory, RulesData, SecurityLevel, SecurityRule } from '../../../../shell/bridge/shared/types';
import type { FileOperation } from '../../shared/path-denials';
import { type AccessLevel, OP_REQUIREMENTS } from '../../shared/path-denials';
import { type Call, callsOf, type Line } from '../commands/calls';
import { isWritten } from '../commands/steps';
import type { AuditFields } from '../ledger/audit-log';
import { faultInMatcher, isAtPlace, placesOfRule } from './meaning';
import { hostOfUrl, matchCommandPattern, matchNetworkPattern } from './patterns';
import { CATEGORIES, PRESETS, rulesOfLevel, SECURITY_LEVELS } from './presets';

export const ACTIONS: readonly SecurityRule['action'][] = ['allow', 'ask', 'deny'];
export const FILE_OPS: readonly NonNullable<SecurityRule['op']>[] = ['read', 'write', 'delete', 'any'];
export const MAX_RULES_PER_CATEGORY = 200;
const MAX_NOTE_CHARS = 200;

export interface RuleVerdict {
  action: SecurityRule['action'];
  ruleId?: string;
  note?: string;
  /** Only where the zone of a path decides, too. */
  reason?: 'pathguard-zone' | 'allow-downgraded-by-zone';
}

interface FileRuleContext {
  /** The zone of the path. Without it, the caller keeps the zones by itself. */
  level?: AccessLevel;
  caseInsensitive?: boolean;
  homeDir?: string | null;
}

export type Applied = { ok: true } | { ok: false; error: string };

/**
 * The user's ordered rules: the first that matches decides, but a refusal holds behind one that asks, too. They stand above
 * floors that they never loosen, and null leaves the decision to the caller.
 */
export class RuleEngine {
  private readonly data: RulesData;
  /** What the file rules cover, by their text: where links lead is asked once. */
  private readonly places = new Map<string, readonly string[]>();

  constructor(stored?: unknown) {
    this.data = normalizeRulesData(stored);
  }

  /** An engine of its own: later changes on either side don't reach the other. */
  snapshot(): RuleEngine {
    return new RuleEngine(this.data);
  }

  /** The live data. */
  getData(): RulesData {
    return this.data;
  }

  evaluateFile(targetPath: string, op: FileOperation, context: FileRuleContext = {}): RuleVerdict | null {
    const { level, caseInsensitive = process.platform === 'win32', homeDir = homedir() } = context;
    if (level === 'blocked') {
      return { action: 'deny', reason: 'pathguard-zone', note: 'PathGuard 禁止访问区，规则不可放开' };
    }
    const rule = decidingRule(
      this.data.file.rules,
      ({ op: only = 'any', matcher }) =>
        (only === 'any' || only === op) &&
        this.placesOf(matcher, homeDir).some((place) => isAtPlace(targetPath, place, caseInsensitive)),
    );
    if (rule?.action !== 'allow' || !level || OP_REQUIREMENTS[op]?.includes(level)) return verdictOf(rule);
    return { ...verdictOf(rule)!, action: 'ask', reason: 'allow-downgraded-by-zone' };
  }

  private placesOf(matcher: string, homeDir: string | null): readonly string[] {
    const key = `${homeDir} ${matcher}`;
    const places = this.places.get(key) ?? placesOfRule(matcher, homeDir);
    this.places.set(key, places);
    return places;
  }

  /** Asks and denials hold for each command of a line, however it is written; an allow counts only when all are allowed. */
  evaluateCommand(command: string, platform: string = process.platform, known?: Line): RuleVerdict | null {
    const { rules } = this.data.command;
    if (rules.length === 0) return null;
    const { calls, runsUnseen, isTooLong } = known ?? callsOf(command, platform, process.env);
    const first = (text: string, isAllowed = true): SecurityRule | undefined =>
      decidingRule(
        rules,
        ({ action, matcher }) =>
          matchCommandPattern(matcher, text) && (action !== 'allow' || matcher === '*' || isAllowed),
      );
    // What an allowed program runs belongs to it.
    const isAllowed = (call: Call): boolean =>
      !call.redirects.some(isWritten) &&
      (call.outer !== null || formsOf(call).some((form) => first(form)?.action === 'allow'));
    const whole = first(command, !runsUnseen && !isTooLong && calls.every(isAllowed));
    const forms = new Set(calls.flatMap(formsOf));
    const found = [whole, ...[...forms].map((form) => first(form))];
    const strictest = ['deny', 'ask'].map((action) => found.find((rule) => rule?.action === action));
    return verdictOf(strictest.find(Boolean) ?? whole);
  }

  evaluateNetwork(urlOrHost: string): RuleVerdict | null {
    const host = hostOfUrl(urlOrHost);
    return verdictOf(decidingRule(this.data.network.rules, ({ matcher }) => matchNetworkPattern(matcher, host)));
  }

  /** Replaces the rules of a category, or says what is wrong with the new ones. */
  applyCategoryRules(category: RuleCategory, rules: unknown): Applied {
    const error = faultIn(category, rules);
    if (error) return { ok: false, error };
    const section = this.data[category];
    section.rules = (rules as SecurityRule[]).map(normalizeRule);
    section.customized = true;
    return { ok: true };
  }

  /** Gives the categories that the user hasn't changed the newest presets. */
  applyPresetUpgrades(
    auditSink?: (fields: AuditFields) => void,
  ): { category: RuleCategory; from: number; to: number; version: number }[] {
    const outdated = CATEGORIES.filter(
      (category) =>
        !this.data[category].customized && this.data[category].presetVersionApplied < PRESETS[category].version,
    );
    return outdated.map((category) => {
      const { version } = PRESETS[category];
      const from = this.data[category].rules.length;
      const rules = rulesOfLevel(this.data.securityLevel, category);
      this.data[category] = { customized: false, presetVersionApplied: version, rules };
      auditSink?.({
        category: 'config',
        eventType: 'config.rules.preset-updated',
        decision: 'info',
        detail: { ruleCategory: category, presetVersion: version, rules: rules.length },
      });
      return { category, from, to: rules.length, version };
    });
  }
}

/** Whoever wants an exception from a refusal puts an allow before it. */
function decidingRule(rules: readonly SecurityRule[], fits: (rule: SecurityRule) => boolean): SecurityRule | undefined {
  const counts = (rule: SecurityRule): boolean => rule.enabled && fits(rule);
  const first = rules.find(counts);
  if (first?.action !== 'ask') return first;
  const decided = rules.find((rule) => rule.action !== 'ask' && counts(rule));
  return decided?.action === 'deny' ? decided : first;
}

function verdictOf(rule: SecurityRule | undefined): RuleVerdict | null {
  return rule ? { action: rule.action, ruleId: rule.id, ...(rule.note && { note: rule.note }) } : null;
}

/** How rules may name a call: without its path, and without the options that stand before what it is to do. */
const formsOf = ({ name, words, deed }: Call): string[] => [
  [name, ...words.map(({ text }) => text)].join(' '),
  `${name} ${deed}`,
];

/** What is wrong with a list of rules, or null. */
function faultIn(category: string, rules: unknown): string | null {
  if (!CATEGORIES.includes(category as RuleCategory)) return `未知类别 ${category}`;
  if (!Array.isArray(rules)) return 'rules 必须是数组';
  if (rules.length > MAX_RULES_PER_CATEGORY) return `规则数超过上限 ${MAX_RULES_PER_CATEGORY}`;
  const ids = new Set<string>();
  const matchers = new Set<string>();
  for (const rule of rules) {
    if (!isRecord(rule)) return '规则格式错误';
    const { id, matcher, op = 'any', action, note } = rule;
    if (!id || typeof id !== 'string') return '规则缺少 id';
    if (ids.has(id)) return `规则 id 重复：${id}`;
    if (typeof matcher !== 'string' || !matcher.trim()) return 'matcher 不能为空';
    if (matchers.has(`${op} ${matcher.trim()}`)) return `同 matcher 的规则重复：${matcher.trim()}`;
    if (!ACTIONS.includes(action as SecurityRule['action'])) return `非法动作 ${action}`;
    if (category === 'file' && !FILE_OPS.includes(op as FileOperation)) return `非法操作 ${op}`;
    if (typeof note === 'string' && note.length > MAX_NOTE_CHARS) return '备注过长（≤200 字）';
    const fault = faultInMatcher(category as RuleCategory, matcher);
    if (fault) return fault;
    ids.add(id);
    matchers.add(`${op} ${matcher.trim()}`);
  }
  return null;
}

function normalizeRule({ id, matcher, op, action, note, enabled, source }: SecurityRule): SecurityRule {
  return {
    id: String(id),
    matcher: String(matcher).trim(),
    ...(op && { op }),
    action,
    ...(note != null && { note: String(note) }),
    enabled: enabled !== false,
    source: source === 'preset' || source === 'subscribed' ? source : 'user',
  };
}

function normalizeRulesData(stored: unknown): RulesData {
  const data = recordOf(stored);
  const versions = recordOf(data.presetVersion);
  const section = (category: RuleCategory): RulesData[RuleCategory] => {
    const { customized, presetVersionApplied, rules } = recordOf(data[category]);
    return {
      customized: Boolean(customized),
      presetVersionApplied: Number(presetVersionApplied) || 0,
      rules: recordsOf<SecurityRule>(rules).map(normalizeRule),
    };
  };
  const version = (category: RuleCategory): number => Number(versions[category]) || 0;
  return {
    version: 1,
    presetVersion: { file: version('file'), command: version('command'), network: version('network') },
    orderedRulesRevision: Number(data.orderedRulesRevision) || 0,
    securityLevel: SECURITY_LEVELS.includes(data.securityLevel as SecurityLevel)
      ? (data.securityLevel as SecurityLevel)
      : 'balanced',
    file: section('file'),
    command: section('command'),
    network: section('network'),
  };
}
