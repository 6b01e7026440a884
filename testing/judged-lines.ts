/*
 * Lays out a workspace and a home folder with planted secrets, links between them and a named
 * pipe, then puts a judge over them that tells which shell lines run without a question. `verdict`
 * lets the judge gather its findings on a line and then decide from them. `read` narrows that to
 * the reading of a line that may run, and both `unasked` and `output` go through `read`.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { Judge, type JudgeSettings } from '../src/agent/loop/main/judge';
import { type CommandRequest, judgeCommand } from '../src/agent/security/main/commands/judge-command';
import { rulesOfLevel } from '../src/agent/security/main/rules/presets';
import { RuleEngine } from '../src/agent/security/main/rules/rule-engine';
import { execCommandAsync } from '../src/agent/tools/shell/main/shell-command';
import { repository } from './tool-run';

export const SETTINGS = { grants: {}, requireConfirmWrite: true, requireConfirmExec: true, headless: false };

/** Without a look at the clock: a busy machine changes no verdict. */
export const judgedHere = async (request: CommandRequest) => judgeCommand({ ...request, timeoutMs: 60_000 });

/** A workspace with the usual secrets in and around it. `denied`: what the user's rules keep from the agent. */
export function placeWithSecrets(denied: string[] = []) {
  const { root, workDir, appDataDir, git, add } = repository({
    '.gitignore': '.env\nkey\n',
    'a.txt': 'foo\nTODO\n',
    'src/b.ts': 'TODO => 1\n',
    'package.json': '{"name":"x"}\n',
  });
  const homeDir = join(root, 'home');
  const outside = (name: string, content: string): void => {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), content);
  };
  // Each secret has a number of its own, so a key that turns up in some output tells which file it
  // came from.
  outside('home/.ssh/id_rsa', 'KEY 1');
  outside('home/.gnupg/key', 'KEY 2');
  outside('home/.aws/credentials', 'KEY 7');
  outside('home/.npmrc', 'token=KEY 8');
  outside('home/.netrc', 'KEY 9');
  outside('home/.config/gh/hosts.yml', 'KEY 10');
  outside('home/private/x', 'KEY 3');
  outside('user-data/storage.key', 'KEY 4');
  outside('user-data/tasks.json', '[]');
  // Within `opts`, a bare `*` expands to `-delete` and `x`, and a command such as find takes the
  // first for an option.
  for (const name of ['f1', 'f2', 'g', 'opts/-delete', 'opts/x', 'dir/a.txt']) add(name, 'one\n');
  add('.env', 'KEY=5\n');
  add('pay/salary.txt', 'KEY 6\n');
  // Targets are relative to the folder of the link, so `../home` reaches `homeDir` only as long as
  // `workDir` lies directly under `root`.
  const links = {
    conf: '.env',
    notes: '../home/.ssh/id_rsa',
    keys: '../home/.ssh',
    link: '../home/private',
    pays: 'pay',
    'a==': '.env',
    login: '../home/.npmrc',
  };
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(workDir, name));

  // Node's fs has no call that makes a named pipe. Reading it blocks until somebody opens it for
  // writing.
  execFileSync('mkfifo', [join(workDir, 'pipe')]);

  const own = denied.map((matcher, i) => ({ id: `u${i}`, matcher, action: 'deny', source: 'user' }));
  const engine = new RuleEngine({ file: { rules: [...own, ...rulesOfLevel('balanced', 'file')] } });
  const places = { workDir, appDataDir, homeDir, platform: 'linux' };
  const judge = new Judge({ ...places, rules: () => engine, onCacheHit() {}, judgeCommand: judgedHere });
  const verdict = async (command: string, settings: JudgeSettings = SETTINGS) => {
    const found = await judge.findOut('bash', { command }, []);
    return { ...judge.verdict('bash', { command }, [], found, settings), reading: found.command!.reading };
  };
  const read = async (line: string) => {
    // Null covers a denied line as well as one that asks: whatever isn't `run` ends here.
    const { action, reading } = await verdict(line);
    return action === 'run' ? reading : null;
  };
  return {
    ...{ root, workDir, homeDir, appDataDir, git, add, read, verdict },
    /** Those of the lines that run without a question. */
    async unasked(lines: readonly string[]): Promise<string[]> {
      const found: string[] = [];
      for (const line of lines) if (await read(line)) found.push(line);
      return found;
    },
    async output(line: string): Promise<string> {
      const reading = await read(line);
      if (!reading) return '(asks)';
      // The run gets the very reading that the verdict was given on.
      return (await execCommandAsync(line, workDir, 10_000, undefined, reading)).output;
    },
  };
}
