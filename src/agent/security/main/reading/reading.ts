import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { type RunResult, runProgram } from '../../../../base/process/main/run-program';
import type { Secret } from '../../shared/secret-files';
import { isTooLong } from '../../shared/settled-line';
import { MAX_TEXT, parseShellLine, type ShellCommand, type ShellWord } from '../../shared/shell-line';
import type { ReadingCall } from './call';
import { isLeftOut, readingEnvironment, type SearchPath, searchPath } from './environment';
import { parseGitCall } from './git-commands';
import { folderGiven, joinedCommands, type Program, programOf, type Shell, shellOf } from './line-parts';
import { passesSecretsOn } from './passed-on';
import { type Doubt, Repository } from './repository';
import { hidesBelow, isAnyHidden, placeOf, type Sight, secretsBelow } from './sight';
import { filesFitting, hasWildcard, MAX_NAMES, withoutVariables } from './words';

/** A line that only reads, as it runs: put together anew, since a shell could take the written one otherwise. */
export interface ReadingLine {
  line: string;
  env: NodeJS.ProcessEnv;
  /** Where it was judged. */
  folder: string;
}

export interface Reading {
  /** null when the line may do more than read. */
  reading: ReadingLine | null;
  /** It shows what the agent mustn't see, whatever else it does. */
  hidden: boolean;
}

