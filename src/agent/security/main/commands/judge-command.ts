import { homedir, tmpdir } from 'node:os';
import { dirname } from 'node:path';
import { isPathInside } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import type { RulesData } from '../../../../shell/bridge/shared/types';
import { coreFilesFitting } from '../core-files-fitting';
import { FileRights, type RuleAnswer, withOrigin } from '../file-rights';
import type { PathGuard } from '../path-guard';
import { type ReadingLine, readingOf } from '../reading/reading';
import type { Sight } from '../reading/sight';
import { RuleEngine, type RuleVerdict } from '../rules/rule-engine';
import { realTarget } from '../target-path';
import { callsOf, type Line } from './calls';
import { type Refusal, refusalOfCommand } from './command-refusal';
import { receiversOf } from './hosts';
import { type ChangedPath, LineReach } from './line-reach';
import { showsLogin } from './logins';
import { below } from './places';
import { isRedLine } from './red-lines';
import { namesReplaced } from './replaced';

export interface CommandRequest {
  command: string;
  /** Where it runs. */
  folder: string;
  workDir: string;
  /** Where it may write besides. */
  scratchDir?: string;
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
  command: string;
  /** What runs in its place, when it only reads what the agent may see. */
  reading: ReadingLine | null;
  changed: ChangedPath[];
  isRedLine: boolean;
  /** The other computers that it sends a body or a file to; "?" for one that can't be told. */
  sendsTo: string[];
  /** Names of files that it may put another text in the place of; some of them may not be there. */
  replaces: string[];
  /** Folders of which it names all files: `sed -i s/a/b/ *`. */
  wholeFolders: string[];
  /** Of the rules for commands alone. */
  rule: RuleVerdict | null;
}

class TimeIsUp extends Error {}

/** A job. It looks at the files and repositories that a line names, changes nothing, and starts nothing but git. */
export function judgeCommand(request: CommandRequest): CommandFindings {
  const { folder, workDir, scratchDir, appDataDir, resourcesDir, platform, env, rules, timeoutMs } = request;
  const { command, homeDir = homedir() } = request;
  const engine = rules && new RuleEngine(rules);
  const rights = new FileRights({ workDir, scratchDir, appDataDir, resourcesDir, platform, homeDir, env }, engine);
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
  const line = callsOf(command, platform, env, folder === workDir ? '.' : folder);
  const { rule = engine?.evaluateCommand(command, platform, line) ?? null } = request;
  const findings: CommandFindings = {
    command,
    refusal: refusalOfCommand(command, line, rights.guard, rule),
    reading: null,
    hides: false,
    changed: [],
    isRedLine: isRedLine(line),
    sendsTo: [...new Set(line.calls.flatMap(receiversOf))],
    replaces: namesReplaced(line),
    wholeFolders: foldersNamed(line, rights.guard),
    answers: rule && engine ? [withOrigin(rule, engine, 'command')] : [],
    rule,
  };
  if (findings.refusal) return findings;
  try {
    findings.reading = readingOf(command, sight);
    if (findings.reading) return { ...findings, isRedLine: false };
    findings.changed = changedBy(line, rights);
    const reach = new LineReach(rights, sight).judge(line, findings.changed);
    findings.hides = reach.hides || showsLogin(line);
    findings.answers.push(...reach.answers);
    findings.refusal = reach.refusal;
  } catch (error) {
    if (!(error instanceof TimeIsUp)) throw error;
    findings.hides = true;
  }
  return findings;
}

function foldersNamed({ calls }: Line, guard: PathGuard): string[] {
  return calls.flatMap(({ own, place, isElsewhere }) => {
    const words = own.filter(({ live }) => !isElsewhere && /(?:^|\/)[*?]+$/.test(live));
    return words.flatMap(({ text }) =>
      guard.foldersOf(place).flatMap((folder) => {
        const path = guard.resolveCommandPath(below(folder, dirname(text)));
        return path === null ? [] : [resolveRealPath(path) ?? path];
      }),
    );
  });
}

/** What a command names as its targets. */
function changedBy(line: Line, { guard }: FileRights): ChangedPath[] {
  const real = (folder: string): string => resolveRealPath(folder) ?? folder;
  const workDir = real(guard.resolveCommandPath('.')!);
  const temp = ['/tmp', tmpdir()].map(real);
  return guard.filesIn(line).flatMap(({ path: named, does: operation, isGuess }): ChangedPath[] => {
    if (operation === 'read') return [];
    const target = realTarget({ path: named, operation }, guard);
    // Nothing of the user's lies there.
    const isTemporary = !isPathInside(target.path, workDir) && temp.some((folder) => isPathInside(target.path, folder));
    if (guard.isScratch(target.path) || (isGuess && isTemporary)) return [];
    const core = coreFilesFitting(target.path, workDir).map((path) => ({ path, operation }));
    return [target, ...core].map((changed) => ({ ...changed, isGuess }));
  });
}
