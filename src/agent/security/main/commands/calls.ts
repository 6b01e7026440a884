import { normalizeProgramName } from '../../shared/command-safety';
import { normalizeForMatch } from '../../shared/match-text';
import { parsedLine } from './parsed-line';
import { either, goTo, type Place, stayIn } from './places';
import { placeOfAction } from './programs/options';
import type { Row } from './programs/row';
import type { FileRun, Run } from './programs/runs';
import { rowOf, TASK, UNKNOWN } from './programs/table';
import type { Redirect, ShellWord, Step } from './steps';
import { type Command, isAssignment, isWritten, type Output, plainWord, quotedWord } from './steps';
import { standInFor, textPrinted } from './text-printed';
import { alternativesOf, type Environment, isOpen, put, type Value, Values } from './values';

/** A program that a line starts, at whatever depth. */
export interface Call {
  /** "C:\Tools\Git.EXE" is "git". */
  name: string;
  row: Row;
  program: ShellWord;
  /** All that stand behind it. */
  words: readonly ShellWord[];
  /** The same as a text, from the first that is no general option, and without texts among them. */
  deed: string;
  /** Those that aren't for a program which it runs. */
  own: readonly ShellWord[];
  redirects: readonly Redirect[];
  runs: readonly Run[];
  /** What it runs in a language of its own. */
  scripts: string[];
  /** Where it gets further names from: a search, or what nobody can tell. */
  names: Call | 'anywhere' | null;
  /** Where it may run. */
  place: Place;
  /** In a container, or on another computer. */
  isElsewhere: boolean;
  /** It belongs to the project: a script, a task, what its packages bring, or a function of the line itself. */
  isOwn: boolean;
  /** That of its language: what stands behind `ssh` is for another system. */
  platform: string;
  /** What runs it. */
  outer: Call | null;
  /** What it gets as input. */
  input: Flow | null;
}

/** What a program gets or runs. */
interface Flow {
  /** null for what doesn't stand in the line. */
  text: string | null;
  /** It comes from this computer, where people know what they run. */
  isKnown?: boolean;
  from?: Call;
}

export interface Line {
  calls: readonly Call[];
  /** It runs what nobody can read beforehand. */
  runsUnseen: boolean;
  /** Too long, or nested too deeply, to be judged: then it has no calls. */
  isTooLong: boolean;
}

/** It lies in a folder of the project, or is a script by its name. */
const OWN_PROGRAM = /^(?![/\\~]|[a-z]:).*[/\\]|\.(?:[cm]?[jt]sx?|py|rb|sh|php|pl|lua)$/i;
const OTHER_LANGUAGE = /\.(?:[cm]?[jt]sx?|py|rb|php|pl|lua)$/i;

const MAX_WORDS = 500;
const MAX_CALLS = 500;
const MAX_DEPTH = 8;
/** What a program does stands at its beginning. */
const MAX_DEED = 2000;

const SEARCHES = /^(?:find|fd)$/;
const TAKES_NAMES = /^(?:xargs|parallel)$/;
const CHANGES_FOLDER = /^(?:cd|chdir|pushd|set-location)$/;
/** What they run, they run in the same shell. */
const RUNS_HERE = /^(?:eval|command|builtin|do|then|else)$/;
/** Options with which a program has another one run in another folder. */
const IN_FOLDER = /^(?:-C|--(?:chdir|directory|cwd|prefix|working-directory)(?:=.*)?)$/;

/** All programs that a line runs: the one reading that every judgement stands on. `folder`: where it begins. */
export function callsOf(line: string, platform: string, env: Environment, folder = '.'): Line {
  const walk = new Walk(env);
  const values = new Values(line, platform, env);
  walk.text(line, {
    ...{ platform, values, place: { folders: [folder], isLost: false }, input: null, outer: null, names: null },
    ...{ isElsewhere: false, isSure: true, depth: 0 },
  });
  return walk.isTooLong ? { calls: [], runsUnseen: true, isTooLong: true } : walk;
}

/** What holds at some point of a line. */
interface Point extends Pick<Call, 'platform' | 'place' | 'input' | 'outer' | 'names' | 'isElsewhere'> {
  values: Values;
  /** What stands here certainly runs, and once. */
  isSure: boolean;
  depth: number;
}

/** Where the shell is behind a step that has worked or failed, and what that has put out. */
interface Outcome {
  done: Place;
  failed: Place;
  output: string | null;
}

class Walk implements Line {
  readonly calls: Call[] = [];
  runsUnseen = false;
  isTooLong = false;
  private words = 0;
  /** Files that the line writes, by their names without a folder, with their texts. */
  private readonly written = new Map<string, string | null>();
  private readonly functions = new Set<string>();
  private readonly started = new Set<ShellWord>();

