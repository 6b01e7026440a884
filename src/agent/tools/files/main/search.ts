import { readFileSync, statSync } from 'node:fs';
import { withoutMark } from '../shared/encoding';

const MAX_SEARCHED_BYTES = 1024 * 1024;

export function isSearchable(path: string): boolean {
  try {
    return statSync(path).size <= MAX_SEARCHED_BYTES;
  } catch {
    return false;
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

/** The indexes of the lines that fit. */
export function fittingLines(lines: readonly string[], fits: (line: string) => boolean): number[] {
  return lines.flatMap((line, i) => (fits(line) ? [i] : []));
}
