/*
 * Decides whether a line for `cmd` only reads. The whole line must be understood, hold no
 * characters that `cmd` takes in its own way and write to no file; then each command needs an
 * entry in READERS that accepts its words. Git, npm and the runtimes keep their checks from other
 * systems, while commands that print files are also held against the names of secrets.
 */
import { operandsOf, type ReadsWith, textsOf } from './allowed-options';
import { READERS_BY_NAME, RUNTIMES } from './read-only-programs';
import { secretNameFitting } from './secret-files';
import { isWritten, readShellLine } from './shell-line';

/** To cmd these undo quotes, put in other texts, or are letters where other shells quote. */
const UNCLEAR = /['^%!()@`]|\\"/;

/**
 * True without words as well: a bare `ipconfig` passes, whereas `date` and `time`, which then ask
 * for a new value, check the length themselves.
 */
const only =
  (switches: RegExp): ReadsWith =>
  (words) =>
    textsOf(words).every((text) => switches.test(text));

/** Here "*" fits names that begin with a dot, too. */
const printsNoSecret: ReadsWith = (words) =>
  textsOf(words).every((text) => !secretNameFitting(text.split(/[\\/]/).at(-1)!));

/**
 * Bundles such as "/in" and texts such as "/c:word" pass. "/s", "/f:" and "/g:" are missing, since
 * they reach files that printsNoSecret could not judge by the words.
 */
const FINDSTR_SWITCH = /^(?:[^/]|\/(?:[bceilmnoprvx]+(?::.*)?)$)/i;

const READERS = new Map<string, ReadsWith>([
  ...['dir', 'cd', 'chdir', 'echo', 'ver', 'vol', 'where', 'whoami', 'tree', 'fc', 'tasklist', 'systeminfo'].map(
    (name): [string, ReadsWith] => [name, () => true],
  ),
  ...['git', 'npm', ...RUNTIMES.split(' ')].map((name): [string, ReadsWith] => [name, READERS_BY_NAME.get(name)!]),
  ['type', printsNoSecret],
  ['findstr', (words) => only(FINDSTR_SWITCH)(words) && printsNoSecret(words)],
  ['find', (words) => operandsOf(words).length === words.length && printsNoSecret(words)],
  ['date', (words) => words.length === 1 && only(/^\/t$/i)(words)],
  ['time', (words) => words.length === 1 && only(/^\/t$/i)(words)],
  ['hostname', (words) => words.length === 0],
  ['ipconfig', only(/^\/all$/i)],
]);

/** Whether a line for `cmd` only reads. */
export function readsOnWindows(line: string): boolean {
  const { commands, understood } = readShellLine(line, 'win32');
  return (
    !UNCLEAR.test(line) &&
    understood &&
    commands.length > 0 &&
    !commands.some(({ words }) => words.some(isWritten)) &&
    commands.every(({ words: [program, ...words] }) => {
      // "GIT.EXE" and "git" are the same program to Windows.
      const name = program!.text.toLowerCase().replace(/\.exe$/, '');
      return !program!.redirect && (READERS.get(name)?.(words.filter(({ redirect }) => !redirect)) ?? false);
    })
  );
}
