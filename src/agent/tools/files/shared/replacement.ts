import {
  BROAD_MATCHERS,
  indentOf,
  type MatchResult,
  normalizeReplacementForMatch,
  preserveQuoteStyle,
  type Strategy,
} from './edit-matchers';

type Match = Extract<MatchResult, { status: 'matched' }>;

const isEscaped = (strategy: Strategy): boolean => /escape/.test(strategy);
const isBlank = (line: string): boolean => line.trim() === '';

/**
 * What takes the place of the matched text. After a tolerant match, lines that search and replacement share at both ends
 * stay as the file has them, and what the search misquoted is put right in the others. null where that can't be told.
 */
export function fitReplacement(match: Match, oldString: string, newString: string): string | null {
  const { strategy, actualString } = match;
  if (strategy === 'exact') return newString;
  // The last line of a file may lack the line break that the search ends in.
  const lacksBreak = BROAD_MATCHERS.has(strategy) && oldString.endsWith('\n') && !actualString.endsWith('\n');
  const [before, after] = [oldString, newString].map((text) =>
    (lacksBreak ? text.replace(/\n$/, '') : text).split('\n'),
  ) as [string[], string[]];
  // A search with written-out line breaks has fewer lines than what it found.
  const inFile = isEscaped(strategy)
    ? before.map((line) => normalizeReplacementForMatch(strategy, line))
    : actualString.split('\n');

  const start = sharedLines(before, after);
  const end = sharedLines(before.slice(start).reverse(), after.slice(start).reverse());
  const replaced = before.slice(start, before.length - end);
  const isOther = replaced.some((line, i) => inFile[start + i]!.trim() !== line.trim());
  if (strategy === 'block_anchor' && isOther) return null;
  const written = undoAsInSearch(strategy, oldString, after.slice(start, after.length - end).join('\n'));
  // Quotes as in the replaced lines; where these have none, as in all that was found.
  const likeLines = preserveQuoteStyle(
    replaced.join('\n'),
    inFile.slice(start, inFile.length - end).join('\n'),
    written,
  );
  const changed = preserveQuoteStyle(oldString, actualString, likeLines).split('\n');
  const fitting = BROAD_MATCHERS.has(strategy) ? reindent(changed, before, inFile, after) : changed;
  if (!fitting) return null;
  const middle = after.length === start + end ? [] : fitting;
  return [...inFile.slice(0, start), ...middle, ...inFile.slice(inFile.length - end)].join('\n');
}

/** Undoes in a new text what had to be undone in the search. */
function undoAsInSearch(strategy: Strategy, oldString: string, text: string): string {
  // Beside real line breaks, which the search had none of, escapes are meant as they stand.
  const isMeant = isEscaped(strategy) && text.includes('\n') && !oldString.includes('\n');
  return isMeant ? text : normalizeReplacementForMatch(strategy, text);
}

function sharedLines(a: readonly string[], b: readonly string[]): number {
  const length = Math.min(a.length, b.length);
  for (let i = 0; i < length; i++) if (a[i] !== b[i]) return i;
  return length;
}

/** Moves lines as far as the file's lie from the searched ones; null when these don't all lie equally far. */
function reindent(
  lines: readonly string[],
  before: readonly string[],
  inFile: readonly string[],
  after: readonly string[],
): string[] | null {
  const begin = (text: readonly string[]): string => indentOf(text.find((line) => !isBlank(line)) ?? '');
  if (lines.every(isBlank) || begin(before) !== begin(after)) return [...lines];
  const moves = before.flatMap((line, i) => (isBlank(line) ? [] : [moveBetween(indentOf(line), indentOf(inFile[i]!))]));
  const { from, to } = moves[0]!;
  if (moves.some((move) => move.from !== from || move.to !== to)) return null;
  if (lines.some((line) => !isBlank(line) && !line.startsWith(from))) return null;
  return lines.map((line) => (isBlank(line) ? line : to + line.slice(from.length)));
}

/** What changes at the beginning of one indentation to make it the other. */
function moveBetween(indent: string, wanted: string): { from: string; to: string } {
  let shared = 0;
  while (shared < Math.min(indent.length, wanted.length) && indent.at(-1 - shared) === wanted.at(-1 - shared)) shared++;
  return { from: indent.slice(0, indent.length - shared), to: wanted.slice(0, wanted.length - shared) };
}
