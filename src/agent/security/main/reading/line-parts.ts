import { parsedLine } from '../commands/parsed-line';
import { type Command, isAssignment, type Redirect, type ShellWord, type Step } from '../commands/steps';
import type { Reader } from './call';
import { LOCALE } from './environment';
import { READERS } from './programs';
import { WINDOWS_READERS } from './windows';

/** How a shell writes what a reading line may hold. */
export interface Shell {
  /** Whether a line's text leaves no doubt about what is quoted, and where it ends. */
  isClear(line: string): boolean;
  /** Joins commands that run one after the other. */
  next: string;
  nullDevice: RegExp;
  /** The name of a program that the shell finds by itself, or that belongs to the system; undefined for others. */
  nameOf(program: string): string | undefined;
  readers: ReadonlyMap<string, Reader>;
  changeFolder: string;
  /** Commands that run as one. */
  group(commands: string): string;
  /** `wasQuoted`: there are programs that want to see the quotes. */
  quoted(word: string, wasQuoted?: boolean): string;
}

/** What only means itself. */
const QUOTED = /\\.|'[^']*'|"(?:[^"\\]|\\.)*"/gs;

const SH: Shell = {
  // A line break ends a command, also where the shell joins the lines again, and no bracket may be overlooked.
  isClear: (line) =>
    !['\r', '\0', '\\\n'].some((text) => line.includes(text)) && !/[()`\\]/.test(line.replace(QUOTED, '')),
  next: ';',
  nullDevice: /^\/dev\/null$/,
  nameOf: (program) => /^(?:(?:\/usr)?\/s?bin\/)?([\w[][\w.+-]*)$/.exec(program)?.[1],
  readers: READERS,
  changeFolder: 'cd',
  group: (commands) => `{ ${commands}; }`,
  quoted: (word) => `'${word.replaceAll("'", `'\\''`)}'`,
};

/** It has no quotes in which every character only means itself. */
const CMD: Shell = {
  // Of letters that the system's code page lacks, some programs see one that looks alike, or "?", which fits any.
  isClear: (line) => /^(?!.*\\")[\w\u4E00-\u9FA5.\\/: "&|<>-]*$/.test(line),
  next: '&',
  nullDevice: /^nul$/i,
  nameOf: (program) => /^([a-z]\w*)(?:\.exe)?$/.exec(program.toLowerCase())?.[1],
  readers: WINDOWS_READERS,
  // Else it stays on its disk.
  changeFolder: 'cd /d',
  group: (commands) => `(${commands})`,
  // A single backslash would make the last quote a part of the word.
  quoted: (word, wasQuoted) => (wasQuoted || !/^[\w.\\/:-]+$/.test(word) ? `"${word.replace(/\\+$/, '$&$&')}"` : word),
};

export const shellOf = (platform: string): Shell => (platform === 'win32' ? CMD : SH);

export interface JoinedCommand extends Command {
  /** What stands behind it: "|", "&&", "||", or what joins one command with the next. */
  end: string;
}

/** The commands of a line, or null when they are joined in a way that does more than run one after the other. */
export function joinedCommands(line: string, platform: string): JoinedCommand[] | null {
  const { isClear, next } = shellOf(platform);
  const parsed = isClear(line.trim()) ? parsedLine(line.trim(), platform) : null;
  const joined = parsed?.isWhole ? joinedIn(parsed.steps, next) : null;
  const isClearlyJoined = joined?.every(({ end }) => ['&&', '||', '|', next].includes(end));
  return isClearlyJoined && joined?.at(-1)?.end === next ? joined : null;
}

function joinedIn(step: Step, end: string): JoinedCommand[] | null {
  if (step.type === 'block') return null;
  if (step.type === 'command') {
    const { words, redirects } = step;
    // In "> 2>&1" the number has two meanings.
    const isClear = redirects.every(({ sign, text }) => sign.endsWith('&') || !/^\d+$/.test(text));
    return isClear && [...words, ...redirects].every(isSimple) ? [{ ...step, end }] : null;
  }
  const parts = step.steps.map((inner, at) => joinedIn(inner, step.joints[at] || end));
  return parts.every((part) => part !== null) ? parts.flat() : null;
}

/** Whether all shells take a word for the same, without running anything for it. */
const isSimple = ({ inserts, isDialect }: ShellWord): boolean => !inserts && !isDialect;

/** A program with the words that it gets. */
export interface Program {
  name: string;
  /** The variables set for it, and its name. */
  start: string;
  args: string[];
  /** Those of them that were written in quotes. */
  inQuotes: ReadonlySet<string>;
  /** The files that it reads as its input. */
  inputs: string[];
  redirects: string;
}

/** Variables that only change how something looks. */
const HARMLESS_VARIABLE =
  /^(?:(?:NO_COLOR|COLUMNS)=[\w.@:+-]*|TZ=(?:[\w.@:+-]*|[A-Za-z]+(?:\/[A-Za-z_]+)+)|(?:GIT_)?PAGER=cat)$/;

/** null for a program of unknown origin, variables that steer it, and output into files. */
export function programOf(
  words: readonly ShellWord[],
  redirects: readonly Redirect[],
  { quoted, nullDevice, nameOf }: Shell,
): Program | null {
  const first = words.findIndex((word) => !isAssignment(word));
  const variables = words.slice(0, Math.max(0, first)).map(({ text }) => text);
  const written = words[first]?.text ?? '';
  const name = nameOf(written);
  if (!name || !variables.every((text) => LOCALE.test(text) || HARMLESS_VARIABLE.test(text))) return null;

  const program: Program = {
    name,
    start: [...variables, quoted(written)].join(' '),
    args: words.slice(first + 1).map(({ text }) => text),
    inQuotes: new Set(words.filter(({ live }) => live.includes(' ')).map(({ text }) => text)),
    inputs: [],
    redirects: '',
  };
  for (const { text, sign } of redirects) {
    if (/^0?<$/.test(sign)) {
      program.inputs.push(text);
      program.redirects += ` <${quoted(text)}`;
    } else if (/^[012]?>&$/.test(sign) && /^[012]$/.test(text)) program.redirects += ` ${sign}${text}`;
    else if (!nullDevice.test(text) || !/^(?:[012]?>{1,2}|[012]?>\||&>{1,2})$/.test(sign)) return null;
    else program.redirects += sign.startsWith('&') ? ` >${text} 2>&1` : ` ${sign}${text}`;
  }
  return program;
}

/** The folder to which a program changes, "" for none in particular; null for other programs, and where it can't be told. */
export function folderGiven({ name, args }: Program, { changeFolder }: Shell): string | null {
  const [, ownSwitch] = changeFolder.split(' ');
  const folders = args.filter((word) => word.toLowerCase() !== ownSwitch);
  const isChange = /^(?:cd|chdir)$/.test(name) && folders.length <= 1 && !folders[0]?.startsWith('-');
  return isChange ? (folders[0] ?? '') : null;
}
