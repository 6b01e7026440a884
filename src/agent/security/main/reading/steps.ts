import { ASSIGNMENT } from '../../shared/command-safety';
import { hasSubstitution, type ShellCommand, type ShellWord } from '../../shared/shell-line';
import { joinedCommands, type Shell, shellOf } from './line-parts';

/** Commands that print words for others. */
export interface Source {
  steps: Step[];
  /** What stands behind each word. */
  parted: 'blank' | 'line' | 'null';
}

/** This runs once for each value of a variable. */
export interface Loop {
  variable: string;
  body: Step[];
}

/** A command, or several that depend on each other. */
export interface Step extends ShellCommand {
  /** Gives it further words. */
  source?: Source;
  /** Runs in its place, with its words as values. */
  loop?: Loop;
}

export const MAX_COMMANDS = 100;

/** What a line runs, its loops found. null where it isn't clear, or one of its programs surely does more than read. */
export function stepsOf(line: string, platform: string): Step[] | null {
  const commands = joinedCommands(line, platform);
  if (!commands || commands.length > MAX_COMMANDS) return null;
  const found: Taken | null = platform === 'win32' ? { steps: commands } : takeSteps(commands);
  return found && !found.done && mayRead(found.steps, shellOf(platform)) ? found.steps : null;
}

const mayRead = (steps: readonly Step[], shell: Shell): boolean =>
  steps.every(({ words, source, loop }) => {
    if (source && !mayRead(source.steps, shell)) return false;
    if (loop) return mayRead(loop.body, shell);
    const { text = '', live = '' } = words.find((word) => !word.redirect && !ASSIGNMENT.test(word.live)) ?? {};
    const name = shell.nameOf(text) ?? '';
    return live.startsWith('$') || shell.readers.has(name) || /^(?:git|cd|chdir)$/.test(name);
  });

interface Taken {
  steps: Step[];
  /** Closes the loop around them. */
  done?: ShellCommand;
}

/** Up to the end of a loop or line. */
function takeSteps(waiting: ShellCommand[]): Taken | null {
  const steps: Step[] = [];
  for (let command = waiting.shift(); command; command = waiting.shift()) {
    const first = command.words[0]!.live;
    if (first === 'done' && command.words.length === 1) return { steps, done: command };
    const take = TAKERS.get(first);
    const step = take ? take(command, steps, waiting) : command;
    if (!step) return null;
    steps.push(step);
  }
  return { steps };
}

/** What begins with a command. `before`: what stands in front of it; `waiting`: what follows. */
type Taker = (command: ShellCommand, before: Step[], waiting: ShellCommand[]) => Step | null;

const forLoop: Taker = ({ words: [, name, keyword, ...words] }, _, waiting) =>
  keyword?.live === 'in' ? loopOver({ words }, name, waiting) : null;

/** "… | while read -r name; do …" */
const readLoop: Taker = ({ words }, before, waiting) => {
  const steps = takePipeline(before);
  const head = words.slice(0, -1).map(({ text }) => text);
  if (!steps || !/^while (?:IFS= )?read(?: -r)?$/.test(head.join(' '))) return null;
  return loopOver({ words: [], source: { steps, parted: 'line' } }, words.at(-1), waiting);
};

function loopOver(
  values: Pick<Step, 'words' | 'source'>,
  name: ShellWord | undefined,
  waiting: ShellCommand[],
): Step | null {
  const next = waiting.shift();
  if (!isName(name) || next?.words[0]?.live !== 'do') return null;
  if (next.words.length > 1) waiting.unshift({ ...next, words: next.words.slice(1) });
  const { steps: body, done } = takeSteps(waiting) ?? {};
  return body?.length && done ? { ...done, ...values, loop: { variable: name!.text, body } } : null;
}

const isName = (word?: ShellWord): boolean => word?.live === word?.text && /^[a-z_]\w*$/i.test(word?.text ?? '');