  constructor(private readonly env: Environment) {}

  text(text: string, point: Point, isPowerShell = false): Outcome {
    const parsed = point.depth > MAX_DEPTH ? null : parsedLine(text, point.platform, isPowerShell);
    if (!parsed) this.isTooLong = true;
    if (!parsed?.isWhole) this.runsUnseen = true;
    return parsed ? this.step(parsed.steps, point) : nothing(point);
  }

  private step(step: Step, point: Point): Outcome {
    if (this.isTooLong) return nothing(point);
    if (step.type === 'command') return this.command(step, point);
    if (step.type === 'list') return this.list(step, point);
    if (step.defines !== undefined) this.functions.add(step.defines);
    const redirects = this.redirects(step.redirects, point);
    const input = this.inputOf(redirects) ?? point.input;
    if (redirects.length > 0) this.add(this.callOf(plainWord('{'), [], point, redirects));
    const { done, failed, output } = this.step(step.steps, { ...point, input, isSure: false });
    this.write(redirects, output);
    const end = step.isOwnShell ? point.place : either(done, failed);
    return { done: end, failed: end, output };
  }

  private list({ steps, joints }: Step & { type: 'list' }, point: Point): Outcome {
    let [done, failed, before] = [point.place, point.place, ';'];
    let output: string | null = '';
    for (let at = 0; at < steps.length; at++) {
      const place = before === '&&' ? done : before === '||' ? failed : either(done, failed);
      const isSure = point.isSure && before === ';' && /^(?:;|&&|)$/.test(joints[at]!);
      let outcome = this.step(steps[at]!, { ...point, place, isSure });
      for (; /^\|&?$/.test(joints[at]!) && at + 1 < steps.length; at++) {
        const input = { text: outcome.output, from: this.calls.at(-1) };
        outcome = {
          ...nothing({ place }),
          output: this.step(steps[at + 1]!, { ...point, place, isSure, input }).output,
        };
      }
      // What goes on in the background has a shell of its own.
      if (joints[at] === '&' && point.platform !== 'win32') outcome = { ...nothing({ place }), output: outcome.output };
      output = output === null || outcome.output === null ? null : output + outcome.output;
      done = before === '||' ? either(done, outcome.done) : outcome.done;
      failed = before === '&&' ? either(failed, outcome.failed) : outcome.failed;
      before = joints[at]!;
    }
    return { done, failed, output };
  }

  private command(command: Command, point: Point): Outcome {
    const words = command.words.flatMap((word) => this.settled(word, point));
    const redirects = this.redirects(command.redirects, point);
    this.words += words.length;
    if (this.words > MAX_WORDS) this.isTooLong = true;
    if (point.isSure) point.values.learn(words);
    const input = this.inputOf(redirects) ?? point.input;
    const outcome = this.program(words, { ...point, input }, redirects);
    this.write(redirects, outcome.output);
    return outcome;
  }

  /** What the shell makes of a word, as far as it is known. */
  private settled(word: ShellWord, point: Point): ShellWord[] {
    const values: Value[] = [];
    let output: Output | undefined;
    for (const { at, length, steps, isFile } of word.inserts ?? []) {
      const first = this.calls.length;
      const { output: text } = this.step(steps, { ...point, input: null, isSure: false });
      if (at < 0) continue;
      const value = text?.replace(/\n+$/, '') ?? standInFor(word.text.slice(at, at + length));
      if (!isFile && value !== undefined) values.push({ at, length, value });
      else if (length === word.text.length) output = { text, isKnown: !this.calls.slice(first).some(mayPrintAnything) };
    }
    const settled = point.values.fill(put(word, values));
    if (output) return [{ ...settled, output }];
    return point.platform === 'win32' || !settled.live.includes('{') ? [settled] : alternativesOf(settled);
  }

  private redirects(redirects: readonly Redirect[], point: Point): Redirect[] {
    return redirects.map((redirect) => ({ ...this.settled(redirect, point)[0]!, sign: redirect.sign }));
  }

  private inputOf(redirects: readonly Redirect[]): Flow | null {
    const last = redirects.findLast(({ sign }) => /^0?<(?!&)/.test(sign));
    if (!last) return null;
    if (last.output || last.sign.includes('<<')) return flowOf(last);
    const text = this.written.get(nameOf(last.text));
    return text === undefined ? { text: null, isKnown: true } : { text };
  }

  /** Notes what stands in the files that a command has written. */
  private write(redirects: readonly Redirect[], output: string | null): void {
    for (const redirect of redirects.filter(isWritten)) {
      const { text, sign } = redirect;
      this.note(text, sign.startsWith('2') ? null : output, sign.includes('>>'));
    }
  }

