import { CRITICAL_PATTERNS } from '../../tools/shared/core-files';
import { editsInPlace, isOption, MOVING, nameSet, textsOf } from './program-words';
import type { ShellWord } from './shell-line';
import type { StartedProgram } from './started-programs';

/** A file that a program is told to write, whatever its name looks like. */
export interface WrittenFile {
  /** The word from which the name is taken. */
  word: ShellWord;
  /** As long as it names the file itself, the same word. */
  path: ShellWord;
  /** Maybe it is only read: enough to ask about it, not to refuse it. */
  isGuess: boolean;
}

const COPYING = nameSet('cp copy xcopy robocopy copy-item');
/** They write their last operand, which may be a folder. */
const LINKING = nameSet('ln install rsync truncate');
/** They change all that they are given, and nothing in it. */
const CHANGING = nameSet('chmod chown chgrp mkfifo');
/** They write the last one of several operands. */
const CONVERTING = nameSet('scp ffmpeg convert magick split');
const DOWNLOADING = nameSet('dd curl wget');

/** With their first word: they make files in the folder where they work, whatever they are given. */
const FILLS_FOLDER =
  /^(?:git (?:clone|init|pull)|(?:npm|pnpm|yarn|bun) (?:i|ci|install|add|init|create)|tar -?[a-z]*x|(?:unzip|wget|make) |curl -[a-zA-Z]{0,9}O)/;

/** Options of many programs; the next word, or what follows "=", is what they write. */
const OUTPUT = /^(?:-[oO]|--(?:output|out|outfile|output-document|directory-prefix))$/;
const OUTPUT_VALUE =
  /^(?:(?:of|--(?:output|out|outfile|output-document|directory|directory-prefix))=(?=.)|-[oO](?=\.\.|\/))/;
/** The same of programs that unpack. */
const UNPACKS_TO = new Map([
  ['tar', /^(?:-C|--directory)$/],
  ['unzip', /^-d$/],
  ['wget', /^-P$/],
]);

const HERE: ShellWord = { text: './', live: '  ' };

export function filesWrittenBy(started: StartedProgram, isWindows: boolean): WrittenFile[] {
  const { name } = started;
  const texts = new Set(textsOf(started, isWindows));
  const words = started.words.filter((word) => !/^[;+]$/.test(word.text) && !texts.has(word));
  const operands = words.filter(({ text }) => !isOption(text, isWindows));
  if (/^(?:tee|sponge)$/.test(name) || editsInPlace(started)) return operands.map((word) => certain(word));
  if (COPYING.has(name) || MOVING.has(name)) return filesCopied(words, operands);
  const core = operands
    .map((word) => certain(word, /^(?:of=)?(?:\.\/)?/.exec(word.text)![0]))
    .filter(({ path }) => CRITICAL_PATTERNS.test(path.text));
  const outputs = [
    ...outputsAmong(started).filter(({ word }) => !texts.has(word)),
    ...(LINKING.has(name) ? linked(operands) : []),
    ...(CONVERTING.has(name) ? linked(operands.slice(1)) : []),
    ...foldersMade(name, operands).map((word) => certain(word)),
    ...(CHANGING.has(name) ? operands.map((word) => certain(word)) : []),
    ...(FILLS_FOLDER.test(`${name} ${started.words[0]?.text}`) ? [{ word: started.program, path: HERE }] : []),
  ];
  return [
    ...(LINKING.has(name) || DOWNLOADING.has(name) ? core : []),
    ...outputs.map((output) => ({ ...output, isGuess: !CRITICAL_PATTERNS.test(output.path.text) })),
  ];
}

