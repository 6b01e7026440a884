import { ASSIGNMENT } from '../../../shared/command-safety';
import type { ShellWord } from '../steps';
import { placeOfAction } from './options';

/** What stands in a file, or is a task of the project, with the words for it. */
export interface FileRun {
  file: ShellWord;
  words: readonly ShellWord[];
  isCode?: boolean;
}

/** What a program runs besides itself. */
export type Run =
  /** A program with its words. `isGuess`: only if there is one of this name. */
  | { words: readonly ShellWord[]; isGuess?: boolean }
  /** Commands for a shell. */
  | { text: readonly ShellWord[] }
  /** A script in the program's own language. */
  | { code: ShellWord }
  | FileRun
  /** Whatever it gets as input: commands, or a script in its own language. */
  | { input: 'text' | 'code' };

export type Runs = (words: readonly ShellWord[]) => readonly Run[];

const NEVER = /(?!)/;

/** Where the first word stands that is no option, nor the value of one. `own`: how many words besides come before. */
function placeBehind(words: readonly ShellWord[], valued: RegExp, own: number): number {
  let at = 0;
  for (let left = own; at < words.length; at++) {
    const { text } = words[at]!;
    if (text.startsWith('-')) at += Number(valued.test(text));
    else if (left-- <= 0) break;
  }
  return at;
}

/** The program behind it, and behind the variables that are set for it. `valued`: options that take the next word. */
export const behind =
  (valued = NEVER, own = 0): Runs =>
  (words) => {
    const given = words.slice(placeBehind(words, valued, own));
    const first = given.findIndex(({ text }) => !ASSIGNMENT.test(text));
    return first < 0 ? [] : [{ words: given.slice(first) }];
  };

/** The same of programs whose options nobody knows: what follows one is its value, or the program already. */
export const somewhereBehind =
  (own = 0): Runs =>
  (words) => {
    const isOption = (text = ''): boolean => /^-[^=]+$/.test(text) && text !== '--';
    const places = words.flatMap(({ text }, at) => (/^-/.test(text) || ASSIGNMENT.test(text) ? [] : [at])).slice(own);
    const sure = places.findIndex((at) => !isOption(words[at - 1]?.text));
    const last = sure < 0 ? places.length - 1 : sure;
    // The last one is the program, if there is any.
    return places.slice(0, last + 1).map((at, i) => ({ words: words.slice(at), isGuess: i < last }));
  };

/** Commands in the word behind an option, or stuck to it. */
export const optionText =
  (option: RegExp): Runs =>
  (words) =>
    words.flatMap((word, at) => {
      const [found] = option.exec(word.text) ?? [];
      if (found === undefined) return [];
      const rest = { text: word.text.slice(found.length), live: word.live.slice(found.length) };
      const text = rest.text ? rest : words[at + 1];
      return text ? [{ text: [text] }] : [];
    });

/** All its words are commands, put together. */
export const joined =
  (valued = NEVER, own = 0): Runs =>
  (words) => {
    const text = words.slice(placeBehind(words, valued, own));
    return text.length > 0 ? [{ text }] : [];
  };

/** The first that finds something. */
export const either =
  (...all: readonly Runs[]): Runs =>
  (words) =>
    all.map((runs) => runs(words)).find((found) => found.length > 0) ?? [];

/** By the first word that is no general option. */
export const onAction =
  (...cases: readonly (readonly [action: RegExp, runs: Runs])[]): Runs =>
  (words) => {
    const at = placeOfAction(words.map(({ text }) => text));
    const runs = cases.find(([action]) => action.test(words[at]?.text ?? ''))?.[1];
    return runs?.(words.slice(at + 1)) ?? [];
  };

/** A task of the project that the first word names. */
export const task: Runs = (words) => {
  const at = words.findIndex(({ text }) => !text.startsWith('-'));
  return at < 0 ? [] : [{ file: words[at]!, words: words.slice(at + 1) }];
};

export const actionAsTask: Runs = (words) => task(words.slice(placeOfAction(words.map(({ text }) => text))));

/** Each word names a task. */
export const tasks: Runs = (words) =>
  words.flatMap((file, at) => (/^-|=/.test(file.text) ? [] : [{ file, words: words.slice(at + 1) }]));

/** A program that runs a script: from an option, a file, or as it comes. */
export const language =
  (script: RegExp, valued = NEVER, module = NEVER): Runs =>
  (words) => {
    for (let at = 0; at < words.length; at++) {
      const word = words[at]!;
      const { text } = word;
      const next = words[at + 1];
      const [option] = script.exec(text) ?? [];
      if (option !== undefined) {
        const rest = { text: text.slice(option.length), live: word.live.slice(option.length) };
        const code = rest.text ? rest : next;
        return code ? [{ code }] : [];
      }
      if (module.test(text)) return next ? [{ words: words.slice(at + 1) }] : [];
      if (text === '-' || /^\/(?:dev|proc)\//.test(text)) return [{ input: 'code' }];
      if (!text.startsWith('-')) return [{ file: word, words: words.slice(at + 1), isCode: true }];
      if (valued.test(text)) at++;
    }
    return words.some(({ text }) => /^(?:-[vVh]|--(?:version|help))$/.test(text)) ? [] : [{ input: 'code' }];
  };

/** Commands behind "-c", in a file, or as they come. */
export const shell: Runs = (words) => {
  for (let at = 0; at < words.length; at++) {
    const { text } = words[at]!;
    if (/^-[a-zA-Z]*c$/.test(text)) {
      const script = words.slice(at + 1).find((word) => !/^[-+]/.test(word.text));
      return script ? [{ text: [script] }] : [];
    }
    if (/^[-+][a-zA-Z]*[oO]$/.test(text)) at++;
    else if (text === '-' || text === '-s' || /^\/(?:dev|proc)\//.test(text)) return [{ input: 'text' }];
    else if (!/^[-+]/.test(text)) return [{ file: words[at]!, words: words.slice(at + 1) }];
  }
  return words.some(({ text }) => text === '--version') ? [] : [{ input: 'text' }];
};
