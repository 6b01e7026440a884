import { ASSIGNMENT } from './command-safety';
import { MAX_TEXT, parseShellLine, type ShellCommand, type ShellLine, type ShellWord } from './shell-line';

export type Environment = Readonly<Record<string, string | undefined>>;

/** With the here-documents, which are only passed over. */
const MAX_RAW_CHARS = 200_000;
const MAX_WORDS = 500;
/** Of what is put in for a variable: no path is longer. */
const MAX_VALUE = 300;

/** Substitutions in one spelling, and those whose output is known or can hold no folder. */
const PLAIN_OUTPUTS: readonly (readonly [RegExp, string])[] = [
  [/`([^`\\]*)`/g, '$($1)'],
  [/\$\(pwd\)/g, '$$PWD'],
  [/\$\(\([\d\s()*/%+-]+\)\)/g, '0'],
  // A "." may part two fields, else it could end up as "..".
  [/\$\(date(?: (?:[^()$`/\\.]|(?<=%\w)\.(?=%))*)?\)/g, 'date'],
  [/\$\(basename (?:[\w.-]*\/)*(\w[\w.-]*)(?: [\w.-]+)?\)/g, '$1'],
];

/** Those of cmd, and at the beginning of a word those of PowerShell. */
const CMD_VARIABLE = /%([\w()]+)%/g;
const POWERSHELL_VARIABLE = /^\$(?:env:(\w+)|\{env:([\w()]+)\}|(HOME)\b)/i;

const VARIABLE = /\$(?:([a-z_]\w*)|\{([a-z_]\w*)\})/gi;
const KEYWORD = /^(?:if|while|until|for|case|select|function|\{|!)$/;

export interface SettledLine extends ShellLine {
  /** Too long to be judged: it has no commands. */
  isTooLong: boolean;
}

/**
 * Takes a line apart as the shell does that gets `env`: variables whose value is certain are put in, others stay as written.
 */
export function parseSettledLine(line: string, platform: string, env: Environment): SettledLine {
  if (line.length > MAX_RAW_CHARS) return { commands: [], understood: false, text: line, isTooLong: true };
  const isWindows = platform === 'win32';
  const known = isWindows
    ? line.replace(CMD_VARIABLE, (all, name) => env[name] ?? all)
    : PLAIN_OUTPUTS.reduce((text, [output, value]) => text.replace(output, value), line);
  const parsed = parseShellLine(known, platform);
  if (isTooLong(parsed)) return { ...parsed, commands: [], isTooLong: true };
  return { ...parsed, commands: isWindows ? settleOnWindows(parsed, env) : settle(parsed, env), isTooLong: false };
}

/** Whether a line is asked for without a look at its words. */
export function isTooLong({ text, commands }: ShellLine): boolean {
  return text.length > MAX_TEXT || commands.reduce((sum, { words }) => sum + words.length, 0) > MAX_WORDS;
}

/** Whether it can only be known when the line runs what a word says. */
export function isOpen({ text, live }: ShellWord, platform: string): boolean {
  if (platform === 'win32') return /%[~a-z]/i.test(text);
  return [...text.matchAll(/\$(?=[\w{(@*?!#-]|$)|`/g)].some(({ index }) => live[index] !== ' ');
}

const settleOnWindows = ({ commands }: ShellLine, env: Environment): ShellCommand[] =>
  commands.map((command) => ({
    ...command,
    words: command.words.map((word) => {
      const [written = '', plain, inBraces, home] = POWERSHELL_VARIABLE.exec(word.text) ?? [];
      const value = env[home ? 'USERPROFILE' : (plain ?? inBraces ?? '')];
      if (!value) return word;
      return {
        ...word,
        text: value + word.text.slice(written.length),
        live: ' '.repeat(value.length) + word.live.slice(written.length),
      };
    }),
  }));

function settle({ commands, understood }: ShellLine, env: Environment): ShellCommand[] {
  const mentions = mentionsIn(commands);
  const own = new Map<string, string>();
  // The shell keeps these itself.
  const lookUp = (name: string): string | undefined =>
    name === 'PWD'
      ? '.'
      : (own.get(name) ?? (mentions.has(name) || /^(?:OLDPWD|_)$/.test(name) ? undefined : env[name]));
  let mayBranch = !understood;
  return commands.map((command, at) => {
    const words = command.words.map((word) => withValues(word, lookUp));
    mayBranch ||= KEYWORD.test(words[0]!.text);
    const isSure = !mayBranch && /^[;\n]?$/.test(commands[at - 1]?.end ?? '') && /^(?:[;\n]|&&)?$/.test(command.end);
    const set = words[0]!.text === 'export' ? words.slice(1) : words;
    if (isSure && set.every(({ text, redirect }) => !redirect && ASSIGNMENT.test(text))) {
      for (const word of set) {
        const [, name = '', value = ''] = /^(\w+)=(.*)$/s.exec(word.text) ?? [];
        if (mentions.get(name) === 1 && !isOpen(word, 'linux')) own.set(name, value);
      }
    }
    return { ...command, words };
  });
}

/** How often a line names a variable otherwise than to use it: each time it may get another value. */
function mentionsIn(commands: readonly ShellCommand[]): ReadonlyMap<string, number> {
  const mentions = new Map<string, number>();
  for (const { words } of commands) {
    for (const { text } of words) {
      for (const [, use, name] of text.matchAll(/(\$\{?)?([a-z_]\w*)/gi))
        if (!use) mentions.set(name!, (mentions.get(name!) ?? 0) + 1);
    }
  }
  return mentions;
}

function withValues(word: ShellWord, lookUp: (name: string) => string | undefined): ShellWord {
  let [text, live, from] = ['', '', 0];
  for (const { index, 0: written, 1: bare, 2: braced } of word.text.matchAll(VARIABLE)) {
    const value = word.live[index] === '$' ? lookUp(bare ?? braced!) : undefined;
    if (value === undefined || value.length > MAX_VALUE) continue;
    // Outside quotes it becomes several words, or none at all.
    if (word.live[index + 1] !== ' ' && !/^\S+$/.test(value)) continue;
    text += word.text.slice(from, index) + value;
    live += word.live.slice(from, index) + ' '.repeat(value.length);
    from = index + written.length;
  }
  return { ...word, text: text + word.text.slice(from), live: live + word.live.slice(from) };
}
