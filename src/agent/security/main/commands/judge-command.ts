import { homedir, tmpdir } from 'node:os';
import { isPathInside } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import type { RulesData } from '../../../../shell/bridge/shared/types';
import { coreFilesFitting } from '../../../tools/main/core-files-fitting';
import { realTarget } from '../../../tools/main/target-paths';
import { type Refusal, refusalOfCommand } from '../../../tools/shell/main/command-refusal';
import { pathsOfCommand } from '../../shared/command-paths';
import { commandsWithin } from '../../shared/commands-within';
import { showsLogin } from '../../shared/login-commands';
import { isRedLineCommand } from '../../shared/red-lines';
import { withScriptsWritten } from '../../shared/scripts-written';
import { FileRights, type RuleAnswer, withOrigin } from '../file-rights';
import { type ReadingLine, readingOf } from '../reading/reading';
import type { Sight } from '../reading/sight';
import { RuleEngine, type RuleVerdict } from '../rules/rule-engine';
import { type ChangedPath, LineReach } from './line-reach';
import { receiversOf } from './sending';

export interface CommandRequest {
  command: string;
  /** Where it runs. */
  folder: string;
  workDir: string;
  appDataDir: string | null;
  resourcesDir: string | null;
  platform: string;
  homeDir?: string;
  env: NodeJS.ProcessEnv;
  /** null while they are off. */
  rules: RulesData | null;
  /** What the rules for commands have said of the same line a moment before. */
  rule?: RuleVerdict | null;
  /** For the whole line. */
  timeoutMs: number;
}

/** What comes to light about a call before it runs. */
export interface Findings {
  /** Why it runs in no case. */
  refusal: Refusal | null;
  /** It may show or pass on what the agent mustn't see, or can't be read. */
  hides: boolean;
  /** What the user's rules say about its files and hosts, and about the line itself. */
  answers: RuleAnswer[];
}

export interface CommandFindings extends Findings {
  /** What runs in its place, when it only reads what the agent may see. */
  reading: ReadingLine | null;
  changed: ChangedPath[];
  isRedLine: boolean;
  /** The other computers that it sends a body or a file to; "?" for one that can't be told. */
  sendsTo: string[];
  /** Of the rules for commands alone. */
  rule: RuleVerdict | null;
}

class TimeIsUp extends Error {}

/** A job. It looks at the files and repositories that a line names, changes nothing, and starts nothing but git. */
export function judgeCommand(request: CommandRequest): CommandFindings {
  const { folder, workDir, appDataDir, resourcesDir, platform, env, rules, timeoutMs } = request;
  const command = withScriptsWritten(request.command, platform, env);
  const { homeDir = homedir() } = request;
  const engine = rules && new RuleEngine(rules);
  const rights = new FileRights({ workDir, appDataDir, resourcesDir, platform, homeDir, env }, engine);
  const end = performance.now() + timeoutMs;
  const sight: Sight = {
    workDir: resolveRealPath(folder) ?? folder,
    homeDir,
    platform,
    env,
    isHidden: (path, isOnlyNamed) => rights.isHidden(path, isOnlyNamed),
    isHiddenEntry: (path, isFolder) => rights.isHiddenEntry(path, isFolder),
    msLeft() {
      const left = end - performance.now();
      if (left <= 0) throw new TimeIsUp();
      return left;
    },
  };
  const { rule = engine?.evaluateCommand(command, platform) ?? null } = request;
  const findings: CommandFindings = {
    refusal: refusalOfCommand(command, rights.guard, rule),
    reading: null,
    hides: false,
    changed: [],
    isRedLine: false,
    sendsTo: [],
    answers: rule && engine ? [withOrigin(rule, engine, 'command')] : [],
    rule,
  };
  if (findings.refusal) return findings;
  try {
    findings.reading = readingOf(command, sight);
    if (findings.reading) return findings;
    findings.isRedLine = isRedLineCommand(command, platform, env);
    findings.sendsTo = receiversIn(command, platform, env);
    findings.changed = changedBy({ ...request, command }, rights);
    const reach = new LineReach(rights, sight).judge(command, findings.changed);
    findings.hides = reach.hides || showsLogin(command, platform, env);
    findings.answers.push(...reach.answers);
    findings.refusal = reach.refusal;
  } catch (error) {
    if (!(error instanceof TimeIsUp)) throw error;
    findings.hides = true;
    findings.isRedLine = isRedLineCommand(command, platform, env);
  }
  return findings;
}

function receiversIn(line: string, platform: string, env: NodeJS.ProcessEnv): string[] {
  const commands = commandsWithin(line, platform, env) ?? [];
  const receivers = commands.flatMap(({ command, started }, at) => {
    const getsInput =
      commands[at - 1]?.command.end === '|' || command.words.some(({ redirect }) => redirect?.startsWith('<'));
    return started.flatMap(({ name, words }) =>
      receiversOf(
        name,
        words.map(({ text }) => text),
        getsInput,
      ),
    );
  });
  return [...new Set(receivers)];
}

/** What a command names as its targets. */
function changedBy({ command, platform, env }: CommandRequest, { guard }: FileRights): ChangedPath[] {
  const real = (folder: string): string => resolveRealPath(folder) ?? folder;
  const workDir = real(guard.resolveCommandPath('.')!);
  const temp = ['/tmp', tmpdir()].map(real);
  return pathsOfCommand(command, platform, env).flatMap(({ path, operation, isGuess }) => {
    const resolved = operation === 'read' ? null : guard.resolveCommandPath(path);
    if (resolved === null) return [];
    const target = realTarget({ path: resolved, operation }, guard);
    // Nothing of the user's lies there.
    const isTemporary = !isPathInside(target.path, workDir) && temp.some((folder) => isPathInside(target.path, folder));
    if (isGuess && isTemporary) return [];
    const core = coreFilesFitting(target.path, workDir).map((file) => ({ path: file, operation }));
    return [target, ...core].map((changed) => ({ ...changed, isGuess }));
  });
}
