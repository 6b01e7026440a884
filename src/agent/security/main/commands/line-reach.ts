import { existsSync, statSync } from 'node:fs';
import { resolve, win32 } from 'node:path';
import { statsAt } from '../../../../base/files/main/entry-kind';
import { isPathInside } from '../../../../base/files/main/paths';
import type { TargetPath } from '../../../tools/main/target-paths';
import type { Refusal } from '../../../tools/shell/main/command-refusal';
import { type FileOperation, namesWithin } from '../../shared/command-paths';
import { type CommandWithin, commandsWithin } from '../../shared/commands-within';
import { MOVING, nameSet } from '../../shared/program-words';
import { hasOwnScript } from '../../shared/red-lines';
import { secretIn } from '../../shared/secret-files';
import { isOpen } from '../../shared/settled-line';
import { isWritten, type ShellWord } from '../../shared/shell-line';
import { EXECUTES, STARTERS, type StartedProgram } from '../../shared/started-programs';
import { type FileRights, type RuleAnswer, withOrigin } from '../file-rights';
import { keepsLogin } from '../login-files';
import { Findings, LineJudge } from '../reading/line-judge';
import { shellOf } from '../reading/line-parts';
import { hiddenBelow, isFolder, isNullDevice, type Sight } from '../reading/sight';
import { filesFitting, hasWildcard } from '../reading/wildcards';
import { withoutVariables } from '../reading/words';
import { matchesGlob } from '../rules/patterns';
import { fileRefusal, hostRefusal } from '../rules/refusals';
import { type Visit, visitOf } from './hosts';
import { isPlainScript } from './plain-script';
import {
  CHANGES_NAMED,
  getsList,
  ONLY_SHOWS,
  PASSES_ON,
  type Reach,
  reachOf,
  startedBy,
  withoutDeeds,
} from './working-programs';

