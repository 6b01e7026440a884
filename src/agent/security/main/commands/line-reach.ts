import { existsSync, statSync } from 'node:fs';
import { resolve, win32 } from 'node:path';
import { statsAt } from '../../../../base/files/main/entry-kind';
import { isPathInside } from '../../../../base/files/main/paths';
import type { FileOperation } from '../../shared/path-denials';
import { secretIn } from '../../shared/secret-files';
import { type FileRights, type RuleAnswer, withOrigin } from '../file-rights';
import { keepsLogin } from '../login-files';
import { Findings, LineJudge } from '../reading/line-judge';
import { shellOf } from '../reading/line-parts';
import { hiddenBelow, isFolder, isNullDevice, type Sight } from '../reading/sight';
import { filesFitting, hasWildcard } from '../reading/wildcards';
import { withoutVariables } from '../reading/words';
import { matchesGlob } from '../rules/patterns';
import { fileRefusal, hostRefusal } from '../rules/refusals';
import type { TargetPath } from '../target-path';
import type { Call, Line } from './calls';
import type { Refusal } from './command-refusal';
import { namesWithin, startsOf } from './files-of';
import { type Visit, visitOf } from './hosts';
import { isPlainScript } from './plain-script';
import type { Opens, Row } from './programs/row';
import { UNKNOWN } from './programs/table';
import { plainWord, type ShellWord } from './steps';
import { isOpen } from './values';

const READS: readonly FileOperation[] = ['read'];
/** What is moved is read where it comes from. */
const MOVES: readonly FileOperation[] = ['read', 'delete'];
const ALL: readonly FileOperation[] = ['read', 'write', 'delete'];
/** What only the shell can tell: variables and substitutions, sets of words, and other people's folders. */
const UNCLEAR = /[$`]|\{\}|\{.*(?:,|\.\.).*\}|^~(?!\/|$)/;
/** What lies on other machines. */
const ADDRESS = /^(?!file:)[a-z][a-z\d+.-]+:\/\//i;
/** Lists of files, which programs open besides. */
const GIVES_LIST = /^(?:@|-@|-\w*T$|--(?:files-from|include-from|from-file|files0-from))/;
/** Signs that a search takes for itself, and the place of the names that it gives. */
const SEARCH_MARK = /^(?:-exec(?:dir)?|-ok(?:dir)?|--exec(?:-batch)?|\{\}|[;+])$/;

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
  private readonly known = new Set<string>();

  constructor(
    private readonly rights: FileRights,
    private readonly sight: Sight,
  ) {
    this.findings = new Findings(sight, true);
  }

  judge({ calls, isTooLong }: Line, changed: readonly ChangedPath[]): this {
    this.hides ||= isTooLong;
    for (const { path, operation, isGuess } of changed) {
      this.ask(path, [operation], !isGuess);
      if (!isGuess && isFolder(path)) this.hides ||= this.holdsForbidden(path);
    }
    for (const call of calls) {
      if (call.isElsewhere) continue;
      for (const folder of this.rights.guard.foldersOf(call.place))
        this.call(call, resolve(this.sight.workDir, folder));
    }
    return this;
  }

  private call(call: Call, folder: string): void {
    const { own, redirects, row, scripts } = call;
    for (const { sign, ...input } of redirects) if (/^\d*<>?$/.test(sign)) this.named(input, folder, READS, 'given');
    const opens = this.opensOf(call, folder);
    if (opens === 'nothing') return;

    const names = call.place.isLost ? 'anywhere' : call.names;
    const words = own.filter(({ text }) => !SEARCH_MARK.test(text));
    const getsList = row.passesOn === true && words.some(({ text }) => GIVES_LIST.test(text));
    const isUnclear = names === 'anywhere' || getsList || words.some((word) => this.isOpen(word));
    const isOpened = opens === 'given' || opens === 'around';
    const onlyReads = this.onlyReads(call, opens);
    if (names !== null && names !== 'anywhere' && isOpened) this.found(names, folder, onlyReads);
    else if (names !== null) this.hides ||= this.holdsForbidden(folder);
    if (opens === 'around' && this.isReader(call.name)) {
      this.reader(call, words, isUnclear, folder);
      if (!onlyReads) for (const word of words) this.named(word, folder, ALL, 'names');
      return;
    }

    this.visits(visitOf(call, isUnclear));
    const looksAround = opens === 'around' || (isOpened && isUnclear) || !scripts.every(isPlainScript);
    this.hides ||= (isUnclear && row.passesOn === true) || (looksAround && this.holdsHidden(folder));
    this.words(call, words, folder, opens, onlyReads);
    // Texts for a program may be in a language of its own.
    const texts = words.map(({ text }) => text).filter((text) => /\s/.test(text));
    const languages = opens === 'names' ? [] : [...texts, ...scripts];
    for (const text of languages.flatMap(row.hasLanguage ? withoutSigns : wordsOf)) {
      // A "*" alone means all columns, or a product.
      const isPattern = /\w/.test(text) && /[*?[]/.test(text);
      for (const name of isPattern ? (filesFitting(plainWord(text), folder) ?? ['.']) : [text])
        this.file(name, folder, ALL, opens, false);
    }
  }

  private opensOf(call: Call, folder: string): Opens {
    const { own, row } = call;
    if (own.length === 1 && /^--(?:version|help)$/.test(own[0]!.text)) return 'names';
    // What a program of the project does by itself isn't judged.
    if (row === UNKNOWN && (call.isOwn || this.isOfProject(call, folder))) return 'given';
    return typeof row.opens === 'function' ? row.opens(call) : (row.opens ?? 'around');
  }

  /** Whether it changes nothing but what is known by itself. */
  private onlyReads({ name, own, row }: Call, opens: Opens): boolean {
    if (name === 'git') return false;
    if (opens === 'around' && this.isReader(name))
      return name === 'tail' || withoutDeeds(own, row).length === own.length;
    return row.keeps === true || (opens === 'names' && row.does !== 'write' && !row.writes);
  }

  private words(
    { name, row }: Call,
    words: readonly ShellWord[],
    folder: string,
    opens: Opens,
    onlyReads: boolean,
  ): void {
    const operations = onlyReads ? READS : row.moves ? MOVES : ALL;
    let place = folder;
    for (const [at, word] of words.entries()) {
      this.named(word, place, operations, opens);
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
  private isOfProject({ program: { text } }: Call, folder: string): boolean {
    const path = resolve(folder, text);
    // To Windows, those of the folder need no path.
    const isPath = /[\\/]/.test(text) || (this.sight.platform === 'win32' && existsSync(path));
    return isPath && isPathInside(path, this.sight.workDir);
  }

  /** All that a search finds is opened, also behind links. */
  private found(search: Call, folder: string, onlyReads: boolean): void {
    const starts = startsOf(search).map((text) => resolve(folder, text));
    for (const start of starts.length > 0 ? starts : [folder])
      this.hides ||= this.holdsHidden(start) || (!onlyReads && this.holdsForbidden(start));
  }

  /** A program that may only read: then it is known what. */
  private reader({ name, row }: Call, words: readonly ShellWord[], isUnclear: boolean, folder: string): void {
    const plain = {
      type: 'command',
      words: [plainWord(name), ...withoutDeeds(words, row)],
      redirects: [],
      end: '',
    } as const;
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

  private named(word: ShellWord, folder: string, operations: readonly FileOperation[], opens: Opens): void {
    const { platform, homeDir } = this.sight;
    if (isNullDevice(word.text, platform) || ADDRESS.test(word.text) || word.output) return;
    this.file(word.text, folder, operations, opens, true);
    const isPattern = hasWildcard(word);
    const isShown = opens === 'given' || opens === 'around';
    if (isPattern && platform === 'win32' && isShown) this.hides ||= this.fitsHidden(word.text, folder);
    const whole = isPattern && platform !== 'win32' && withoutVariables(word, { homeDir, folder });
    const fitting = whole ? (filesFitting(whole, folder) ?? ['.']) : [];
    for (const text of [...fitting, ...namesWithin(word).map((name) => name.text)])
      this.file(text, folder, operations, opens, false);
  }

  /** `isWhole`: it is surely this file that is meant. */
  private file(
    name: string,
    folder: string,
    operations: readonly FileOperation[],
    opens: Opens,
    isWhole: boolean,
  ): void {
    if (name === '' || name.startsWith('-')) return;
    const isAbsolute = /^(?:[/\\~%]|[a-z]:)/i.test(name);
    const path = this.rights.guard.resolveCommandPath(isAbsolute ? name : `${folder}/${name}`);
    const key = [path, opens, isWhole, ...operations].join();
    if (this.known.has(key)) return;
    this.known.add(key);
    this.sight.msLeft();
    const { allowed, canonicalPath = null } = path === null ? {} : this.rights.check(path, 'read');
    // Nobody can tell what it is.
    if (path === null || canonicalPath === null) return;
    const isPlain = !/[\\/]/.test(name);
    const kind = statsAt(path, statSync);
    // A text may speak of a file.
    if (!kind && (/\s/.test(name) || (isPlain && secretIn(path) === null))) return;
    if (!allowed) this.hides ||= isPlain || secretIn(canonicalPath) !== null;
    if (kind?.isDirectory()) this.folder(canonicalPath, opens, operations);
    else if (opens !== 'names') this.hides ||= keepsLogin(path) || keepsLogin(canonicalPath);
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

  private folder(path: string, opens: Opens, operations: readonly FileOperation[]): void {
    if (opens === 'names') return;
    const isLeftAlone = opens === 'along' && isPathInside(path, this.sight.workDir);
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

const wordsOf = (language: string): string[] => language.split(/[\s'"`(){},;:=+<>|&]+/);