const MAX_COMMANDS = 100;
const MAX_GIT_CALLS = 20;
const SEARCH_MS = 10_000;
/** Programs that the shell doesn't look for. */
const BUILT_IN = /^(?:echo|printf|pwd|test|\[|true|false)$/;

/** Takes a line apart as the shell would in the workspace, and puts together what may run in its place. */
export async function judgeLine(command: string, sight: Sight): Promise<Reading> {
  const nothing = { reading: null, hidden: false };
  if (command.length > MAX_TEXT) return nothing;
  const parsed = parseShellLine(command, sight.platform);
  // It asks whatever is granted.
  if (isTooLong(parsed)) return nothing;
  const joined = joinedCommands(command, sight.platform);
  const all = joined ?? parsed.commands;
  const commands = all.slice(0, MAX_COMMANDS);
  const line = new LineJudge(commands, sight);
  const parts: (string | null)[] = [];
  for (const at of commands.keys()) parts.push(await line.part(at));
  const reads = joined !== null && parts.length === all.length && !parts.includes(null);
  // As it was written, nothing is left out.
  const hidden = line.hidden || (!reads && ((await line.findsMore()) || (await line.passesSecretsOn(parts))));
  if (!reads || hidden) return { reading: null, hidden };
  return { reading: { line: line.join(parts), env: line.env, folder: sight.workDir }, hidden };
}

/**
 * The line for a program that runs it in a shell of its own. That one may have moved to another folder since; then it
 * goes back and says so, instead of reading other files than were judged.
 */
export function guardedLine({ line, env, folder }: ReadingLine): string {
  const { quoted } = shellOf('linux');
  const variables = Object.entries(env).map(([name, value]) => quoted(`${name}=${value}`));
  const note = quoted(`刚才在别的文件夹里，已经回到 ${folder}，这条命令还没有执行：按这里的路径再试一次。`);
  return [
    `{ [ "$(pwd -P)" = ${quoted(folder)} ] || { cd ${quoted(folder)}; echo ${note} >&2; false; }; }`,
    `/usr/bin/env -i ${variables.join(' ')} sh -c ${quoted(line)} </dev/null`,
  ].join(' && ');
}

class LineJudge {
  /** It shows something that the agent mustn't see. */
  hidden = false;
  readonly env: NodeJS.ProcessEnv;
  /** What they would be without the options that leave out secrets. */
  private readonly searches: { program: string; args: string[]; ours: string[]; folder: string }[] = [];
  /** Where each command works. */
  private readonly folders: string[] = [];
  private readonly path: SearchPath;
  /** As the shell calls it. */
  private folder: string;
  /** Where in the line it surely changes. */
  private readonly changes = new Set<number>();
  private readonly repositories = new Map<string, Repository>();
  private gitCalls = 0;
  private readonly shell: Shell;

  constructor(
    private readonly commands: readonly ShellCommand[],
    private readonly sight: Sight,
  ) {
    this.folder = sight.workDir;
    this.shell = shellOf(sight.platform);
    this.path = searchPath(sight.env, sight.workDir, sight.platform);
    this.env = readingEnvironment(sight.env, this.path, sight.platform);
  }

  /** One command as it may run; null when it could do more than read. */
  async part(at: number): Promise<string | null> {
    const { folder, sight } = this;
    this.folders[at] = folder;
    const settled = await this.settle(this.commands[at]!.words, folder);
    const program = settled && programOf(settled, this.shell);
    if (!program) return null;
    const { name, start, redirects, inputs, inQuotes } = program;
    const target = folderGiven(program, this.shell);
    if (target !== null) return this.changeFolder(target, program, at);
    if (await isAnyHidden(inputs, folder, sight)) return this.hide();
    for (const file of inputs) if (await this.doubtAbout(file, { args: [], files: [] }, folder)) return null;
    const args = name === 'git' ? await this.gitWords(program.args, folder) : await this.wordsOf(program, folder, at);
    if (!args) return null;
    if (!BUILT_IN.test(name) && (await isLeftOut(name, this.path, sight.workDir))) return null;
    const words = args.map((word) => this.shell.quoted(word, inQuotes.has(word)));
    return [...this.variablesFor(name, args), start, ...words].join(' ') + redirects;
  }

  /** Who asks for git's settings wants those of the user, not ours. */
  private variablesFor(program: string, args: readonly string[]): string[] {
    const command = args[1] === '-C' ? args[3] : args[1];
    const tellsSettings = program === 'git' && command === 'config' && this.sight.platform !== 'win32';
    return tellsSettings ? ['GIT_CONFIG_COUNT=0'] : [];
  }

  /** Whether the searches show more when they run as they were written. */
  async findsMore(): Promise<boolean> {
    for (const { program, args, ours, folder } of this.searches) {
      const options = { cwd: folder, env: this.env, timeoutMs: SEARCH_MS };
      const run = (words: string[]): Promise<RunResult | null> => runProgram(program, words, options).catch(() => null);
      const [written, careful] = [await run(args), await run(ours)];
      const isKnown = [written, careful].every((result) => result && !result.timedOut && !result.cut);
      if (!isKnown || written!.out !== careful!.out) return true;
    }
    return false;
  }

  /** What its programs get from each other, or with a whole folder. */
  async passesSecretsOn(parts: readonly (string | null)[]): Promise<boolean> {
    const { commands, folders, env, sight } = this;
    const judge = (command: ShellCommand, folder: string): Promise<string | null> =>
      new LineJudge([command], { ...sight, workDir: folder }).part(0);
    return sight.platform !== 'win32' && passesSecretsOn({ commands, parts, folders, env, sight, judge });
  }

  /** What follows a change of folder only runs when that has worked: nothing was judged for the old one. */
  join(parts: readonly (string | null)[]): string {
    const { commands, changes, shell } = this;
    return parts.reduceRight<string>((rest, part, at) => {
      if (!rest) return part!;
      return changes.has(at) ? `${part} && ${shell.group(rest)}` : `${part} ${commands[at]!.end} ${rest}`;
    }, '');
  }

  private hide(): null {
    this.hidden = true;
    return null;
  }

  private async settle(words: readonly ShellWord[], folder: string): Promise<ShellWord[] | null> {
    const settled: ShellWord[] = [];
    for (const written of words) {
      const word = withoutVariables(written, { homeDir: this.sight.homeDir, folder });
      if (!word) return null;
      const names = hasWildcard(word) ? await filesFitting(word, folder) : [word.text];
      const isClear = names && (!written.redirect || names.length === 1);
      // A file may be named like an option.
      if (!isClear || (hasWildcard(word) && names.some((name) => name.startsWith('-') && name !== word.text)))
        return null;
      settled.push(...names.map((text) => ({ ...word, text })));
      if (settled.length > MAX_NAMES) return null;
    }
    return settled;
  }

  private async wordsOf({ name, args }: Program, folder: string, at: number): Promise<string[] | null> {
    const { platform } = this.sight;
    const call = this.shell.readers.get(name)?.(args, { platform, isPipedInto: this.commands[at - 1]?.end === '|' });
    if (!call) return null;
    if (await isAnyHidden(call.files, folder, this.sight, call.onlyNames)) return this.hide();
    for (const file of call.files) {
      const doubt = await this.doubtAbout(file, call, folder);
      if (doubt) return doubt === 'hides' ? this.hide() : null;
    }
    return call.argsWithout ? this.wordsOfSearch(name, call, folder) : call.args;
  }

  private async wordsOfSearch(program: string, call: ReadingCall, folder: string): Promise<string[] | null> {
    const secrets: Secret[] = [];
    for (const file of call.searches ? call.files : []) {
      const place = await placeOf(file, folder, this.sight);
      const found = place && (await secretsBelow(place, call.searches === 'links', this.env, this.sight));
      if (!found) return this.hide();
      secrets.push(...found);
    }
    const ours = call.argsWithout!(secrets);
    if (secrets.length > 0) this.searches.push({ program, args: call.args, ours, folder });
    return ours;
  }

  private async doubtAbout(file: string, call: ReadingCall, folder: string): Promise<Doubt | null> {
    if (this.shell.nullDevice.test(file)) return null;
    const place = await placeOf(file, folder, this.sight);
    const found = place && (await stat(place).catch(() => null));
    if (!found) return call.mustExist && file.startsWith('/') ? 'asks' : null;
    if (found.isDirectory()) {
      const search = { followsLinks: call.searches === 'links' };
      return call.searches && (await hidesBelow(place, search, this.sight)) ? 'hides' : null;
    }
    // What is read from a pipe is gone for everybody else.
    return found.isFile() || call.onlyNames ? null : 'asks';
  }

  private async gitWords(words: readonly string[], start: string): Promise<string[] | null> {
    const call = parseGitCall(words);
    if (!call) return null;
    let folder: string | null = await placeOf('.', start, this.sight);
    for (const next of call.folders) {
      if (folder === null || (await isAnyHidden([next], folder, this.sight, true))) return this.hide();
      folder = await placeOf(next, folder, this.sight);
    }
    // Each is asked about in advance.
    if (folder === null || ++this.gitCalls > MAX_GIT_CALLS) return this.hide();
    const repository = this.repositories.get(folder) ?? new Repository(folder, this.env, this.sight);
    this.repositories.set(folder, repository);
    const args = await repository.complete(call);
    if (args === 'hides') return this.hide();
    return args === 'asks' ? null : ['--no-pager', ...(call.folders.length > 0 ? ['-C', folder] : []), ...args];
  }

  private async changeFolder(target: string, { redirects, inputs }: Program, at: number): Promise<string | null> {
    // There it only tells the folder.
    if (!target && this.sight.platform === 'win32') return `cd${redirects}`;
    this.folder = resolve(this.folder, target || this.sight.homeDir);
    if (await isAnyHidden([this.folder], '/', this.sight, true)) return this.hide();
    // Without its input it would stay where it is.
    if (inputs.length > 0 || !this.isReached(at)) return null;
    this.changes.add(at);
    return `${this.shell.changeFolder} ${this.shell.quoted(this.folder)}${redirects}`;
  }

  /** Whether a change of folder runs before all that follows it, or else nothing of that does. */
  private isReached(at: number): boolean {
    const { commands, changes, shell } = this;
    const before = commands[at - 1]?.end ?? shell.next;
    if (before.startsWith('|') || commands[at]!.end === '|') return false;
    const isSure = before === shell.next || (before === '&&' && changes.has(at - 1));
    return isSure || commands.slice(at, -1).every(({ end }) => /^(?:&&|\|)$/.test(end));
  }
}
