import { type Arguments, optionTable, optionWords, parseArguments } from './options';

/** A file or folder that a search leaves out, wherever it has this name. */
export interface LeftOut {
  name: string;
  isFolder: boolean;
}

/** What a program that only reads gets, put together from what was asked for. */
export interface ReadingCall {
  args: string[];
  /** The files and folders that it is pointed to. */
  files: string[];
  /** It also prints what lies below folders among them: "links" also what links there lead to. */
  searches?: 'files' | 'links';
  /** Of such a search, its words when it leaves out some files and folders. */
  argsWithout?(leftOut: readonly LeftOut[]): string[];
  /** It only tells of them, and opens none. */
  onlyNames?: boolean;
  /** Absolute names that aren't there could stand for something else than a file. */
  mustExist?: boolean;
}

interface Circumstances {
  platform: string;
  /** It gets the output of another program. */
  isPipedInto: boolean;
}

/** null when a program may do more than read with these words. */
export type Reader = (words: readonly string[], circumstances: Circumstances) => ReadingCall | null;

/** The words behind a program's name, options first. */
export function wordsFor({ options, operands }: Arguments, own: readonly string[] = []): string[] {
  const end = operands.some((word) => /^-./.test(word)) ? ['--'] : [];
  return [...optionWords(options), ...own, ...end, ...operands];
}

type Accepts = (given: Arguments) => boolean;

const reader =
  (
    letters: string,
    names: string,
    accepts: Accepts,
    callOf: (operands: string[]) => Omit<ReadingCall, 'args'>,
  ): Reader =>
  (words) => {
    const given = parseArguments(words, optionTable(letters, names));
    return given && accepts(given) ? { args: wordsFor(given), ...callOf(given.operands) } : null;
  };

/** A program that reads the files that it is given. */
export const ofFiles = (letters = '', names = '', accepts: Accepts = () => true): Reader =>
  reader(letters, names, accepts, (files) => ({ files }));

/** A program that tells of files without a look into them. */
export const ofNames = (letters = '', names = ''): Reader =>
  reader(
    letters,
    names,
    () => true,
    (files) => ({ files, onlyNames: true }),
  );

/** A program whose operands only are texts. */
export const ofTexts = (letters = '', names = '', accepts: Accepts = () => true): Reader =>
  reader(letters, names, accepts, () => ({ files: [] }));

/** A program that takes its words as they stand. */
export const asWritten =
  (accepts: (words: readonly string[]) => boolean = () => true): Reader =>
  (words) =>
    accepts(words) ? { args: [...words], files: [] } : null;