  private note(path: string, text: string | null, isAdded = false): void {
    const before = isAdded ? this.written.get(nameOf(path)) : '';
    this.written.set(nameOf(path), before === null || text === null ? null : (before ?? '') + text);
  }

  /** `given`: a program with its words, and with the variables that are set for it. */
  private program(given: readonly ShellWord[], point: Point, redirects: readonly Redirect[] = []): Outcome {
    const first = given.findIndex((word) => !isAssignment(word));
    if (first < 0) {
      if (redirects.length > 0) this.add(this.callOf(plainWord('{'), [], point, redirects));
      return { ...nothing(point), output: '' };
    }
    // Of programs whose options nobody knows, more than one word may start the same one.
    if (this.isTooLong || this.started.has(given[first]!)) return nothing(point);
    this.started.add(given[first]!);
    const call = this.add(this.callOf(given[first]!, given.slice(first + 1), point, redirects));
    const { name, program, row, words } = call;
    if (isUnseen(call)) this.runsUnseen = true;
    // Whatever it is told may be the name of what it brings.
    if (row.brings) for (const { text } of words) this.note(text, null);
    if (call.isOwn) this.file({ file: program, words, isCode: OTHER_LANGUAGE.test(name) }, call, point);
    let inner: Outcome | null = null;
    for (const run of call.runs) inner = this.run(run, call, point);
    const output = textPrinted(call);
    if (name === 'tee') for (const { text } of words) this.note(text, output, words[0]!.text === '-a');
    if (CHANGES_FOLDER.test(name)) {
      const target = targetOf(call, point);
      return { done: goTo(point.place, target), failed: stayIn(point.place, target), output: '' };
    }
    return RUNS_HERE.test(name) && inner ? inner : { ...nothing(point), output };
  }

  private callOf(
    program: ShellWord,
    words: readonly ShellWord[],
    { platform, place, input, outer, names, isElsewhere }: Point,
    redirects: readonly Redirect[] = [],
  ): Call {
    const name = normalizeProgramName(normalizeForMatch(program.text));
    const row = rowOf(name) ?? UNKNOWN;
    const isOwn =
      this.functions.has(name) || OWN_PROGRAM.test(program.text) || (row === UNKNOWN && runsPackages(outer));
    const runs = runsOf(row, words);
    const passed = new Set(runs.flatMap(wordsPassed));
    const own = words.filter((word) => !passed.has(word));
    return {
      ...{ name, row, program, words, deed: deedOf(words), own, redirects, runs, scripts: [] },
      ...{ names, place, isElsewhere, isOwn, platform, outer, input },
    };
  }

  private add(call: Call): Call {
    this.calls.push(call);
    if (this.calls.length > MAX_CALLS) this.isTooLong = true;
    return call;
  }

  private run(run: Run, call: Call, outside: Point): Outcome | null {
    const point: Point = {
      ...{ ...outside, outer: call, isSure: false, names: namesFor(call, outside.names) },
      isElsewhere: outside.isElsewhere || call.row.isElsewhere === true,
    };
    if ('input' in run)
      return point.input && this.script(point.input, run.input === 'code', call, { ...point, input: null });
    if ('code' in run) return this.script(flowOf(run.code), true, call, point);
    if ('file' in run) return this.file(run, call, point);
    if ('text' in run) return this.script(textIn(run.text, call, point), false, call, point);
    const sets = TAKES_NAMES.test(call.name) ? withNames(run.words, call) : null;
    if (!sets) return this.program(run.words, point);
    for (const words of sets) this.program(words, { ...point, names: null, input: null });
    return null;
  }

  private file({ file, words, isCode = false }: FileRun, call: Call, point: Point): null {
    // What stands behind it may say what it does: "manage.py migrate".
    if (file !== call.program)
      this.add({ ...this.callOf(file, words, point), row: TASK, own: [], names: null, isOwn: true });
    const text = this.written.get(nameOf(file.text));
    if (file.output) this.script(flowOf(file), isCode, call, point);
    else if (text !== undefined) this.script({ text }, isCode, call, point);
    return null;
  }

  /** Commands, or a script in the language of a program. */
  private script({ text, isKnown }: Flow, isCode: boolean, call: Call, point: Point): Outcome | null {
    if (text === null) {
      this.runsUnseen ||= !isKnown;
      return null;
    }
    const interpreter = /^#!.{0,100}?([\w.]+)$/m.exec(text)?.[1];
    if (isCode || (interpreter && rowOf(interpreter)?.hasLanguage)) {
      call.scripts.push(text);
      return null;
    }
    const isPowerShell = call.row.speaks === 'powershell';
    const platform = call.row.speaks === 'sh' ? 'linux' : point.platform;
    const values = new Values(text, platform, this.env, point.values);
    return this.text(text, { ...point, platform, values, depth: point.depth + 1 }, isPowerShell);
  }
}

