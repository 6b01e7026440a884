import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import { kindOf } from '../../../base/files/main/entry-kind';
import { pathOfAddress } from '../../../base/files/main/paths';
import { resolveRealPath } from '../../../base/files/main/real-path';
import { eachWithBreaks } from '../../../base/process/main/breaks';
import { JobEnded, runJob } from '../../../base/process/main/jobs';
import type { RuleCategory } from '../../../shell/bridge/shared/types';
import type { Refusal } from '../../security/main/commands/command-refusal';
import type { CommandFindings, CommandRequest, Findings } from '../../security/main/commands/judge-command';
import { FileRights, type RuleAnswer, withOrigin } from '../../security/main/file-rights';
import { keepsLogin } from '../../security/main/login-files';
import { fileRefusal, hostRefusal } from '../../security/main/rules/refusals';
import type { RuleEngine, RuleVerdict } from '../../security/main/rules/rule-engine';
import type { TargetPath } from '../../security/main/target-path';
import { CommandDecisionCache } from '../../security/shared/command-decision-cache';
import { type FileOperation, OP_LABELS } from '../../security/shared/path-denials';
import { getToolMeta } from '../../security/shared/tool-meta';
import { scratchVariables } from '../../tools/shell/main/scratch-folder';
import { classifyOperation, type FoundOut, lineOf, type OperationState, type Verdict } from './operation';

export type JudgeSettings = Pick<OperationState, 'grants' | 'requireConfirmWrite' | 'requireConfirmExec' | 'headless'>;

/** For a whole line. After it, the line asks. */
const LINE_MS = 1000;
/** For a thread to begin. */
const START_MS = 2000;