const READS: readonly FileOperation[] = ['read'];
/** What is moved is read where it comes from. */
const MOVES: readonly FileOperation[] = ['read', 'delete'];
const ALL: readonly FileOperation[] = ['read', 'write', 'delete'];
/** What they say names no file. Whoever gets it from them is asked about. */
const PRINTS = nameSet('echo printf');
/** What only the shell can tell: variables and substitutions, sets of words, and other people's folders. */
const UNCLEAR = /[$`]|\{\}|\{.*(?:,|\.\.).*\}|^~(?!\/|$)/;

/** Which names a program gets besides its words: none, those that a search finds, or nobody can tell. */
type Names = 'none' | 'anywhere' | StartedProgram;

interface Place {
  folder: string;
  names: Names;
  /** What the line itself holds for it to read. */
  texts: readonly string[];
}

/** What lies on other machines. */
const ADDRESS = /^(?!file:)[a-z][a-z\d+.-]+:\/\//i;

/** A file that a command names as its target. */
export interface ChangedPath extends TargetPath {
  /** Maybe it is only read. */
  isGuess: boolean;
}

/**
 * What a line that does more than read could show, change or pass on. Whatever isn't understood counts as doing so with all
 * that it could reach.
 */
export class LineReach {
  /** Something is shown that the agent mustn't see, or could be. */
  hides = false;
  /** By a rule about a file or a host that the line names. */
  refusal: Refusal | null = null;
  /** What the user's rules say about the files and hosts that it names. */
  readonly answers: RuleAnswer[] = [];
  private readonly findings: Findings;
  private readonly searched = new Map<string, boolean>();

  constructor(
    private readonly rights: FileRights,
    private readonly sight: Sight,
  ) {
    this.findings = new Findings(sight, true);
  }

  judge(line: string, changed: readonly ChangedPath[]): this {
    const commands = commandsWithin(line, this.sight.platform, this.sight.env, this.sight.workDir);
    if (!commands) this.hides = true;
    for (const { path, operation, isGuess } of changed) {
      this.ask(path, [operation], !isGuess);
      if (!isGuess && isFolder(path)) this.hides ||= this.holdsForbidden(path);
    }
    for (const [at, command] of (commands ?? []).entries()) this.command(command, commands![at - 1]);
    return this;
  }

  private command({ command, started, folders, isAnywhere }: CommandWithin, before?: CommandWithin): void {
    const inputs = command.words.filter(({ redirect = '' }) => /^\d*<>?$/.test(redirect));
    const texts = command.words.flatMap(({ text, document, redirect }) => document ?? (redirect === '<<<' ? text : []));
    for (const folder of folders.map((path) => this.rights.guard.resolveCommandPath(path))) {
      if (folder === null) continue;
      for (const input of inputs) this.named(input, folder, READS, 'given');
      let names: Names = isAnywhere ? 'anywhere' : 'none';
      for (const program of started) {
        this.program(program, { folder, names, texts });
        if (/^(?:find|fd|xargs|parallel)$/.test(program.name)) names = namesFrom(program, before);
        if (changesFolder(program)) names = 'anywhere';
      }
    }
  }

  private program(program: StartedProgram, place: Place): void {
    const { name } = program;
    const { folder, names, texts } = place;
    if (PRINTS.has(name)) return;
    const inner = startedBy(program, this.isReader);
    if (inner) this.program(inner, changesFolder(program) ? { ...place, names: 'anywhere' } : place);

    const words = program.words.filter(({ text }) => !isMark(text, names));
    const written = words.map(({ text }) => text);
    const reach = reachOf(name, written, this.isOwn(program, folder));
    const isOpened = reach === 'given' || reach === 'around';
    const isUnclear = names === 'anywhere' || getsList(name, written) || words.some((word) => this.isOpen(word));
    const onlyReads = this.onlyReads(program, reach);
    if (typeof names === 'object' && isOpened) this.found(names, folder, onlyReads);
    else if (names !== 'none') this.hides ||= this.holdsForbidden(folder);
    if (reach === 'around' && this.isReader(name)) {
      this.reader(program, words, isUnclear, folder);
      if (!onlyReads) for (const word of words) this.named(word, folder, ALL, 'names');
      return;
    }

    this.visits(visitOf(name, written, isUnclear));
    const scripts = hasOwnScript(program) ? [...scriptsAmong(written), ...texts] : [];
    // A script without a name comes out of another program.
    this.hides ||= (isUnclear && PASSES_ON.has(name)) || (/^(?:source|\.)$/.test(name) && words.length === 0);
    const looksAround = reach === 'around' || (isOpened && isUnclear) || !scripts.every(isPlainScript);
    if (looksAround && !STARTERS.has(name)) this.hides ||= this.holdsHidden(folder);
    this.words(program, words, folder, reach, onlyReads);
    // Texts for a program may be in a language of its own.
    const languages = reach === 'names' ? [] : [...written.filter((text) => /\s/.test(text)), ...scripts];
    for (const text of languages.flatMap((language) => language.split(/[\s'"`(){},;:=+<>|&]+/))) {
      // A "*" alone means all columns, or a product.
      const isPattern = /\w/.test(text) && /[*?[]/.test(text);
      for (const name of isPattern ? (filesFitting({ text, live: text }, folder) ?? ['.']) : [text])
        this.file(name, folder, ALL, reach, false);
    }
  }

  /** Whether it changes nothing but what is known by itself. */
  private onlyReads({ name, words }: StartedProgram, reach: Reach): boolean {
    if (name === 'git') return false;
    if (reach === 'around' && this.isReader(name))
      return name === 'tail' || withoutDeeds(name, words).length === words.length;
    return ONLY_SHOWS.has(name) || (reach === 'names' && !CHANGES_NAMED.has(name));
  }

  private words(
    { name }: StartedProgram,
    words: readonly ShellWord[],
    folder: string,
    reach: Reach,
    onlyReads: boolean,
  ): void {
    const operations = onlyReads ? READS : MOVING.has(name) ? MOVES : ALL;
    let place = folder;
    for (const [at, word] of words.entries()) {
      this.named(word, place, operations, reach);
      if (name === 'tar' && /^(?:-C|--directory)$/.test(words[at - 1]?.text ?? '')) place = resolve(place, word.text);
    }
  }

  private readonly isReader = (name: string): boolean =>
    name === 'git' || shellOf(this.sight.platform).readers.has(name);

  private isOpen(word: ShellWord): boolean {
    const { platform } = this.sight;
    return UNCLEAR.test(word.live) || (platform === 'win32' && isOpen(word, platform));
  }

  /** Whether a program belongs to the workspace. */
  private isOwn({ program: { text } }: StartedProgram, folder: string): boolean {
    const path = resolve(folder, text);
    // To Windows, those of the folder need no path.
    const isPath = /[\\/]/.test(text) || (this.sight.platform === 'win32' && existsSync(path));
    return isPath && isPathInside(path, this.sight.workDir);
  }

  /** All that a search finds is opened, also behind links. */
  private found({ words }: StartedProgram, folder: string, onlyReads: boolean): void {
    const texts = words.map(({ text }) => text).filter((text) => !/^-[HLPE]$/.test(text));
    const end = texts.findIndex((text) => /^[-(!]/.test(text));
    const starts = texts.slice(0, end < 0 ? texts.length : end).map((text) => resolve(folder, text));
    for (const start of starts.length > 0 ? starts : [folder])
      this.hides ||= this.holdsHidden(start) || (!onlyReads && this.holdsForbidden(start));
  }

  /** A program that may only read: then it is known what. */
  private reader({ name }: StartedProgram, words: readonly ShellWord[], isUnclear: boolean, folder: string): void {
    const plain = { words: [{ text: name, live: name }, ...withoutDeeds(name, words)], end: '', depth: 0 };
    const isPattern = this.sight.platform === 'win32' && words.some(({ text }) => /[*?]/.test(text));
    const reads = isPattern
      ? this.readsByPattern(name, words, folder)
      : new LineJudge([plain], folder, this.findings).line() !== null;
    if (reads && !isUnclear) return;
    this.hides = true;
    for (const word of words) this.named(word, folder, READS, 'names');
  }

  private readsByPattern(name: string, words: readonly ShellWord[], folder: string): boolean {
    const texts = words.map(({ text }) => text).filter((text) => !/^\/s$/i.test(text));
    const call = shellOf('win32').readers.get(name)?.(texts, { platform: 'win32', isPipedInto: false });
    return call?.files.every((file) => !this.fitsHidden(file, folder)) ?? false;
  }

  /** To programs of Windows, "*" also means names that begin with a dot, and many look for them in all folders below. */
  private fitsHidden(path: string, folder: string): boolean {
    const pattern = win32.basename(path).replace(/\.\*$/, '*');
    const hidden = [...hiddenBelow(resolve(folder, win32.dirname(path)), {}, this.sight)];
    return hidden.some((found) => matchesGlob(pattern, win32.basename(found), true));
  }

  private named(word: ShellWord, folder: string, operations: readonly FileOperation[], reach: Reach): void {
    const { platform, homeDir } = this.sight;
    if (isWritten(word) || isNullDevice(word.text, platform) || ADDRESS.test(word.text)) return;
    this.file(word.text, folder, operations, reach, true);
    const isPattern = hasWildcard(word);
    if (isPattern && platform === 'win32' && reach !== 'names') this.hides ||= this.fitsHidden(word.text, folder);
    const whole = isPattern && platform !== 'win32' && withoutVariables(word, { homeDir, folder });
    const fitting = whole ? (filesFitting(whole, folder) ?? ['.']) : [];
    for (const text of [...fitting, ...namesWithin(word).map((name) => name.text)])
      this.file(text, folder, operations, reach, false);
  }

  /** `isWhole`: it is surely this file that is meant. */
  private file(
    name: string,
    folder: string,
    operations: readonly FileOperation[],
    reach: Reach,
    isWhole: boolean,
  ): void {
    if (name === '' || name.startsWith('-')) return;
    const isAbsolute = /^(?:[/\\~%]|[a-z]:)/i.test(name);
    const path = this.rights.guard.resolveCommandPath(isAbsolute ? name : `${folder}/${name}`);
    this.sight.msLeft();
    const { allowed, canonicalPath = null } = path === null ? {} : this.rights.check(path, 'read');
    // Nobody can tell what it is.
    if (path === null || canonicalPath === null) return;
    const isPlain = !/[\\/]/.test(name);
    const kind = statsAt(path, statSync);
    // A text may speak of a file.
    if (!kind && (/\s/.test(name) || (isPlain && secretIn(path) === null))) return;
    if (!allowed) this.hides ||= isPlain || secretIn(canonicalPath) !== null;
    if (kind?.isDirectory()) this.folder(canonicalPath, reach, operations);
    else if (reach !== 'names') this.hides ||= keepsLogin(path) || keepsLogin(canonicalPath);
    this.ask(canonicalPath, operations, isWhole);
  }

  /** `isSure`: one of these things happens to it. */
  private ask(path: string, operations: readonly FileOperation[], isSure: boolean): void {
    const answers = operations.map((operation) => this.rights.answerOn(path, operation));
    if (isSure && answers.every((answer) => answer?.action === 'deny'))
      this.refusal ??= fileRefusal(path, operations[0]!, answers[0]!);
    this.answers.push(...answers.flatMap((answer) => answer ?? []));
  }

  private visits({ hosts, unread }: Visit): void {
    const { rules } = this.rights;
    if (!rules) return;
    const hostRules = rules.getData().network.rules;
    // One that can't be read may be any of those that a rule is about.
    const restricting = hostRules.find(({ enabled, action }) => enabled && action !== 'allow');
    if (unread === 'given' && restricting) this.answers.push({ action: 'ask', isPreset: false });
    for (const host of unread ? [...hosts, '*'] : hosts) {
      const verdict = rules.evaluateNetwork(host);
      if (verdict?.action === 'deny' && host !== '*') this.refusal ??= hostRefusal('bash', host, verdict);
      if (verdict) this.answers.push(withOrigin(verdict, rules, 'network'));
    }
  }

  private folder(path: string, reach: Reach, operations: readonly FileOperation[]): void {
    if (reach === 'names') return;
    const isLeftAlone = reach === 'along' && isPathInside(path, this.sight.workDir);
    this.hides ||= (!isLeftAlone && this.holdsHidden(path)) || (operations !== READS && this.holdsForbidden(path));
  }

  private holdsHidden(folder: string): boolean {
    const known = this.searched.get(folder);
    if (known !== undefined) return known;
    const isHidden = !hiddenBelow(folder, { followsLinks: true }, this.sight).next().done;
    this.searched.set(folder, isHidden);
    return isHidden;
  }

  /** Whether one of the user's own rules is about something in it. */
  private holdsForbidden(folder: string): boolean {
    const isHiddenEntry = (path: string): boolean => this.rights.isForbidden(path, ALL, true);
    const sight = { ...this.sight, isHiddenEntry, msLeft: () => this.sight.msLeft() };
    return this.rights.hasOwnRestrictions && !hiddenBelow(folder, {}, sight).next().done;
  }
}

