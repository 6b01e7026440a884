import { below, folderAfter } from './command-folder';
import { normalizeProgramName } from './command-safety';
import { isSecretName, secretNameFitting } from './secret-files';
import {
  hasSubstitution,
  isShell,
  isWritten,
  readShellLine,
  type ShellCommand,
  type ShellLine,
  type ShellWord,
} from './shell-line';

export type FileOperation = 'read' | 'write' | 'delete';

/** A word of a command that names a file or folder, and what probably happens to it. */
interface CommandPath {
  /** As it stands in the command. */
  word: string;
  /** Absolute, relative to the workspace, or beginning with "~" or, on Windows, a variable. */
  path: string;
  operation: FileOperation;
}

interface PathWord {
  word: string;
  path: string;
  isTarget: boolean;
}

/**
 * The paths in a command, in their order. A best-effort reading: a verb counts wherever it stands, and for all paths.
 * Here-documents that only are data are left out, as long as the command has its line breaks.
 */
export function pathsOfCommand(command: string, platform: string): CommandPath[] {
  const line = readShellLine(command, platform);
  const words = pathWords(line, platform);
  const operation = operationsIn(line);
  return words.map(({ isTarget, ...word }, at) => ({
    ...word,
    operation: operation(isTarget, at === words.length - 1),
  }));
}

/** Every word of a line that may name a file, options left out. */
export function wordsAsPaths(line: string, platform: string): string[] {
  let folder = '.';
  return readShellLine(line, platform).commands.flatMap((command) => {
    const words = command.words.slice(1).filter(({ text }) => text && !text.startsWith('-'));
    const paths = words.map(({ text }) => below(folder, text));
    folder = folderAfter(command, folder);
    return paths;
  });
}

const DELETES = /\b(?:rm|del|erase|rd|rmdir|unlink|shred)\b|remove-item|clear-recyclebin/;
const MOVES = /\b(?:mv|move)\b/;
const COPIES = /\b(?:cp|copy|xcopy|robocopy)\b/;
const WRITES = /\b(?:mkdir|md|touch|tee|mklink)\b|out-file|set-content|add-content|new-item|fsutil/;

function operationsIn({ text, commands }: ShellLine): (isTarget: boolean, isLast: boolean) => FileOperation {
  const verbs = text.toLowerCase();
  if (DELETES.test(verbs)) return () => 'delete';
  if (MOVES.test(verbs)) return (isTarget, isLast) => (isTarget || isLast ? 'write' : 'delete');
  if (COPIES.test(verbs)) return (isTarget, isLast) => (isTarget || isLast ? 'write' : 'read');
  const other = WRITES.test(verbs) || commands.some(editsOrRedirects) ? 'write' : 'read';
  return (isTarget) => (isTarget ? 'write' : other);
}

function editsOrRedirects({ words }: ShellCommand): boolean {
  const sed = words.findIndex(({ text }) => /\bsed\b/i.test(text));
  return words.some(
    ({ text, redirect = '' }, at) =>
      /^1?>[>|]?$/.test(redirect) || (sed >= 0 && at > sed && /^(?:-i|--in-place)\b/.test(text)),
  );
}

function pathWords({ commands, understood }: ShellLine, platform: string): PathWord[] {
  let folder = '.';
  return commands.flatMap((command) => {
    const runsTexts = command.words.some(({ text }) => isShell(text));
    const paths = command.words
      .filter((word, at) => !isText(command, word, at))
      .flatMap((word): PathWord[] => {
        if (hasSubstitution(word) || (runsTexts && /\s/.test(word.text))) {
          return pathWords(readShellLine(word.text, platform), platform);
        }
        const isTarget = isWritten(word);
        const secret = withSecretNames(word);
        if (!isTarget && secret === word.text && !looksLikePath(word.text, platform)) return [];
        return [{ word: word.text, path: below(folder, secret), isTarget }];
      });
    // In a group or a pipe the folder changes for that part alone.
    if (understood && command.end !== '|') folder = folderAfter(command, folder);
    return paths;
  });
}

/** What a program is given to print or to search for, and numbers of open files, are no paths. */
function isText({ words, end }: ShellCommand, word: ShellWord, at: number): boolean {
  if (word.redirect) return !isWritten(word) && /&$|<</.test(word.redirect);
  if (hasSubstitution(word)) return false;
  const name = normalizeProgramName(words[0]!.text);
  if (/^(?:echo|printf)$/.test(name)) return end !== '|';
  if (!/^(?:sed|awk|[ef]?grep|rg|perl)$/.test(name) || at === 0) return false;
  if (/^-[a-zA-Z]*e$/.test(words[at - 1]!.text)) return true;
  // A long option, or a script in a file, could make the first operand a path.
  const options = words.slice(1).filter(({ text }) => text.startsWith('-'));
  const first = words.findIndex(({ text }, index) => index > 0 && text !== '' && !text.startsWith('-'));
  return at === first && !options.some(({ text }) => /^-(?:-|[a-zA-Z]*[ef])/.test(text));
}

function looksLikePath(text: string, platform: string): boolean {
  if (text === '' || text.startsWith('-') || /^[a-z][a-z\d+.-]*:\/\//i.test(text)) return false;
  if (platform !== 'win32') return /^~|[/\\]|\.\./.test(text) || isSecretName(text);
  // "/q" and "/a:h" are switches.
  if (/^\/[a-z]+(?::|$)/i.test(text)) return false;
  return /^(?:[a-z]:|~|%[a-z_]\w*%)|[/\\]|\.\./i.test(text) || isSecretName(text);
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
