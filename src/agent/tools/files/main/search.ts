import { readFileSync, statSync } from 'node:fs';
import { withoutMark } from '../shared/encoding';
import { namesCr } from '../shared/patterns';

const MAX_SEARCHED_BYTES = 1024 * 1024;

export function isSearchable(path: string): boolean {
  try {
    return statSync(path).size <= MAX_SEARCHED_BYTES;
  } catch {
    return false;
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

/** "" for a file that can't be read. */
export function searchedText(path: string): string {
  try {
    return withoutMark(readFileSync(path, 'utf8'));
  } catch {
    return '';
  }
}

/** The indexes of the lines that fit. The CR before a line's break is none of its text, unless the pattern names it. */
export function fittingLines(lines: readonly string[], pattern: string, fits: (line: string) => boolean): number[] {
  const isWhole = namesCr(pattern);
  return lines.flatMap((line, i) => (fits(isWhole || !line.endsWith('\r') ? line : line.slice(0, -1)) ? [i] : []));
}
