import { existsSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import { kindOf } from '../../../base/files/main/entry-kind';
import { isPathInside, pathOfAddress } from '../../../base/files/main/paths';
import { resolveRealPath } from '../../../base/files/main/real-path';
import { eachWithBreaks } from '../../../base/process/main/breaks';
import type { RuleCategory } from '../../../shell/bridge/shared/types';
import { keepsLogin } from '../../security/main/login-files';
import { type PathCheck, PathGuard } from '../../security/main/path-guard';
import { judgeLine, type Reading } from '../../security/main/reading/reading';
import { placesOfRule } from '../../security/main/rules/meaning';
import type { RuleEngine, RuleVerdict } from '../../security/main/rules/rule-engine';
import { CommandDecisionCache } from '../../security/shared/command-decision-cache';
import { type FileOperation, pathsOfCommand, wordsAsPaths } from '../../security/shared/command-paths';
import { showsLogin } from '../../security/shared/login-commands';
import { OP_LABELS } from '../../security/shared/path-denials';
import { secretIn } from '../../security/shared/secret-files';
import { coreFilesFitting } from '../../tools/main/core-files-fitting';
import { realTarget, type TargetPath } from '../../tools/main/target-paths';
import { getToolMeta } from '../../tools/shared/tool-meta';
import { type Refusal, refusalOfCommand } from '../../tools/shell/main/command-refusal';
import { classifyOperation, type OperationState, type RuleAnswer, type Verdict } from './operation';

export type JudgeSettings = Pick<OperationState, 'grants' | 'requireConfirmWrite' | 'requireConfirmExec' | 'headless'>;

const showsLoginFile = ({ path, withFolder }: TargetPath): boolean =>
  !withFolder && kindOf(path) !== 'folder' && keepsLogin(path);

interface JudgeOptions {
  workDir: string;
  appDataDir: string | null;
  /** One snapshot for the whole task; null while rules are off. */
  rules(): RuleEngine | null;
  /** A command is judged as a moment before. */
  onCacheHit(command: string): void;
  platform?: string;
  homeDir?: string;
}

/** Says what happens with each call of one run. Nobody hears of what it finds out. */
export class Judge {
  private readonly guard: PathGuard;
  private readonly commands = new CommandDecisionCache<RuleVerdict | null>();
  /** The command that the verdict being worked out has asked about already. */
  private asked: string | null = null;

  constructor(private readonly options: JudgeOptions) {
    const { workDir, appDataDir, platform, homeDir } = options;
    this.guard = new PathGuard({ workDir, appDataDir, platform, homeDir, silent: true });
  }

  /** What a line for the shell reads. The files and repositories that it names are looked at, and nothing is changed. */
  async readingOf(command: string, folder = this.options.workDir): Promise<Reading> {
    // It is refused anyway, and some paths mustn't even be looked for.
    if (!this.guard.scanCommand(command).allowed) return { reading: null, hidden: false };
    const { platform = process.platform, homeDir = homedir() } = this.options;
    const places = this.hiddenPlaces(homeDir);
    return judgeLine(command, {
      workDir: resolveRealPath(folder) ?? folder,
      homeDir,
      platform,
      env: process.env,
      isHidden: (path, isOnlyNamed) => this.isHidden(path, isOnlyNamed),
      mayHide: (folder) =>
        places.some((place) => {
          const [inner, outer] = [folder.toLowerCase(), place.toLowerCase()];
          return inner.startsWith(outer) || outer.startsWith(inner);
        }),
    });
  }

  /** Whether logins go along with a folder that is moved, and would lie where nobody expects them. */
  async readingBelow(targets: readonly TargetPath[]): Promise<Reading> {
    const moved = targets.filter(({ withFolder, movedTo }) => withFolder && movedTo);
    let hidden = false;
    await eachWithBreaks(moved, ({ path }) => {
      hidden ||= keepsLogin(path);
    });
    return { reading: null, hidden };
  }

  /** `reading`: what has been found out about the call's command, or about what lies in the folder that it moves. */
  verdict(
    tool: string,
    args: JsonRecord,
    targets: readonly TargetPath[],
    reading: Reading | null,
    settings: JudgeSettings,
  ): Verdict {
    const { workDir, platform = process.platform } = this.options;
    this.asked = null;
    const reads = reading !== null && reading.reading !== null;
    return classifyOperation(tool, args, {
      platform,
      workDir: resolveRealPath(workDir) ?? workDir,
      targets,
      ...settings,
      reads,
      showsSecrets: () =>
        reading?.hidden ||
        (typeof args.command === 'string' && !reads && this.namesHidden(args.command, platform)) ||
        (!getToolMeta(tool)?.onlyNames && targets.some(showsLoginFile)) ||
        (/^mcp__/i.test(tool) && this.namesSecret(args)),
      refusalOfPath: (target) => this.refusalOfPath(target),
      refusalOfCommand: (command) => refusalOfCommand(command, this.guard, this.commandRule(command)),
      pathsOfCommand: (command) => this.pathsOfCommand(command, platform),
      ruleFor: (category, target, operation) => this.ruleFor(category, target, operation),
    });
  }

  /**
   * Whether zones, the user's rules or a login in it keep the agent from reading a file, by the given name or its real one.
   */
  private isHidden(path: string, isOnlyNamed = false): boolean {
    const { allowed, level, canonicalPath } = this.checkTarget(path, 'read');
    if (!allowed || this.guard.isBlockedEntry(path, true)) return true;
    const { homeDir } = this.options;
    const rules = this.options.rules();
    // Where letter case doesn't matter, the real path has that of the rules.
    return [...new Set([path, canonicalPath!])].some((name) => {
      if (!isOnlyNamed && keepsLogin(name)) return true;
      const rule = rules?.evaluateFile(name, 'read', { level, homeDir });
      return rule?.action === 'ask' || rule?.action === 'deny';
    });
  }

  /** How the paths begin that may be hidden, apart from those with secret names. */
  private hiddenPlaces(homeDir: string): string[] {
    const { appDataDir } = this.options;
    const rules = this.options.rules()?.getData().file.rules ?? [];
    const hiding = rules.filter(
      ({ enabled, action, op }) => enabled && action !== 'allow' && op !== 'write' && op !== 'delete',
    );
    return [
      ...this.guard.blockedDirs,
      ...(appDataDir ? [join(appDataDir, 'storage.key')] : []),
      ...hiding.flatMap(({ matcher }) => placesOfRule(matcher, homeDir)).map((place) => place.replace(/[*?].*$/s, '')),
    ];
  }

  /**
   * Whether a command shows a login, or names a file that the user's rules keep from the agent, or a link to any that it
   * mustn't read. Paths in forbidden zones are refused by themselves.
   */
  private namesHidden(command: string, platform: string): boolean {
    const paths = pathsOfCommand(command, platform, process.env);
    return (
      showsLogin(command, platform, process.env) ||
      paths.some(({ path, operation }) => operation !== 'write' && this.isLogin(path)) ||
      wordsAsPaths(command, platform, process.env).some((word) => this.leadsToHidden(word))
    );
  }

  private isLogin(word: string): boolean {
    const path = this.guard.resolveCommandPath(word);
    if (path === null || this.checkTarget(path, 'read').canonicalPath === null) return false;
    // A text may speak of one.
    return keepsLogin(path) && (!/\s/.test(word) || existsSync(path));
  }

  /** Nobody knows what the tools of a server do with the names that they get. */
  private namesSecret(args: JsonRecord): boolean {
    const texts: string[] = [];
    mapStrings(args, (text) => {
      texts.push(text);
      return text;
    });
    return texts.map((text) => pathOfAddress(text)).some((name) => this.isLogin(name) || this.leadsToHidden(name));
  }

  private leadsToHidden(word: string): boolean {
    const path = this.guard.resolveCommandPath(word);
    if (!path) return false;
    const { allowed, canonicalPath } = this.checkTarget(path, 'read');
    const isName = !/[\\/]/.test(word);
    if (!allowed) return canonicalPath !== null && (isName || secretIn(canonicalPath) !== null);
    if (canonicalPath !== path && keepsLogin(canonicalPath)) return true;
    return (!isName || existsSync(path)) && this.ruleFor('file', path)?.action === 'deny';
  }

  private refusalOfPath({ path, operation: op }: TargetPath): Refusal | null {
    const check = this.checkTarget(path, op);
    if (check.allowed) return null;
    const { level, cause, reason, suggestion } = check;
    return {
      reason: `[PathGuard] 拒绝${OP_LABELS[op]}「${path}」：${reason}。建议：${suggestion}`,
      audit: { category: 'file', eventType: 'file.pathguard-denied', detail: { path, op, level, reason: cause } },
    };
  }

  private checkTarget(path: string, operation: FileOperation): PathCheck {
    return operation === 'delete' ? this.guard.checkEntry(path, operation) : this.guard.check(path, operation);
  }

  private pathsOfCommand(command: string, platform: string): TargetPath[] {
    const real = (folder: string): string => resolveRealPath(folder) ?? folder;
    const workDir = real(this.options.workDir);
    const temp = ['/tmp', tmpdir()].map(real);
    return pathsOfCommand(command, platform, process.env).flatMap(({ path, operation, isGuess }) => {
      const resolved = this.guard.resolveCommandPath(path);
      if (resolved === null) return [];
      const target = realTarget({ path: resolved, operation }, this.guard);
      // Nothing of the user's lies there.
      const isTemporary =
        !isPathInside(target.path, workDir) && temp.some((folder) => isPathInside(target.path, folder));
      if (isGuess && isTemporary) return [];
      return [target, ...coreFilesFitting(target.path, workDir).map((file) => ({ path: file, operation }))];
    });
  }

  private ruleFor(category: RuleCategory, target: string, operation: FileOperation = 'read'): RuleAnswer | null {
    const { homeDir } = this.options;
    const rules = this.options.rules();
    if (!rules) return null;
    const verdict = {
      command: () => this.commandRule(target),
      network: () => rules.evaluateNetwork(target),
      file: () => {
        const { level } = this.checkTarget(target, operation);
        return rules.evaluateFile(target, operation, { level, homeDir });
      },
    }[category]();
    const source = rules.getData()[category].rules.find(({ id }) => id === verdict?.ruleId)?.source;
    return verdict && { ...verdict, isPreset: source === 'preset' };
  }

  private commandRule(command: string): RuleVerdict | null {
    const isFirst = this.asked !== command;
    this.asked = command;
    if (this.commands.has(command)) {
      if (isFirst) this.options.onCacheHit(command);
      return this.commands.getVerdict(command) ?? null;
    }
    const verdict = this.options.rules()?.evaluateCommand(command, this.options.platform) ?? null;
    this.commands.set(command, verdict);
    return verdict;
  }
}
