import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { win32 } from 'node:path';
import { newestVersions } from '../../../../../base/data/shared/versions';
import { findProgram } from '../../../../../base/process/main/find-program';
import { runProgram } from '../../../../../base/process/main/run-program';

export interface Machine {
  platform: string;
  env: NodeJS.ProcessEnv;
  home: string;
  exists(path: string): boolean;
  /** The names in a folder; throws without one. */
  list(folder: string): string[];
}

const thisMachine = (): Machine => ({
  platform: process.platform,
  env: process.env,
  home: homedir(),
  exists: existsSync,
  list: (folder) => readdirSync(folder),
});

/** Its first start after an installation may be slow. */
const PROBE_MS = 15_000;
const REMEMBERED_MS = 600_000;

/** Where its installers put the program, the usual places first. */
export function cliCandidates(machine: Machine = thisMachine()): string[] {
  const { platform, env, home } = machine;
  if (platform === 'win32')
    return [win32.join(env.APPDATA || '\\', 'npm/node_modules/@anthropic-ai/claude-code/bin/claude.exe')];
  return [
    '/opt/homebrew/bin/claude',
    '/usr/local/bin/claude',
    `${home}/.claude/local/claude`,
    `${home}/.npm-global/bin/claude`,
    `${home}/.volta/bin/claude`,
    '/usr/bin/claude',
    ...nodeVersions(machine).map((version) => `${home}/.nvm/versions/node/${version}/bin/claude`),
  ];
}

function nodeVersions({ home, list }: Machine): string[] {
  try {
    return newestVersions(list(`${home}/.nvm/versions/node`));
  } catch {
    return [];
  }
}

/** How the program is started; `args` go before all others. */
interface StartDescription {
  path: string;
  args: string[];
}

export async function findClaudeCli(machine: Machine = thisMachine()): Promise<StartDescription> {
  const places = placesOf(machine);
  return (await firstThatAnswers(places)) ?? places[0]!;
}

function placesOf(machine: Machine): StartDescription[] {
  const found = cliCandidates(machine).filter(machine.exists);
  const named = findProgram('claude', machine.env, machine);
  const byName = /\.(?:cmd|bat)$/i.test(named) ? behindShim(named) : { path: named, args: [] };
  return [...found.map((path) => ({ path, args: [] })), byName];
}

/** Where npm ran no install script, a file of that name stands there that only says so. */
async function firstThatAnswers(places: readonly StartDescription[]): Promise<StartDescription | undefined> {
  for (const place of places) {
    const { path, args } = place;
    const answer = await runProgram(path, [...args, '--version'], { timeoutMs: PROBE_MS }).catch(() => null);
    if (answer?.code === 0) return place;
  }
}

/** The program that a Windows batch file of npm starts: the command interpreter would cut a text at its first line break. */
export function behindShim(shim: string, read = (path: string) => readFileSync(path, 'utf8')): StartDescription {
  const [, program] = /"%(?:~dp0|dp0%)\\?([^"%]+)"\s+%\*/i.exec(read(shim)) ?? [];
  if (!program) return { path: shim, args: [] };
  const path = win32.join(win32.dirname(shim), program);
  return /\.[cm]?js$/i.test(path) ? { path: 'node', args: [path] } : { path, args: [] };
}

let known: { at: number; answer: Promise<boolean> } | null = null;

/** Asked with each task, so the answer is remembered for ten minutes. */
export function detectClaudeCliAvailable(isRenewed = false): Promise<boolean> {
  const now = performance.now();
  if (isRenewed || !known || now - known.at > REMEMBERED_MS)
    known = { at: now, answer: firstThatAnswers(placesOf(thisMachine())).then(Boolean) };
  return known.answer;
}
