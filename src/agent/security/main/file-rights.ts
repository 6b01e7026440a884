import { homedir } from 'node:os';
import type { RuleCategory, SecurityRule } from '../../../shell/bridge/shared/types';
import type { FileOperation } from '../shared/path-denials';
import { secretIn } from '../shared/secret-files';
import { keepsLogin } from './login-files';
import { type PathCheck, PathGuard, type PathGuardOptions } from './path-guard';
import { placesOfRule } from './rules/meaning';
import { presetLike } from './rules/presets';
import type { RuleEngine, RuleVerdict } from './rules/rule-engine';

/** The first of the user's rules that fits. */
export interface RuleAnswer extends Pick<RuleVerdict, 'action' | 'ruleId' | 'note'> {
  /** It came with the application. */
  isPreset: boolean;
}

/** What is soon known of a rule that asks or refuses. */
interface Restriction extends Pick<SecurityRule, 'op'> {
  /** Stands in every path that it fits: most paths have none. */
  part: string;
  isPreset: boolean;
}

/** What zones, logins and the user's rules say about files: the one judgement for tools, commands and searches. */
export class FileRights {
  readonly guard: PathGuard;
  private readonly homeDir: string;
  /** Besides the rules that came with the application. */
  readonly hasOwnRestrictions: boolean;
  private readonly restrictions: readonly Restriction[];

  constructor(
    options: PathGuardOptions,
    readonly rules: RuleEngine | null,
  ) {
    this.guard = new PathGuard({ ...options, silent: true });
    this.homeDir = options.homeDir ?? homedir();
    const restricting =
      rules?.getData().file.rules.filter(({ enabled, action }) => enabled && action !== 'allow') ?? [];
    this.restrictions = restricting.flatMap((rule) => {
      const isPreset = presetLike('file', rule) !== undefined;
      return placesOfRule(rule.matcher, this.homeDir).map((place) => ({
        part: longestPart(place),
        op: rule.op,
        isPreset,
      }));
    });
    this.hasOwnRestrictions = this.restrictions.some(({ isPreset }) => !isPreset);
  }

  check(path: string, operation: FileOperation): PathCheck {
    return operation === 'delete' ? this.guard.checkEntry(path, operation) : this.guard.check(path, operation);
  }

  /** What the first rule that fits says; nothing of zones, which refuse by themselves. */
  answerOn(path: string, operation: FileOperation): RuleAnswer | null {
    if (!this.rules) return null;
    const { level } = this.check(path, operation);
    const verdict = this.rules.evaluateFile(path, operation, { level, homeDir: this.homeDir });
    return verdict?.ruleId === undefined ? null : withOrigin(verdict, this.rules, 'file');
  }

  /**
   * Whether zones, a login in it or the user's rules keep the agent from reading a file, by the given name or its real one.
   * `isOnlyNamed`: nobody looks into it.
   */
  isHidden(path: string, isOnlyNamed = false): boolean {
    const { allowed, canonicalPath } = this.check(path, 'read');
    if (!allowed || this.guard.isBlockedEntry(path, true)) return true;
    // Where letter case doesn't matter, the real path has that of the rules.
    return [...new Set([path, canonicalPath])].some(
      (name) => (!isOnlyNamed && keepsLogin(name)) || this.isForbidden(name, ['read']),
    );
  }

  /** The same for what a walk finds in a folder that isn't hidden itself. `path` is real. */
  isHiddenEntry(path: string, isFolder: boolean): boolean {
    const mayHide = isFolder || secretIn(path) !== null || /storage\.key/i.test(path);
    return (
      (mayHide && (this.guard.isBlockedEntry(path, isFolder) || keepsLogin(path))) || this.isForbidden(path, ['read'])
    );
  }

  /** Whether the user's own rules, or those that came with the application, ask or refuse. */
  isForbidden(path: string, operations: readonly FileOperation[], onlyOwn = false): boolean {
    const name = comparable(path);
    const mayFit = ({ part, op = 'any', isPreset }: Restriction): boolean =>
      !(onlyOwn && isPreset) && (op === 'any' || operations.includes(op)) && name.includes(part);
    if (!this.restrictions.some(mayFit)) return false;
    return operations.some((operation) => {
      const answer = this.answerOn(path, operation);
      return answer !== null && answer.action !== 'allow' && !(onlyOwn && answer.isPreset);
    });
  }
}

function longestPart(place: string): string {
  const parts = comparable(place)
    .split(/[*?]+/)
    .map((part) => part.replace(/^\/+|\/+$/g, ''));
  return parts.sort((one, other) => other.length - one.length)[0]!;
}

const comparable = (path: string): string => path.normalize().toLowerCase().replaceAll('\\', '/');

export function withOrigin(verdict: RuleVerdict, rules: RuleEngine, category: RuleCategory): RuleAnswer {
  const rule = rules.getData()[category].rules.find(({ id }) => id === verdict.ruleId);
  const preset = rule && presetLike(category, rule);
  return { ...verdict, ruleId: preset?.id ?? verdict.ruleId, isPreset: preset !== undefined };
}
