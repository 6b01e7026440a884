import type { ShellWord } from '../steps';

const SWITCH = /^\/[a-z]+(?::|$)/i;
export const isOption = (text: string, isWindows: boolean): boolean =>
  text.startsWith('-') || (isWindows && SWITCH.test(text));

/** A script in a file, or behind an option of its own: the first operand is a path. */
const OTHER_SCRIPT = /^-(?!i)[a-zA-Z]*[ef]|^--(?:ex?|exp\w*|reg\w*|fi?l?e?)(?:=|$)/;
/** What edits its files in place; macOS wants an ending for the old one behind it, be it an empty one. */
export const IN_PLACE = /^(?:-[nErsuz]*i|--in-place)/;

/** The pattern or script of a program whose first operand is one. `valued`: options that take the next word. */
export const scripted =
  (valued = /(?!)/, otherScript = OTHER_SCRIPT) =>
  (words: readonly ShellWord[], isWindows: boolean): readonly ShellWord[] => {
    const before = (at: number): string => words[at - 1]?.text ?? '';
    if (words.some(({ text }) => otherScript.test(text)))
      return words.filter((_, at) => /^-[a-zA-Z]*e$/.test(before(at)));
    const first = words.find(({ text }, at) => {
      const isEnding = text === '' && IN_PLACE.test(before(at));
      return !isOption(text, isWindows) && !isEnding && !valued.test(before(at));
    });
    return first ? [first] : [];
  };
