import { statSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { statsAt } from '../../../../base/files/main/entry-kind';
import { secretIn } from '../../shared/secret-files';
import type { Redirect, ShellWord } from '../commands/steps';
import { keepsLogin } from '../login-files';
import type { LeftOut, ReadingCall } from './call';
import { isLeftOut, isNewNpm, readingEnvironment, type SearchPath, searchPath } from './environment';
import { parseGitCall } from './git-commands';
import { folderGiven, type JoinedCommand, type Program, programOf, type Shell, shellOf } from './line-parts';
import { type Doubt, Repository } from './repository';
import { hiddenBelow, isAnyHidden, isFolder, isNullDevice, placeOf, type Sight, UNREADABLE } from './sight';
import { filesFitting, hasWildcard, MAX_NAMES } from './wildcards';
import { withoutVariables } from './words';

/** Programs that the shell doesn't look for. */
const BUILT_IN = /^(?:echo|printf|pwd|test|\[|true|false)$/;

/** What comes to light while a line is judged. */
export class Findings {
  /** It shows something that the agent mustn't see. */
  hidden = false;
  readonly repositories = new Map<string, Repository>();
  readonly path: SearchPath;
  readonly env: NodeJS.ProcessEnv;

  /** `isAsWritten`: the line runs as it stands, so that its searches leave nothing out. */
  constructor(
    readonly sight: Sight,
    readonly isAsWritten = false,
  ) {
    this.path = searchPath(sight.env, sight.workDir, sight.platform);
    this.env = readingEnvironment(sight.env, this.path, sight.platform);
  }
}

/** Tells whether commands only read what the agent may see, and how they run then. */
export class LineJudge {
  /** Where in the line the folder surely changes. */
  private readonly changes = new Set<number>();
  private readonly sight: Sight;
  private readonly shell: Shell;

  constructor(
    private readonly commands: readonly JoinedCommand[],
    /** As the shell calls it. */
    private folder: string,
    private readonly findings: Findings,
  ) {
    this.sight = findings.sight;
    this.shell = shellOf(this.sight.platform);
  }

  /** The line as it may run; null when it could do more than read. */
  line(): string | null {
    const parts: string[] = [];
    for (const at of this.commands.keys()) {
      const part = this.command(at);
      if (part === null) return null;
      parts.push(part);
    }
    return this.join(parts);
  }

  private command(at: number): string | null {
    const { folder, sight } = this;
    const command = this.commands[at]!;
    const words = this.settle(command.words);
    const redirects = this.settleTargets(command.redirects);
    const program = words && redirects && programOf(words, redirects, this.shell);
    if (!program) return null;
    const { name, start, inputs, inQuotes } = program;
    const target = folderGiven(program, this.shell);
    if (target !== null) return this.changeFolder(target, program, at);
    if (isAnyHidden(inputs, folder, sight)) return this.hide();
    if (inputs.some((file) => this.doubtAbout(file, { args: [], files: [] }))) return null;
    const args = name === 'git' ? this.gitWords(program.args) : this.wordsOf(program, at);
    if (!args) return null;
    if (!BUILT_IN.test(name) && isLeftOut(name, this.findings.path, sight.workDir)) return null;
    if (name === 'npm' && /^\w/.test(args[0] ?? '') && !isNewNpm(this.findings.path)) return null;
    const quoted = args.map((word) => this.shell.quoted(word, inQuotes.has(word)));
    return [...this.variablesFor(name, args), start, ...quoted].join(' ') + program.redirects;
  }

  /** Who asks for git's settings wants those of the user, not ours. */
  private variablesFor(program: string, args: readonly string[]): string[] {
    const command = args[1] === '-C' ? args[3] : args[1];
    const tellsSettings = program === 'git' && command === 'config' && this.sight.platform !== 'win32';
    return tellsSettings ? ['GIT_CONFIG_COUNT=0'] : [];
  }

  /** What follows a change of folder only runs when that has worked: nothing was judged for the old one. */
  private join(parts: readonly string[]): string {
    const { commands, changes, shell } = this;
    return parts.reduceRight<string>((rest, part, at) => {
      if (!rest) return part;
      return changes.has(at) ? `${part} && ${shell.group(rest)}` : `${part} ${commands[at]!.end} ${rest}`;
    }, '');
  }

  private hide(): null {
    this.findings.hidden = true;
    return null;
  }

  /** What the shell makes of the words. */
  private settle(words: readonly ShellWord[]): ShellWord[] | null {
    const settled: ShellWord[] = [];
    for (const written of words) {
      const word = withoutVariables(written, { homeDir: this.sight.homeDir, folder: this.folder });
      const names = word && (hasWildcard(word) ? filesFitting(word, this.folder) : [word.text]);
      // A file may be named like an option.
      const isWritten = (name: string): boolean => name === word?.text && written.text.startsWith('-');
      if (!names?.every((name) => !name.startsWith('-') || isWritten(name))) return null;
      settled.push(...names.map((text) => ({ ...word!, text })));
      if (settled.length > MAX_NAMES) return null;
    }
    return settled;
  }

  private settleTargets(redirects: readonly Redirect[]): Redirect[] | null {
    const settled: Redirect[] = [];
    for (const { sign, ...word } of redirects) {
      const [target, ...others] = this.settle([word]) ?? [];
      if (!target || others.length > 0) return null;
      settled.push({ ...target, sign });
    }
    return settled;
  }

  private wordsOf({ name, args }: Program, at: number): string[] | null {
    const { folder, sight } = this;
    const isPipedInto = this.commands[at - 1]?.end === '|';
    const call = this.shell.readers.get(name)?.(args, { platform: sight.platform, isPipedInto });
    if (!call) return null;
    if (isAnyHidden(call.files, folder, sight, call.onlyNames)) return this.hide();
    if (call.files.some((file) => this.doubtAbout(file, call))) return null;
    const leftOut = call.searches ? this.leftOutOf(call) : [];
    if (!leftOut || (leftOut.length > 0 && this.findings.isAsWritten)) return this.hide();
    return call.argsWithout?.(leftOut) ?? call.args;
  }

  /** What a search mustn't show, by names that it can leave out; null where there is more. */
  private leftOutOf({ files, searches }: ReadingCall): LeftOut[] | null {
    const leftOut = new Map<string, LeftOut>();
    for (const file of files) {
      const place = placeOf(file, this.folder, this.sight)!;
      if (!isFolder(place)) continue;
      for (const path of hiddenBelow(place, { followsLinks: searches === 'links' }, this.sight)) {
        const isSecret = secretIn(path, this.sight.platform)?.secrecy === 'refused' || keepsLogin(path);
        if (!isSecret || path.includes(UNREADABLE)) return null;
        leftOut.set(basename(path), { name: basename(path), isFolder: isFolder(path) });
      }
    }
    return [...leftOut.values()];
  }

  /** Whether a file may be something else, or gone for everybody else once it is read. */
  private doubtAbout(file: string, { mustExist, onlyNames }: ReadingCall): boolean {
    const { folder, sight } = this;
    if (isNullDevice(file, sight.platform)) return false;
    const place = placeOf(file, folder, sight);
    const found = place && statsAt(place, statSync);
    if (!found) return mustExist === true && file.startsWith('/');
    return !found.isFile() && !found.isDirectory() && !onlyNames;
  }

  private gitWords(words: readonly string[]): string[] | null {
    const { findings, sight } = this;
    const call = parseGitCall(words);
    if (!call) return null;
    let folder: string | null = placeOf('.', this.folder, sight);
    for (const next of call.folders) {
      if (folder === null || isAnyHidden([next], folder, sight, true)) return this.hide();
      folder = placeOf(next, folder, sight);
    }
    if (folder === null) return this.hide();
    const repository = findings.repositories.get(folder) ?? new Repository(folder, findings.env, sight);
    findings.repositories.set(folder, repository);
    const args = repository.complete(call);
    if (!isDoubt(args)) return ['--no-pager', ...(call.folders.length > 0 ? ['-C', folder] : []), ...args];
    return args === 'hides' ? this.hide() : null;
  }

  private changeFolder(target: string, { redirects, inputs }: Program, at: number): string | null {
    // There it only tells the folder.
    if (!target && this.sight.platform === 'win32') return `cd${redirects}`;
    this.folder = resolve(this.folder, target || this.sight.homeDir);
    if (isAnyHidden([this.folder], '/', this.sight, true)) return this.hide();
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

const isDoubt = (args: string[] | Doubt): args is Doubt => typeof args === 'string';