const ALL: readonly FileOperation[] = ['read', 'write', 'delete'];
/** What may be the name of a file in a longer text, such as a command. */
const NAME_IN_TEXT = /[^\s'"`()[\]{}<>|;&,，。；：]*[./\\][^\s'"`()[\]{}<>|;&,，。；：]+/g;

const ADDRESS = /^(?!file:)[a-z][a-z\d+.-]+:\/\/\S+$/i;

interface JudgeOptions {
  workDir: string;
  /** Commands have it for files that nobody keeps: they may write there. */
  scratchDir?: string;
  appDataDir: string | null;
  /** One snapshot for the whole task; null while rules are off. */
  rules(): RuleEngine | null;
  /** A command is judged as a moment before. */
  onCacheHit(command: string): void;
  /** Ends what is being found out with the task. */
  signal?: AbortSignal;
  platform?: string;
  homeDir?: string;
  /** Beside the main process, unless told otherwise. */
  judgeCommand?: (request: CommandRequest) => Promise<CommandFindings>;
}

/** Says what happens with each call of one run. Nobody hears of what it finds out. */
export class Judge {
  private readonly commands = new CommandDecisionCache<RuleVerdict | null>();
  /** Hosts that the user lets get something. */
  private readonly receivers = new Set<string>();
  private known: FileRights | undefined;

  constructor(private readonly options: JudgeOptions) {}

  private get rights(): FileRights {
    const rules = this.options.rules();
    if (this.known?.rules !== rules) this.known = undefined;
    // Tools have no use for the folder of commands.
    this.known ??= new FileRights({ ...this.options, scratchDir: undefined }, rules);
    return this.known;
  }

  /** `folder`: where a command runs, if not in the workspace. */
  async findOut(tool: string, args: JsonRecord, targets: readonly TargetPath[], folder?: string): Promise<FoundOut> {
    const line = lineOf(tool, args);
    const command = line === null ? null : await this.judge(line, folder);
    const files = await (/^mcp__/i.test(tool) ? this.onServer(args) : this.onFolder(targets));
    return { command, files };
  }

  private async judge(command: string, folder = this.options.workDir): Promise<CommandFindings> {
    const { workDir, scratchDir, appDataDir, platform = process.platform, homeDir, signal, onCacheHit } = this.options;
    const env = { ...process.env, ...(scratchDir && scratchVariables(scratchDir, platform)) };
    const isKnown = this.commands.has(command);
    if (isKnown) onCacheHit(command);
    const request: CommandRequest = {
      ...{ command, folder, workDir, scratchDir, appDataDir, platform, homeDir, env, timeoutMs: LINE_MS },
      resourcesDir: (process as { resourcesPath?: string }).resourcesPath ?? null,
      rules: this.options.rules()?.getData() ?? null,
      ...(isKnown && { rule: this.commands.getVerdict(command) }),
    };
    const limits = { timeoutMs: LINE_MS + START_MS, signal };
    const { judgeCommand = async () => (await runJob('judge-command', request, limits)) as CommandFindings } =
      this.options;
    try {
      const findings = await judgeCommand(request);
      this.commands.set(command, findings.rule);
      return findings;
    } catch (error) {
      if (!(error instanceof JobEnded)) throw error;
      return {
        command,
        refusal: null,
        hides: true,
        answers: [],
        reading: null,
        changed: [],
        isRedLine: true,
        sendsTo: ['?'],
        replaces: [],
        wholeFolders: [],
        rule: null,
      };
    }
  }

  /** Logins that go along with a folder would lie where nobody expects them, and the user's rules are about files in it, too. */
  private async onFolder(targets: readonly TargetPath[]): Promise<Findings> {
    const found: Findings = { refusal: null, hides: false, answers: [] };
    const { rights } = this;
    await eachWithBreaks(
      targets.filter(({ withFolder }) => withFolder),
      ({ path, operation, movedTo }) => {
        found.hides ||= movedTo !== undefined && keepsLogin(path);
        for (const deed of movedTo === undefined ? [operation] : [operation, 'read' as const]) {
          const answer = rights.isForbidden(path, [deed]) ? rights.answerOn(path, deed) : null;
          if (answer?.action === 'deny') found.refusal ??= fileRefusal(path, deed, answer);
          if (answer && answer.action !== 'allow') found.answers.push(answer);
        }
      },
    );
    return found;
  }

  /** Nobody knows what the tools of a server do with the names that they get. */
  private async onServer(args: JsonRecord): Promise<Findings> {
    const found: Findings = { refusal: null, hides: false, answers: [] };
    const { rights } = this;
    const texts: string[] = [];
    mapStrings(args, (text) => {
      texts.push(text);
      return text;
    });
    for (const address of texts.filter((text) => ADDRESS.test(text))) {
      const answer = this.ruleFor('network', address);
      if (answer?.action === 'deny') found.refusal ??= hostRefusal('mcp', address, answer);
      if (answer) found.answers.push(answer);
    }
    const named = texts.filter((text) => !ADDRESS.test(text)).map((text) => pathOfAddress(text));
    const mentioned = texts.filter((text) => /\s/.test(text)).flatMap((text) => text.match(NAME_IN_TEXT) ?? []);
    await eachWithBreaks(new Set([...named, ...mentioned]), (name) => {
      const path = rights.guard.resolveCommandPath(name);
      const isThere = path !== null && kindOf(path) !== null;
      if (!path || !(isThere || /^\S*[\\/]\S*$/.test(name))) return;
      if (!named.includes(name)) {
        found.hides ||= isThere && (keepsLogin(path) || rights.isForbidden(path, ALL));
        return;
      }
      const answers = ALL.flatMap((operation) => rights.answerOn(path, operation) ?? []);
      const reading = rights.answerOn(path, 'read');
      // Whatever it does with a file, it can tell what stands there.
      if (reading?.action === 'deny') found.refusal ??= fileRefusal(path, 'read', reading);
      found.answers.push(...answers.filter(({ action }) => action !== 'allow'));
      found.hides ||= rights.isHidden(path);
    });
    return found;
  }

  /** The user has agreed to a call that sends something there. */
  agreed(receivers: readonly string[]): void {
    for (const host of receivers) this.receivers.add(host);
  }

  verdict(
    tool: string,
    args: JsonRecord,
    targets: readonly TargetPath[],
    found: FoundOut,
    settings: JudgeSettings,
  ): Verdict {
    const { workDir } = this.options;
    const isShown = ({ path, withFolder }: TargetPath): boolean =>
      !withFolder && kindOf(path) !== 'folder' && keepsLogin(path);
    return classifyOperation(tool, args, {
      workDir: resolveRealPath(workDir) ?? workDir,
      targets,
      found,
      ...settings,
      mayReceive: (host) => this.receivers.has(host),
      showsSecrets: () => !getToolMeta(tool)?.onlyNames && targets.some(isShown),
      refusalOfPath: (target) => this.refusalOfPath(target),
      ruleFor: (category, target, operation) => this.ruleFor(category, target, operation),
    });
  }

  private refusalOfPath({ path, operation: op }: TargetPath): Refusal | null {
    const check = this.rights.check(path, op);
    if (check.allowed) return null;
    const { level, cause, reason, suggestion } = check;
    return {
      reason: `[PathGuard] 拒绝${OP_LABELS[op]}「${path}」：${reason}。建议：${suggestion}`,
      audit: { category: 'file', eventType: 'file.pathguard-denied', detail: { path, op, level, reason: cause } },
    };
  }

  private ruleFor(category: RuleCategory, target: string, operation: FileOperation = 'read'): RuleAnswer | null {
    if (category === 'file') return this.rights.answerOn(target, operation);
    const rules = this.options.rules();
    const verdict = rules?.evaluateNetwork(target);
    return verdict ? withOrigin(verdict, rules!, 'network') : null;
  }
}