/** A text in quotes that is such a folder, or a command that ends with it: `listdir('/')`, `system("ls -R / > a")`. */
const TOP_FOLDER = /(['"`])(?:[^'"`]*\s)?(?:\/+|~)(?:\1|\s*[|;&>])/;
/** What stands between names is no folder. */
const BETWEEN_NAMES = /\.\w*(?:split|partition|strip|replace|with)\w*\(\s*(['"`])\/\1|(['"`])\/\2\.join\b/gi;

/** In code and prose, a "/" or "~" alone mostly divides, begins a remark or stands between two words. */
function withoutSigns(code: string): string[] {
  const namesTop = TOP_FOLDER.test(code.replace(BETWEEN_NAMES, ''));
  return wordsOf(code).filter((word) => namesTop || !/^(?:\/+|~)$/.test(word));
}

/** Without what writes, or goes on for ever: then it can be told what is read. */
function withoutDeeds(words: readonly ShellWord[], { deeds, inPlace }: Row): ShellWord[] {
  const isDeed = ({ text }: ShellWord): boolean => (deeds?.test(text) || inPlace?.test(text)) ?? false;
  return words.filter((word, at) => {
    const before = words[at - 1];
    // The file that is written stands behind it; to macOS, so does an ending for the old one.
    const isValue = before !== undefined && isDeed(before) && (before.text === '-o' || word.text === '');
    return !isDeed(word) && !isValue;
  });
}
