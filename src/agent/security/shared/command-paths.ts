import { CRITICAL_PATTERNS } from '../../tools/shared/core-files';
import { below, isAbsolute, workingFolders } from './command-folder';
import { type FileOperation, operationOf, textsOf } from './program-words';
import { secretIn, secretNameFitting } from './secret-files';
import { type Environment, isOpen, parseSettledLine } from './settled-line';
import {
  hasSubstitution,
  holdsCommands,
  isShell,
  isWritten,
  type ShellCommand,
  type ShellLine,
  type ShellWord,
} from './shell-line';
import { type StartedProgram, startedPrograms } from './started-programs';
import { filesWrittenBy, type WrittenFile } from './written-files';

export type { FileOperation };

/** A word of a command that names a file or folder, and what probably happens to it. */
interface CommandPath {
  /** As it stands in the command, with the variables that are known put in. */
  word: string;
  /** Absolute, relative to the workspace, or beginning with "~". */
  path: string;
  operation: FileOperation;
  /** Which file it is will be known only when the command runs. */
  isOpen: boolean;
  /** Maybe it is only read. */
  isGuess: boolean;
}

/** Programs that take the names of files, or commands, from what another one prints. */
const TAKES_NAMES = /^(?:xargs|parallel|while)$/;
/** They read it as plain text. */
export const READS_TEXT =
  /^(?:tee|cat|[ef]?grep|rg|sed|awk|tr|cut|sort|uniq|head|tail|wc|jq|bc|base64|pbcopy|clip|less)$/;
/** Their place says that they may be run. */
const SYSTEM_PROGRAM =
  /^\/(?:usr\/(?:local\/)?)?s?bin\/[\w.+-]+$|^[a-z]:[\\/](?:windows[\\/]system32|program files(?: \(x86\))?)[\\/].+\.exe$/i;

/**
 * The paths in a command. A best-effort reading. Here-documents that only are data are left out, as long
 * as the command has its line breaks.
 */
export function pathsOfCommand(command: string, platform: string, env: Environment): CommandPath[] {
  return pathsOfLine(parseSettledLine(command, platform, env), platform, env);
}

export function pathsOfLine({ commands }: ShellLine, platform: string, env: Environment): CommandPath[] {
  const flows = flowsBehind(commands);
  const folders = workingFolders(commands, platform);
  return commands.flatMap((command, at) => {
    const folder = folders[at]!;
    return pathsIn(command, flows[at]!, folder.path !== '.', platform, env).map((found) => ({
      ...found,
      path: below(folder.path, found.path),
      isOpen: found.isOpen || (folder.isOpen && !found.isGuess && !isAbsolute(found.path)),
    }));
  });
}