function namesFrom(program: StartedProgram, before?: CommandWithin): Names {
  const texts = program.words.map(({ text }) => text);
  if (program.name === 'find')
    return texts.some((text) => /^-(?:f?printf|files0-from|execdir|okdir)$/.test(text)) ? 'anywhere' : program;
  const isPlain = texts.every((text) => /^(?:-[0rt]+|-[nPL]?\d*|\d+|-I(?:\{\})?|\{\})$/.test(text));
  const search = before?.command.end === '|' ? before.started.find(({ name }) => name === 'find') : undefined;
  return program.name === 'xargs' && isPlain && search ? namesFrom(search) : 'anywhere';
}

/** Words that the program doesn't get. Alone, "{}" stands for the names that a search gives. */
const isMark = (text: string, names: Names): boolean =>
  EXECUTES.test(text) || (typeof names === 'object' && /^(?:\{\}|[;+])$/.test(text));

/** The texts behind options such as "-c", and those that are stuck to one. */
const scriptsAmong = (texts: readonly string[]): string[] =>
  texts.filter(
    (text, at) => /^(?:-[a-zA-Z]*[ceEpr]|(?:--)?eval)$/.test(texts[at - 1] ?? '') || /^-\w*[ceE].*[\s('"$<]/.test(text),
  );

/** Whether a program that starts another one has it run in another folder. */
const changesFolder = ({ name, words }: StartedProgram): boolean =>
  name !== 'tar' &&
  words.some(({ text }) => /^(?:-C|--(?:chdir|directory|cwd|prefix|working-directory)(?:=.*)?)$/.test(text));