/** The commands whose output the next one gets. */
function takePipeline(steps: Step[]): Step[] | null {
  const start = steps.findLastIndex(({ end }) => end !== '|') + 1;
  return start < steps.length ? steps.splice(start) : null;
}

/** What `xargs` runs. */
const withInput: Taker = (command, before) => {
  const { words } = command;
  let parted: Source['parted'] = 'blank';
  let mark: string | null = null;
  let isSingle = false;
  let at = 1;
  for (; words[at]?.text.startsWith('-'); at++) {
    const { text } = words[at]!;
    const option = /^-[Ind]$/.test(text) ? text + words[++at]?.text : text;
    if (/^-r?0r?$/.test(option)) parted = 'null';
    else if (/^-d(?:\\n|\n)$/.test(option)) parted = 'line';
    else if (option === '-n1') isSingle = true;
    else if (/^-I./.test(option)) mark = option.slice(2);
    else if (!/^-(?:r|-no-run-if-empty)$/.test(option)) return null;
  }
  const steps = takePipeline(before);
  if (!steps) return null;
  if (mark && parted === 'blank') parted = 'line';
  const given = words.slice(at);
  const called = given.some(({ redirect }) => !redirect) ? given : [ECHO, ...given];
  return fedWith({ steps, parted }, { ...command, words: called }, mark ?? (isSingle ? '' : null));
};

const ECHO: ShellWord = { text: 'echo', live: 'echo' };

/** What `find` runs with the names that it finds. */
const withFound: Taker = (command) => {
  const { words } = command;
  const start = words.findIndex(({ text }) => text === '-exec');
  if (start < 0) return command;
  const redirects = words.filter(({ redirect }) => redirect);
  const called = words.slice(start + 1).filter(({ redirect }) => !redirect);
  const search = words.slice(0, start).filter(({ redirect }) => !redirect);
  const last = called.pop()?.text;
  const isAtOnce = last === '+' && called.pop()?.text === '{}';
  // Else other names would stand among those for the program.
  const isClear =
    !search.some(({ text }) => /^-(?:f?print|f?ls)/.test(text)) && !called.some(({ text }) => /^[;+]$/.test(text));
  if (!isClear || !(isAtOnce || last === ';') || called.length === 0) return null;
  const errors = redirects.filter(({ redirect }) => redirect!.startsWith('2'));
  const finding = { ...command, words: [...search, { text: '-print0', live: '-print0' }, ...errors] };
  const step = { ...command, words: [...called, ...redirects] };
  return fedWith({ steps: [finding], parted: 'null' }, step, isAtOnce ? null : '{}');
};

const TAKERS: ReadonlyMap<string, Taker> = new Map([
  ['for', forLoop],
  ['while', readLoop],
  ['xargs', withInput],
  ['find', withFound],
]);

/** `mark`: it runs once for each word, which takes the place of the mark; "" for the end. */
function fedWith(source: Source, command: ShellCommand, mark: string | null): Step | null {
  if (mark === null) return { ...command, source };
  // The shell runs what stands in the word before there is anything in the place of the mark.
  if (mark && command.words.some((word) => word.text.includes(mark) && hasSubstitution(word))) return null;
  const words = mark ? command.words.map((word) => withVariable(word, mark)) : [...command.words, VARIABLE];
  return { ...command, words: [], source, loop: { variable: VARIABLE.text, body: [{ ...command, words }] } };
}

const VARIABLE: ShellWord = { text: '$@', live: '$ ' };

function withVariable(word: ShellWord, mark: string): ShellWord {
  let [text, live, from] = ['', '', 0];
  for (let at = word.text.indexOf(mark); at >= 0; at = word.text.indexOf(mark, from)) {
    text += word.text.slice(from, at) + VARIABLE.text;
    live += word.live.slice(from, at) + VARIABLE.live;
    from = at + mark.length;
  }
  return { ...word, text: text + word.text.slice(from), live: live + word.live.slice(from) };
}
