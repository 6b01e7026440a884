import type { ShellWord } from './shell-line';

/** Tells whether a program only reads when it is given these words. */
export type ReadsWith = (words: readonly ShellWord[]) => boolean;

interface OptionRules {
  /** Letters of short options; several may stand in one word. */
  short?: string;
  /** Letters of short options that take the rest of their word, or the next one, as value. */
  valued?: string;
  /** Long options by their whole name: a shortened one may mean another. */
  long?: string;
  /** What else counts as an option. */
  other?: RegExp;
}

/**
 * Allows the options that are listed, and any operands. A word that begins with "-" counts as an option also where it
 * is the value of another: what a program takes for a value differs between systems.
 */
export function allowedOptions({ short = '', valued = '', long = '', other }: OptionRules): ReadsWith {
  const cluster = new RegExp(`^-[${short}]*${valued && `(?:[${valued}].*)?`}$`);
  const names = new Set(long.split(' '));
  return (words) =>
    words.every(({ text, live }) => {
      // The shell may put an option in the place of a variable, and files may be named like options.
      if (/^[*?[]|\$/.test(live)) return false;
      if (!text.startsWith('-') || text === '--' || other?.test(text)) return true;
      return text.startsWith('--') ? names.has(text.slice(2).split('=')[0]!) : cluster.test(text);
    });
}

export const textsOf = (words: readonly ShellWord[]): string[] => words.map(({ text }) => text);

/** The words that are no options; "-" is standard input. */
export const operandsOf = (words: readonly ShellWord[]): string[] => textsOf(words).filter((text) => !/^-./.test(text));

/** The values of an option, given in its own word or in the next one. */
export function valuesOf(words: readonly ShellWord[], letter: string, name: string): string[] {
  const option = new RegExp(`^(?:-[a-zA-Z]*?${letter}|--${name}(?:=|$))(.*)$`, 's');
  return words.flatMap(({ text }, at) => {
    const value = option.exec(text)?.[1];
    return value === undefined ? [] : [value || (words[at + 1]?.text ?? '')];
  });
}
