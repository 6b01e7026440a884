import { CRITICAL_PATTERNS } from '../../../shared/core-files';
import type { ShellWord } from '../steps';

/** A file that a program is told to write, whatever its name looks like. */
export interface WrittenFile {
  /** The word from which the name is taken. */
  word: ShellWord;
  /** As long as it names the file itself, the same word. */
  path: ShellWord;
  /** Maybe it is only read: enough to ask about it, not to refuse it. */
  isGuess: boolean;
}

/** `operands`: the words that are no options. */
export type Writes = (operands: readonly ShellWord[], words: readonly ShellWord[]) => WrittenFile[];

/** `start`: what stands before the name in the same word. */
export function certain(word: ShellWord, start = ''): WrittenFile {
  const path = start ? { text: word.text.slice(start.length), live: word.live.slice(start.length) } : word;
  return { word, path, isGuess: false };
}

/** Core files of a project are no guess. */
const guessed = (file: WrittenFile): WrittenFile => ({ ...file, isGuess: !CRITICAL_PATTERNS.test(file.path.text) });

export const operands: Writes = (given) => given.map((word) => certain(word));
export const guessedOperands: Writes = (given) => given.map((word) => guessed(certain(word)));

/** Of downloads and links, names of core files count wherever they stand. */
export const coreFiles: Writes = (given) =>
  given
    .map((word) => certain(word, /^(?:of=)?(?:\.\/)?/.exec(word.text)![0]))
    .filter(({ path }) => CRITICAL_PATTERNS.test(path.text));

/** The last one, which may be a folder. "host:path" lies on another machine. */
export const last: Writes = (given) =>
  given
    .slice(-1)
    .filter(({ text }) => !/^[\w.@-]+:/.test(text))
    .map((word) => guessed(certain(word)));

export const lastOfSeveral: Writes = (given, words) => last(given.slice(1), words);

export const all =
  (...parts: readonly Writes[]): Writes =>
  (given, words) =>
    parts.flatMap((part) => part(given, words));

/** The destination; in a folder also the project's core files, which keep their names. */
export const copied: Writes = (given, words) => {
  const at = words.findIndex(({ text }) => /^(?:-[a-zA-Z]*t|--target-directory(?:=.*)?)$/s.test(text));
  const isAttached = words[at]?.text.includes('=');
  const word = isAttached ? words[at] : at >= 0 ? words[at + 1] : given.length > 1 ? given.at(-1) : undefined;
  if (!word) return [];
  const destination = certain(word, isAttached ? '--target-directory=' : '');
  const folder = destination.path.text;
  if (!/(?:^|[\\/])\.{0,2}$/.test(folder)) return [destination];
  const inFolder = given.flatMap((source): WrittenFile[] => {
    const name = source.text.replace(/^.*[\\/]/s, '');
    const text = `${folder}/${name}`;
    const isCore = source !== word && CRITICAL_PATTERNS.test(name);
    return isCore ? [{ word: source, path: { text, live: ' '.repeat(text.length) }, isGuess: false }] : [];
  });
  return [destination, ...inFolder];
};

/** What stands behind an option, or is stuck to it with "=". */
export const behindOption =
  (option: RegExp): Writes =>
  (_, words) =>
    words.flatMap((word, at) => (option.test(words[at - 1]?.text ?? '') ? [guessed(certain(word))] : []));

/** The archive that `tar` packs into, or the folder that it unpacks to. */
export const archived: Writes = (given, words) => {
  // Its first word needs no dash.
  const texts = words.map(({ text }, at) => (at === 0 ? text.replace(/^(?=\w)/, '-') : text));
  const isUnpacking = texts.some((text) => /^-[a-zA-Z]*x|^--(?:extract|get)$/.test(text));
  return behindOption(isUnpacking ? /^(?:-C|--directory)$/ : /^-?(?=[a-zA-Z]*c)[a-zA-Z]*f$/)(given, words);
};