/** An option that names what isn't looked at, and an address. */
const NO_FILE = /^(?:--(?:exclude(?:-dir)?|ignore)=|(?!file:)[a-z][a-z\d+.-]+:\/\/)/i;
const BEHIND_MARK =
  /(?:^(?:-[a-z](?=[.~/\\]|[a-z]:))?|[@=<,;+{])(?:file:\/\/(?:localhost)?(?:\/(?=[a-z]:))?)?["']?([^@=<,;+{}"']+)/gi;
/** In a text such as a message, less is a mark. */
const BEHIND_MARK_IN_TEXT = /[@<]["']?([^@<,;"']+)/g;

/** The files that a word names besides itself: `f=@a.txt;type=x`, `--post-file=a.txt`, `-Ta.txt`, `file:///a`, `~/a:/b`. */
export function namesWithin({ text, live }: ShellWord): ShellWord[] {
  if (NO_FILE.test(text)) return [];
  const found = text.matchAll(/\s/.test(text) ? BEHIND_MARK_IN_TEXT : BEHIND_MARK);
  return [...found].flatMap(({ index, 0: whole, 1: behind = '' }) => {
    const start = index + whole.length - behind.length;
    const name = behind.replace(/(?<!^[a-z]):.*$/is, '').trimEnd();
    return name === text ? [] : [{ text: name, live: live.slice(start, start + name.length) }];
  });
}

/** What becomes of the output of a command. */
interface Flow {
  /** Nobody looks for names or commands in it. */
  isText: boolean;
  /** What happens to the files that it names. */
  operation: FileOperation;
}

function flowsBehind(commands: readonly ShellCommand[]): Flow[] {
  const flows: Flow[] = [];
  for (let at = commands.length - 1; at >= 0; at--) {
    const later = flows[at + 1];
    if (commands[at]!.end !== '|' || !later) {
      flows[at] = { isText: commands[at]!.end !== '|', operation: 'read' };
      continue;
    }
    const next = startedPrograms(commands[at + 1]!);
    flows[at] = {
      isText: later.isText && next.every(({ name }) => READS_TEXT.test(name)),
      operation: next.some(({ name }) => TAKES_NAMES.test(name)) ? strongest(next.map(operationOf)) : later.operation,
    };
  }
  return flows;
}

const strongest = (operations: readonly FileOperation[]): FileOperation =>
  (['delete', 'write'] as const).find((operation) => operations.includes(operation)) ?? 'read';

/** `isElsewhere`: it works in another folder than the workspace, so that a plain name can lie outside. */
function pathsIn(
  command: ShellCommand,
  flow: Flow,
  isElsewhere: boolean,
  platform: string,
  env: Environment,
): CommandPath[] {
  const isWindows = platform === 'win32';
  const started = startedPrograms(command);
  const operation = strongest([...started.map(operationOf), flow.operation]);
  const runsTexts = startsShell(started) || command.words.some(({ text }) => isShell(text));
  const written = [
    ...command.words.filter(isWritten).map((word) => ({ word, path: word, isGuess: false })),
    ...started.flatMap((program) => filesWrittenBy(program, isWindows)),
  ].filter(
    ({ path, isGuess }) =>
      !isStream(path.text, platform) && !(isGuess && !isElsewhere && !looksLikePath(path.text, platform)),
  );
  const writers = isElsewhere ? started.filter((program) => operationOf(program) === 'write') : [];
  const created = new Set(writers.flatMap(({ words }) => words));
  const isDone = new Set(written.flatMap(({ word, path }) => (word === path ? [word] : [])));
  const others = wordsLookedAt(command, started, flow, isWindows).flatMap((word): CommandPath[] => {
    const { text } = word;
    if (hasSubstitution(word) || (runsTexts && holdsCommands(text))) return pathsOfCommand(text, platform, env);
    const path = withSecretNames(word);
    const isNamed =
      path !== text ||
      looksLikePath(text, platform) ||
      (created.has(word) && !text.startsWith('-')) ||
      (operation === 'delete' && CRITICAL_PATTERNS.test(text));
    const isPath = isNamed && !isDone.has(word) && !isStream(text, platform);
    const within = namesWithin(word)
      .map(withSecretNames)
      .filter((name) => secretIn(name) !== null)
      .map((name): CommandPath => ({ word: text, path: name, operation: 'read', isOpen: false, isGuess: false }));
    return [
      ...within,
      ...(isPath ? [{ word: text, path, operation, isOpen: isOpen(word, platform), isGuess: false }] : []),
    ];
  });
  return [...others, ...written.map((file) => pathOf(file, platform))];
}

function pathOf({ word, path, isGuess }: WrittenFile, platform: string): CommandPath {
  const isUnknown = !isGuess && (hasSubstitution(path) || isOpen(path, platform));
  const named = hasSubstitution(path) ? '.' : withSecretNames(path);
  return { word: word.text, path: named, operation: 'write', isOpen: isUnknown, isGuess };
}

/** Without patterns, scripts and texts, and without programs of the system, which may be run. */
function wordsLookedAt(
  { words }: ShellCommand,
  started: readonly StartedProgram[],
  flow: Flow,
  isWindows: boolean,
): ShellWord[] {
  const programs = new Set(started.flatMap(({ program }) => (SYSTEM_PROGRAM.test(program.text) ? [program] : [])));
  const others = words.filter((word) => !programs.has(word));
  if (startsShell(started)) return others;
  const texts = new Set(
    prints(started, flow) ? started[0]!.words : started.flatMap((program) => textsOf(program, isWindows)),
  );
  return others.filter((word) => hasSubstitution(word) || !(texts.has(word) || isData(word)));
}

/** Whether a command only says its words. */
const prints = (started: readonly StartedProgram[], flow: Flow): boolean =>
  /^(?:echo|printf)$/.test(started[0]?.name ?? '') && flow.isText;

const startsShell = (started: readonly StartedProgram[]): boolean =>
  started.some(({ name }) => name === 'eval' || isShell(name));

/** Texts for the program's input, and numbers of open files. */
const isData = (word: ShellWord): boolean => !isWritten(word) && /&$|<</.test(word.redirect ?? '');

/** The null device, and what the program has open anyway. */
const isStream = (text: string, platform: string): boolean =>
  (platform === 'win32' ? /^nul:?$/i : /^\/dev\/(?:null|std(?:in|out|err))$/).test(text);

function looksLikePath(text: string, platform: string): boolean {
  if (text === '' || text.startsWith('-') || /^[a-z][a-z\d+.-]*:\/\//i.test(text)) return false;
  if (platform !== 'win32') return /^~|[/\\]|\.\./.test(text) || secretIn(text) !== null;
  // "/q", "/a:h" and "/s/q" are switches.
  if (/^\/[a-z]+(?::|$)|^(?:\/[a-z])+$/i.test(text)) return false;
  return /^(?:[a-z]:|~|%[a-z_]\w*%)|[/\\]|\.\./i.test(text) || secretIn(text) !== null;
}

/** With secret names in the place of wildcards that begin with "." and fit them. */
function withSecretNames({ text, live }: ShellWord): string {
  let at = 0;
  return text
    .split(/([/\\])/)
    .map((part) => {
      const partLive = live.slice(at, at + part.length);
      at += part.length;
      return part.startsWith('.') && /[*?[{]/.test(partLive) ? (secretNameFitting(part, partLive) ?? part) : part;
    })
    .join('');
}