/** The names of files that a program may put another text in the place of; some of them may not be there. */
export function filesReplacedBy({ name, words }: StartedProgram): string[] {
  const [options, operands] = [true, false].map((isWanted) =>
    words.map(({ text }) => text).filter((text) => text.startsWith('-') === isWanted),
  ) as [string[], string[]];
  if (/^(?:tee|sponge)$/.test(name)) return options.some((text) => /^-(?:\w*a|-append)/.test(text)) ? [] : operands;
  const destination = operands.at(-1);
  if (!(COPYING.has(name) || MOVING.has(name)) || operands.length < 2) return [];
  // In a folder they keep their names.
  const names = operands.slice(0, -1).map((source) => source.replace(/^.*[\\/](?=.)/s, ''));
  return [destination!, ...names.map((own) => `${destination}/${own}`)];
}

/** `start`: what stands before the name in the same word. */
function certain(word: ShellWord, start = ''): WrittenFile {
  const path = start ? { text: word.text.slice(start.length), live: word.live.slice(start.length) } : word;
  return { word, path, isGuess: false };
}

/** The destination; in a folder also the project's core files, which keep their names. */
function filesCopied(words: readonly ShellWord[], operands: readonly ShellWord[]): WrittenFile[] {
  const at = words.findIndex(({ text }) => /^(?:-[a-zA-Z]*t|--target-directory(?:=.*)?)$/s.test(text));
  const isAttached = words[at]?.text.includes('=');
  const word = isAttached ? words[at] : at >= 0 ? words[at + 1] : operands.length > 1 ? operands.at(-1) : undefined;
  if (!word) return [];
  const destination = certain(word, isAttached ? '--target-directory=' : '');
  const folder = destination.path.text;
  if (!/(?:^|[\\/])\.{0,2}$/.test(folder)) return [destination];
  const inFolder = operands.flatMap((source): WrittenFile[] => {
    const name = source.text.replace(/^.*[\\/]/s, '');
    const text = `${folder}/${name}`;
    const isCore = source !== word && CRITICAL_PATTERNS.test(name);
    return isCore ? [{ word: source, path: { text, live: ' '.repeat(text.length) }, isGuess: false }] : [];
  });
  return [destination, ...inFolder];
}

function outputsAmong({ name, words }: StartedProgram): WrittenFile[] {
  // Its first word needs no dash.
  const isUnpacking = ({ text }: ShellWord, at: number): boolean =>
    /^-[a-zA-Z]*x|^--(?:extract|get)$/.test(at === 0 ? text.replace(/^(?=\w)/, '-') : text);
  const isPacking = name === 'tar' && !words.some(isUnpacking);
  const archive = isPacking ? /^-?(?=[a-zA-Z]*c)[a-zA-Z]*f$/ : /(?!)/;
  return words.flatMap((word, at): WrittenFile[] => {
    const before = words[at - 1]?.text ?? '';
    if (archive.test(before) || (name === 'zip' && isFirstOperand(word, words))) return [certain(word)];
    if (OUTPUT.test(before) || (!isPacking && UNPACKS_TO.get(name)?.test(before))) return [certain(word)];
    const [option] = OUTPUT_VALUE.exec(word.text) ?? [];
    return option ? [certain(word, option)] : [];
  });
}

const isFirstOperand = (word: ShellWord, words: readonly ShellWord[]): boolean =>
  word === words.find(({ text }) => !text.startsWith('-'));

/** New repositories, working trees and Python environments. */
function foldersMade(name: string, operands: readonly ShellWord[]): ShellWord[] {
  const [action = '', next = ''] = operands.map(({ text }) => text);
  if (name === 'git' && (action === 'init' || (action === 'worktree' && next === 'add'))) return operands.slice(1);
  // The first one behind it is where it comes from.
  if (name === 'git' && action === 'clone') return operands.slice(2);
  return name === 'virtualenv' || (/^(?:python[\d.]*|uv)$/.test(name) && action === 'venv') ? operands.slice(-1) : [];
}

/** "host:path" lies on another machine. */
const linked = (operands: readonly ShellWord[]): WrittenFile[] =>
  operands
    .slice(-1)
    .filter(({ text }) => !/^[\w.@-]+:/.test(text))
    .map((word) => certain(word));