const nothing = ({ place }: Pick<Point, 'place'>): Outcome => ({ done: place, failed: place, output: null });

const nameOf = (path: string): string => path.replace(/[?#].*$/s, '').replace(/^.*[\\/=]/s, '');

const runsOf = (row: Row, words: readonly ShellWord[]): readonly Run[] =>
  (row.runs?.(words) ?? []).filter(
    (run) => !('isGuess' in run && run.isGuess && !rowOf(normalizeProgramName(run.words[0]!.text))),
  );

/** Those that are for a program, or for a shell. */
function wordsPassed(run: Run): readonly ShellWord[] {
  if ('file' in run || 'input' in run) return [];
  return 'code' in run ? [run.code] : 'text' in run ? run.text : run.words;
}

/** Whether nobody can tell beforehand what a call does, or which program it is. */
function isUnseen({ program, row, words, names, platform }: Call): boolean {
  if (isOpen(program, platform) || program.text === '{}') return true;
  const action = words[placeOfAction(words.map(({ text }) => text))];
  return row.hasCommands === true && (action ? isOpen(action, platform) : names !== null);
}

/** What comes from elsewhere, and what the line itself prints and something has changed on the way. */
const mayPrintAnything = ({ row }: Call): boolean => row.brings === true || row.opens === 'nothing';

const runsPackages = (outer: Call | null): boolean => outer?.row.opens === 'along' || outer?.row.hasLanguage === true;

function deedOf(words: readonly ShellWord[]): string {
  const texts = words.map(({ text }) => text);
  const deed = texts.slice(placeOfAction(texts)).map((text) => (/\s/.test(text) ? '_' : text));
  return deed.join(' ').slice(0, MAX_DEED);
}

const flowOf = ({ text, output }: ShellWord): Flow => output ?? { text };

/** What a shell is given to run, as it would read it. */
function textIn(words: readonly ShellWord[], { name }: Call, { platform }: Point): Flow {
  if (words.length === 1 && words[0]!.output) return flowOf(words[0]!);
  // What stands in a variable may be more than a word.
  if (name === 'eval' && words.some((word) => isOpen(word, platform))) return { text: null };
  return { text: words.map(({ text }) => text).join(' ') };
}

/** The folder to which a program changes; undefined for one that can't be told. */
function targetOf({ words }: Call, { platform, place }: Point): string | undefined {
  const isWindows = platform === 'win32';
  const target = words.find(({ text }) => text === '-' || !(isWindows ? /^\/[a-z]$/i : /^-/).test(text));
  if (!target) return isWindows ? place.folders[0] : '~';
  return isOpen(target, platform) ? undefined : target.text;
}

/** Which names a program gets besides its words from the one that runs it. */
function namesFor(call: Call, outside: Call['names']): Call['names'] {
  const texts = call.own.map(({ text }) => text);
  if (SEARCHES.test(call.name)) return foundBy(call);
  if (!TAKES_NAMES.test(call.name)) return texts.some((text) => IN_FOLDER.test(text)) ? 'anywhere' : outside;
  const isPlain = texts.every((text) => /^(?:-[0rt]+|-[nPL]?\d*|\d+|-I(?:\{\})?|\{\})$/.test(text));
  const search = call.input?.from;
  return isPlain && search && SEARCHES.test(search.name) ? foundBy(search) : 'anywhere';
}

const foundBy = (search: Call): Call['names'] =>
  search.words.some(({ text }) => /^-(?:f?printf|files0-from|execdir|okdir)$/.test(text)) ? 'anywhere' : search;

/** The words that a program gets for each name, where these are known; null where they aren't. */
function withNames(words: readonly ShellWord[], { own, input }: Call): ShellWord[][] | null {
  const text = input?.text;
  if (typeof text !== 'string' || /['"\\]/.test(text)) return null;
  const asWord = (name: string): ShellWord => (/[$`]/.test(name) ? plainWord(name) : quotedWord(name));
  const names = text.split('\n').filter(Boolean);
  if (!own.some((word) => /^-[iI]/.test(word.text)))
    return [[...words, ...names.flatMap((line) => line.split(/\s+/).filter(Boolean).map(asWord))]];
  return names.map((name) =>
    words.map((word) => (word.text.includes('{}') ? asWord(word.text.replaceAll('{}', name)) : word)),
  );
}
