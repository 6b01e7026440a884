import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { shownText } from '../../../../base/files/main/lossless-text';
import { firstBytes } from '../../../../base/files/main/text-file';
import { decodeUserText, holdsText } from '../../../../base/files/main/user-text';
import { namesCr } from '../shared/patterns';
import { isSupported } from './office-extract';
import { denialCheck, type SearchRoot } from './walk';

const MAX_SEARCHED_BYTES = 50 * 1024 * 1024;
const PROBE_BYTES = 8192;
const FIRST_BYTES = 64 * 1024;
/** Only files that are no text have such characters beside others that nobody can read. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these tell text from other bytes
const CONTROLS = /[\0-\x08\x0E-\x1A\x1C-\x1F]/;

/** Whether a file is small enough to be read among many. */
function isSearchable(path: string): boolean {
  try {
    return statSync(path).size <= MAX_SEARCHED_BYTES;
  } catch {
    return false;
  }
}

/** The files that a search has left out. */
interface LeftOut {
  /** Nobody reads so large ones among many. */
  tooLarge: string[];
  /** Files that hold logins, or that the user's rules keep from searches, whatever stands in them. */
  withheld: string[];
  /** Word, Excel and PDF files: their text has to be taken out first. */
  documents: string[];
}

export interface SearchAnswer<Found> extends LeftOut {
  found: Found[];
}

/** What stands in the files of a search. */
export class SearchedFiles {
  readonly leftOut: LeftOut = { tooLarge: [], withheld: [], documents: [] };
  private readonly isDenied: (path: string) => boolean;

  constructor(root: SearchRoot) {
    this.isDenied = denialCheck(root);
  }

  /** null for a file that is left out. One that is `named` itself is searched whatever its size and secrets. */
  textOf(path: string, shown: string, isNamed = false): string | null {
    const reason = this.reasonToLeaveOut(path, isNamed);
    if (!reason) return searchedText(path);
    this.leftOut[reason].push(shown);
    return null;
  }

  private reasonToLeaveOut(path: string, isNamed: boolean): keyof LeftOut | null {
    if (!isNamed && this.isDenied(path)) return 'withheld';
    if (isSupported(extname(path))) return 'documents';
    return isNamed || isSearchable(path) ? null : 'tooLarge';
  }
}

/** Tells outside where a search is, and what to leave out. */
export interface SearchCourse {
  /** Shared with the main process: the name of the file that is searched now. */
  place: Uint8Array;
  givenUp: readonly string[];
  /** The last of them ends the search. */
  endsEarly: boolean;
}

export function* inCourse<File>(
  files: Iterable<File>,
  nameOf: (file: File) => string,
  { place, givenUp, endsEarly }: SearchCourse,
): Generator<File> {
  for (const file of files) {
    const name = nameOf(file);
    if (endsEarly && name === givenUp.at(-1)) return;
    if (givenUp.includes(name)) continue;
    place.fill(0);
    place.set(Buffer.from(name).subarray(0, place.length));
    yield file;
  }
}

/** "" for a file that can't be read, and for pictures, archives and the like. */
function searchedText(path: string): string {
  try {
    const first = firstBytes(path, FIRST_BYTES);
    if (!holdsText(first, PROBE_BYTES)) return '';
    const decoded = decodeUserText(first.length < FIRST_BYTES ? first : readFileSync(path));
    const isText = decoded && (decoded.strays.size === 0 || !CONTROLS.test(decoded.text.slice(0, PROBE_BYTES)));
    return isText ? shownText(decoded) : '';
  } catch {
    return '';
  }
}

/** The indexes of the lines that fit. The CR before a line's break is none of its text, unless the pattern names it. */
export function fittingLines(lines: readonly string[], pattern: string, fits: (line: string) => boolean): number[] {
  const isWhole = namesCr(pattern);
  return lines.flatMap((line, i) => (fits(isWhole || !line.endsWith('\r') ? line : line.slice(0, -1)) ? [i] : []));
}
