import { ASSIGNMENT } from './command-safety';
import { READERS_BY_NAME } from './read-only-programs';
import { readsOnWindows } from './read-only-windows';
import { searchedFolders } from './searched-folders';
import { isWritten, readShellLine, type ShellCommand, type ShellWord } from './shell-line';

export const READONLY_BINARIES: ReadonlySet<string> = new Set(READERS_BY_NAME.keys());

/** Constructs that can write or hide a second command. They refuse the whole line, wherever they stand. */
const HARD_VETO_PATTERN = />>|>\s*[^&\s]|>\s*&(?!\d)|&>|\|&|\$[({]|`|<<|[\n\r]/;

/** A bare name, or a program that belongs to the system. */
const PROGRAM = /^(?:(?:\/usr)?\/s?bin\/)?([\w[][\w.+-]*)$/;

/** Variables that tell programs what to load, run or read first. */
const STEERING = new RegExp(
  '^(?:IFS|ENV|HOME|TMPDIR|(?:LD|DYLD|GIT|XDG|NODE|NPM|PYTHON|_?JAVA|JDK|GO|RUST|CARGO|DOTNET|COR|BASH|SHELL|SSH|RIPGREP)' +
    '\\w*|\\w*(?:PATH|OPTS?|OPTIONS|FLAGS|CONFIG\\w*|PAGER|EDITOR|PRELOAD|HOOKS?))=',
  'i',
);

/** A program with its words, without redirections. */
export interface ProgramCall {
  /** "" for one that neither stands in the search path nor belongs to the system. */
  name: string;
  args: ShellWord[];
  assignments: ShellWord[];
}

/**
 * null when a command line may do more than read. Errs towards null: that costs one question. `searches` are folders, as
 * written or relative to the workspace, whose files it prints with all below them, secret ones included.
 */
export function judgeReadOnly(commandText: unknown, platform = 'linux'): { searches: string[] } | null {
  const line = String(commandText ?? '').trim();
  if (HARD_VETO_PATTERN.test(line)) return null;
  if (platform === 'win32') return readsOnWindows(line) ? { searches: [] } : null;
  const { commands, understood } = readShellLine(line);
  const calls = commands.map(callOf);
  const writes = commands.some(({ words }) => words.some(isWritten));
  if (!understood || writes || calls.length === 0 || !calls.every(isReadOnlyCall)) return null;
  // Only in a chain of "&&" is it sure that a change of the folder has worked.
  const searches = searchedFolders(
    calls,
    commands.every(({ end }) => end === '&&' || end === ''),
  );
  return searches && { searches };
}

export function isReadOnlyShellCommand(commandText: unknown, platform?: string): boolean {
  return judgeReadOnly(commandText, platform) !== null;
}

function callOf({ words }: ShellCommand): ProgramCall {
  const plain = words.filter(({ redirect }) => !redirect);
  const count = plain.findIndex(({ text }) => !ASSIGNMENT.test(text));
  const name = PROGRAM.exec(plain[count]?.text ?? '')?.[1] ?? '';
  return { name, args: plain.slice(count + 1), assignments: plain.slice(0, Math.max(0, count)) };
}

function isReadOnlyCall({ name, args, assignments }: ProgramCall): boolean {
  // Substitutions can be put together from parts that are harmless one by one.
  if (assignments.some(({ text }) => STEERING.test(text)) || args.some(({ text }) => /\$\(|`/.test(text))) return false;
  return READERS_BY_NAME.get(name)?.(args) ?? false;
}
