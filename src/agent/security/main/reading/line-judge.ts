import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { Secret } from '../../shared/secret-files';
import type { ShellCommand, ShellWord } from '../../shared/shell-line';
import type { ReadingCall } from './call';
import { isLeftOut, readingEnvironment, type SearchPath, searchPath } from './environment';
import { parseGitCall } from './git-commands';
import { folderGiven, type Program, programOf, type Shell, shellOf } from './line-parts';
import { passesSecretsOn } from './passed-on';
import { type Doubt, Repository } from './repository';
import { hidesBelow, isAnyHidden, placeOf, type Sight, secretsBelow } from './sight';
import { type Loop, type Step, stepsOf } from './steps';
import { wholeAnswer } from './whole-answer';
import { filesFitting, hasWildcard, MAX_NAMES } from './wildcards';
import { partsOfValue, STATUS, substitutionsIn, withoutVariables, wordsPrinted } from './words';

const MAX_GIT_CALLS = 20;
/** In all loops of a line. */
const MAX_JUDGED = 5000;
const MAX_OUTPUTS = 200;
const OUTPUT_MS = 5000;
const SEARCH_MS = 10_000;
/** A shell takes no longer one as a word of its own. */
export const MAX_LINE = 100_000; // bytes
/** For what would run for each of no words. */
const NOTHING = 'true';
/** Programs that the shell doesn't look for. */
const BUILT_IN = /^(?:echo|printf|pwd|test|\[|true|false)$/;

/** What comes to light while a line is judged, with all lines in it. */
export class Findings {
  /** It shows something that the agent mustn't see. */
  hidden = false;
  /** Those that lie near secrets: their words as written, and `ours`, which leave the secrets out. */
  readonly searches: { program: string; args: string[]; ours: string[]; folder: string }[] = [];
  commands = 0;
  gitCalls = 0;
  outputs = 0;
  readonly repositories = new Map<string, Repository>();
  readonly path: SearchPath;
  readonly env: NodeJS.ProcessEnv;

  constructor(readonly sight: Sight) {
    this.path = searchPath(sight.env, sight.workDir, sight.platform);
    this.env = readingEnvironment(sight.env, this.path, sight.platform);
  }
}

export class LineJudge {
  /** Where each command works. */
  private readonly folders: string[] = [];
  /** Where in the line the folder surely changes. */
  private readonly changes = new Set<number>();
  private readonly sight: Sight;
  private readonly shell: Shell;

  constructor(
    private readonly steps: readonly Step[],
    /** As the shell calls it. */
    private folder: string,
    private readonly findings: Findings,
    /** Those of the loops around. */
    private readonly variables: ReadonlyMap<string, string> = new Map(),
  ) {
    this.sight = findings.sight;
    this.shell = shellOf(this.sight.platform);
  }

  /** The line as it may run; null when it could do more than read. */
  async line(): Promise<string | null> {
    const parts = await this.parts();
    return parts.includes(null) ? null : this.join(parts);
  }

  /** Whether a line that does more than read shows secrets: it runs as it was written, and leaves nothing out. */
  async showsSecrets(): Promise<boolean> {
    const parts = await this.parts();
    return this.findings.hidden || (await this.findsMore()) || this.passesSecretsOn(parts);
  }

  private async parts(): Promise<(string | null)[]> {
    const parts: (string | null)[] = [];
    for (const at of this.steps.keys()) {
      this.folders.push(this.folder);
      parts.push(await this.part(at));
    }
    return parts;
  }

  /** Whether the searches show more when they run as they were written. */
  private async findsMore(): Promise<boolean> {
    for (const { program, args, ours, folder } of this.findings.searches) {
      const options = { cwd: folder, env: this.findings.env, timeoutMs: SEARCH_MS };
      const written = await wholeAnswer(program, args, options);
      const careful = await wholeAnswer(program, ours, options);
      if (!written || !careful || written.out !== careful.out) return true;
    }
    return false;
  }

  /** What its programs get from each other, or with a whole folder. */
  private async passesSecretsOn(parts: readonly (string | null)[]): Promise<boolean> {
    const { steps: commands, folders, sight } = this;
    const judge = (command: ShellCommand, folder: string): Promise<string | null> =>
      new LineJudge([command], folder, new Findings(sight)).line();
    const { env } = this.findings;
    return passesSecretsOn({ commands, parts, folders, env, sight, judge });
  }

  private async part(at: number): Promise<string | null> {
    const { words, source, loop } = this.steps[at]!;
    if (++this.findings.commands > MAX_JUDGED) return null;
    const settled = await this.settle(words);
    const output = source ? await this.outputOf(source.steps) : '';
    const given = source && output !== null ? wordsPrinted(output, source.parted) : [];
    if (!settled || output === null || !given) return null;
    if (loop) return this.unrolled(loop, [...settled, ...given]);
    return source && given.length === 0 ? NOTHING : this.command([...settled, ...given], at);
  }

  /** What a loop does, without the loop. */
  private async unrolled({ variable, body }: Loop, values: readonly ShellWord[]): Promise<string | null> {
    const lines: string[] = [];
    let length = 0;
    for (const { text, redirect } of values) {
      const variables = new Map([...this.variables, [variable, text]]);
      const judge = new LineJudge(body, this.folder, this.findings, variables);
      const line = redirect || text.includes(STATUS) ? null : await judge.line();
      length += line?.length ?? 0;
      // Whether it comes back to this folder can't be told.
      if (line === null || length > MAX_LINE || judge.changes.size > 0) return null;
      lines.push(line);
    }
    return lines.length > 0 ? this.shell.group(lines.join('; ')) : NOTHING;
  }

  /** What commands print that run now: whoever gets it as words is judged by them, and runs with them. */
  private async outputOf(steps: readonly Step[]): Promise<string | null> {
    const { findings, folder, variables } = this;
    if (++findings.outputs > MAX_OUTPUTS) return null;
    const line = await new LineJudge(steps, folder, findings, variables).line();
    if (line === null || findings.hidden || Buffer.byteLength(line) > MAX_LINE) return null;
    const options = { cwd: folder, env: findings.env, timeoutMs: OUTPUT_MS, maxBytes: MAX_LINE };
    const result = await wholeAnswer('sh', ['-c', line], options);
    const isClear = result && !result.err && !result.out.includes('\uFFFD');
    // Waiting for the next ones is useless, too.
    if (!isClear) findings.outputs = MAX_OUTPUTS;
    return isClear ? result.out : null;
  }

  /** One command as it may run; null when it could do more than read. */
  private async command(words: readonly ShellWord[], at: number): Promise<string | null> {
    const { folder, sight } = this;
    const program = programOf(words, this.shell);
    if (!program) return null;
    const { name, start, redirects, inputs, inQuotes } = program;
    const target = folderGiven(program, this.shell);
    if (words.some(({ text, redirect }) => text.includes(STATUS) && (redirect || name !== 'echo'))) return null;
    if (target !== null) return this.changeFolder(target, program, at);
    if (await isAnyHidden(inputs, folder, sight)) return this.hide();
    for (const file of inputs) if (await this.doubtAbout(file, { args: [], files: [] }, folder)) return null;
    const args = name === 'git' ? await this.gitWords(program.args, folder) : await this.wordsOf(program, folder, at);
    if (!args) return null;
    if (!BUILT_IN.test(name) && (await isLeftOut(name, this.findings.path, sight.workDir))) return null;
    const quoted = args.map((word) => this.shell.quoted(word, inQuotes.has(word)));
    return [...this.variablesFor(name, args), start, ...quoted].join(' ') + redirects;
  }

  /** Who asks for git's settings wants those of the user, not ours. */
  private variablesFor(program: string, args: readonly string[]): string[] {
    const command = args[1] === '-C' ? args[3] : args[1];
    const tellsSettings = program === 'git' && command === 'config' && this.sight.platform !== 'win32';
    return tellsSettings ? ['GIT_CONFIG_COUNT=0'] : [];
  }

  /** What follows a change of folder only runs when that has worked: nothing was judged for the old one. */
  private join(parts: readonly (string | null)[]): string {
    const { steps, changes, shell } = this;
    return parts.reduceRight<string>((rest, part, at) => {
      if (!rest) return part!;
      return changes.has(at) ? `${part} && ${shell.group(rest)}` : `${part} ${steps[at]!.end} ${rest}`;
    }, '');
  }

  private hide(): null {
    this.findings.hidden = true;
    return null;
  }

  private async settle(words: readonly ShellWord[]): Promise<ShellWord[] | null> {
    const settled: ShellWord[] = [];
    for (const written of words) {
      const found = await this.wordsFor(written);
      if (!found || (written.redirect && found.length !== 1)) return null;
      settled.push(...found);
      if (settled.length > MAX_NAMES) return null;
    }
    return settled;
  }

  /** What the shell makes of a word. */
  private async wordsFor(written: ShellWord): Promise<ShellWord[] | null> {
    const { folder } = this;
    const values = await this.valuesIn(written);
    const whole = values && withoutVariables(written, { homeDir: this.sight.homeDir, folder, values });
    const found: ShellWord[] = [];
    for (const word of whole ? partsOfValue(whole, written) : []) {
      const names = hasWildcard(word) ? await filesFitting(word, folder) : [word.text];
      // A file may be named like an option.
      const isWritten = (name: string): boolean => name === word.text && written.text.startsWith('-');
      if (!names?.every((name) => !name.startsWith('-') || isWritten(name))) return null;
      found.push(...names.map((text) => ({ ...word, text })));
    }
    return whole && found;
  }

  /** Of all that a word can hold. */
  private async valuesIn(word: ShellWord): Promise<ReadonlyMap<string, string> | null> {
    const values = new Map([...this.variables, ['$?', STATUS]]);
    for (const substitution of substitutionsIn(word)) {
      const steps = stepsOf(substitution.slice(2, -1), this.sight.platform);
      const output = steps && (await this.outputOf(steps));
      if (output === null || output.includes('\0')) return null;
      values.set(substitution, output.replace(/\n+$/, ''));
    }
    return values;
  }

  private async wordsOf({ name, args }: Program, folder: string, at: number): Promise<string[] | null> {
    const { platform } = this.sight;
    const call = this.shell.readers.get(name)?.(args, { platform, isPipedInto: this.steps[at - 1]?.end === '|' });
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
      const found = place && (await secretsBelow(place, call.searches === 'links', this.findings.env, this.sight));
      if (!found) return this.hide();
      secrets.push(...found);
    }
    const ours = call.argsWithout!(secrets);
    if (secrets.length > 0) this.findings.searches.push({ program, args: call.args, ours, folder });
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
    const { findings } = this;
    const call = parseGitCall(words);
    if (!call) return null;
    let folder: string | null = await placeOf('.', start, this.sight);
    for (const next of call.folders) {
      if (folder === null || (await isAnyHidden([next], folder, this.sight, true))) return this.hide();
      folder = await placeOf(next, folder, this.sight);
    }
    // Each is asked about in advance.
    const isTooMuch = ++findings.gitCalls > MAX_GIT_CALLS;
    if (isTooMuch && this.variables.size > 0) return null;
    if (folder === null || isTooMuch) return this.hide();
    const repository = findings.repositories.get(folder) ?? new Repository(folder, findings.env, this.sight);
    findings.repositories.set(folder, repository);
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
    const { steps, changes, shell } = this;
    const before = steps[at - 1]?.end ?? shell.next;
    if (before.startsWith('|') || steps[at]!.end === '|') return false;
    const isSure = before === shell.next || (before === '&&' && changes.has(at - 1));
    return isSure || steps.slice(at, -1).every(({ end }) => /^(?:&&|\|)$/.test(end));
  }
}
