import { linesOf } from '../../../../base/data/shared/text';
import { BROAD_MATCHERS, indentOf, type MatchResult, type Strategy } from './edit-matchers';
import { unescapeLike, unescapeUnicodeLike } from './escapes';
import { computeDiff } from './line-diff';
import { withoutNumbersLike } from './line-numbers';
import { keepSigns, plainSigns, wrongKinds } from './signs';

type Match = Extract<MatchResult, { status: 'matched' }>;

const isBlank = (line: string): boolean => line.trim() === '';

/**
 * What takes the place of the matched text, which stands between the two of `beside`. null where that can't be told, or
 * where the search has left out a line that the new text has.
 */
export function fitReplacement(
  match: Match,
  oldString: string,
  newString: string,
  beside: readonly string[],
): string | null {
  const { strategy, actualString } = match;
  const isExact = strategy === 'exact';
  const fitting = isExact ? newString : fitTolerant(match, oldString, newString);
  const isNothing = fitting === null || (!isExact && fitting === actualString);
  if (isNothing || repeatsNeighbour(beside, actualString, fitting, isExact)) return null;
  return isExact && losesIndentation(beside[0]!, actualString, fitting) ? null : fitting;
}

const BRACKETS = /^\s*[()[\]{},;]+$/;

const PAIRS = ['()', '[]', '{}'] as const;
type Pair = (typeof PAIRS)[number];

/** By how many brackets of a kind a text closes more than it opens. */
const surplusIn = (text: string, [open, close]: Pair): number => text.split(close!).length - text.split(open!).length;

const beginsClosed = (line: string): boolean => /^\s*[)\]}]/.test(line);

/**
 * How the line is indented with the nearest bracket whose partner lies beyond that side of a text. null: all have theirs;
 * undefined: partners lack on the other side.
 */
function unpaired(text: string, pair: Pair, side: 'end' | 'beginning'): string | null | undefined {
  const [own, other] = side === 'end' ? pair : [...pair].reverse();
  let waiting = 0;
  for (let i = 0; i < text.length; i++) {
    const at = side === 'end' ? text.length - 1 - i : i;
    if (text[at] === other) waiting++;
    else if (text[at] === own && waiting-- === 0) return indentOf(text.slice(text.lastIndexOf('\n', at) + 1, at));
  }
  return waiting > 0 ? undefined : null;
}

/**
 * Whether an edit closes a block once more than it is open: the search has left its closing line out, or there is one too
 * many. The line that closed it so far, and is indented like its beginning, would then close another one.
 */
function closesTwice([before, after]: readonly string[], found: string, text: string): boolean {
  const closing = (part: string): string => linesOf(part).filter(beginsClosed).join('');
  return PAIRS.some((pair) => {
    const isClosedMore = [(part: string) => part, closing].every(
      (of) => surplusIn(of(text), pair) > surplusIn(of(found), pair),
    );
    if (!isClosedMore) return false;
    const end = unpaired(after!, pair, 'beginning');
    return unpaired(before + found, pair, 'end') === end && unpaired(before + text, pair, 'end') !== end;
  });
}

/**
 * Whether a new text begins or ends with what stands beside its place. An exact search is taken at its word, but for
 * lines with words and those of brackets: nobody wants one twice.
 */
function repeatsNeighbour(beside: readonly string[], found: string, text: string, isExact: boolean): boolean {
  const [before, after] = beside;
  const [above, indent] = ['', ...before!.split('\n')].slice(-2) as [string, string];
  const below = after!.replace(/^\n/, '').split('\n')[0]!;
  const [old, now] = [linesOf(found), linesOf(text)];
  const repeats = (line: string, at: number): boolean => {
    const count = (lines: readonly string[]): number => lines.filter((other) => other === line).length;
    return (
      now.at(at) === line &&
      // As many lines as before take the place of those that were searched.
      !(isExact && now.length === old.length) &&
      (isExact ? BRACKETS.test(line) || /\p{L}{3}/u.test(line) : !isBlank(line)) &&
      count(now) > count(old)
    );
  };
  const isIndentedTwice = indent !== '' && isBlank(indent) && text.startsWith(indent) && !/^\s/.test(found);
  return repeats(above, 0) || repeats(below, -1) || closesTwice(beside, found, text) || (isIndentedTwice && !isExact);
}

/**
 * Whether a line was searched without its indentation, and the lines that take its place have none either, so that only the
 * first of them would get it; or a later line would, which has its own.
 */
function losesIndentation(before: string, found: string, text: string): boolean {
  const indent = before.slice(before.lastIndexOf('\n') + 1);
  if (indent === '' || !isBlank(indent) || /^\s/.test(found)) return false;
  const [first, ...added] = text.split('\n') as [string, ...string[]];
  const [searched, ...later] = found.split('\n');
  if (first !== searched && !isBlank(first) && later.includes(first)) return true;
  if (!later.every(isBlank)) return false;
  return added.some((line) => !isBlank(line) && !BRACKETS.test(line)) && !added.some((line) => line.startsWith(indent));
}

/** What search and replacement share stays as the file has it, and what the search misquoted is put right in the rest. */
function fitTolerant(match: Match, oldString: string, newString: string): string | null {
  const { strategy, actualString } = match;
  if (strategy === 'escape_normalized' && quotesFile(match, oldString, newString)) return newString;
  if (strategy !== 'quote_normalized' && !BROAD_MATCHERS.has(strategy))
    return normalizeReplacementForMatch(strategy, oldString, newString);
  // The last line of a file may lack the line break that the search ends in.
  const lacksBreak = oldString.endsWith('\n') && !actualString.endsWith('\n');
  const [before, after] = [oldString, newString].map((text) =>
    (lacksBreak ? text.replace(/\n$/, '') : text).split('\n'),
  ) as [string[], string[]];
  return fitLines(before, actualString.split('\n'), after)?.join('\n') ?? null;
}

/** Whether the replacement has a line with backslashes as the file has it: then only the search was escaped. */
function quotesFile({ actualString }: Match, oldString: string, newString: string): boolean {
  const [before, after] = [oldString, newString].map((text) => new Set(text.split('\n'))) as [Set<string>, Set<string>];
  return actualString.split('\n').some((line) => line.includes('\\') && after.has(line) && !before.has(line));
}

/** The replacement with that undone which had to be undone in the search. */
function normalizeReplacementForMatch(strategy: Strategy, oldString: string, newString: string): string | null {
  if (strategy === 'line_number_prefix_stripped') return withoutNumbersLike(oldString, newString);
  return strategy === 'escape_normalized'
    ? unescapeLike(oldString, newString)
    : unescapeUnicodeLike(oldString, newString);
}

function fitLines(before: readonly string[], inFile: readonly string[], now: readonly string[]): string[] | null {
  const isOther = before.map((line, i) => plainSigns(line).trim() !== plainSigns(inFile[i]!).trim());
  const isMoved = before.some((line, i) => !isBlank(line) && indentOf(line) !== indentOf(inFile[i]!));
  const isLike = isMoved ? whoseIndentation(before, inFile, now) : 'search';
  if (isLike === null) return null;
  if (isLike === 'file') {
    const indented = before.map((line, i) => indentOf(inFile[i]!) + line.trimStart());
    return fitLines(indented, inFile, now);
  }
  // A line that stands in the new text as in the file stays, however the search had it.
  const after = now.map((line) => (before.includes(line) ? line : (before[inFile.indexOf(line)] ?? line)));
  const diff = computeDiff(before, after);
  // What reads differently in the file is not what was to be replaced; and of two lines that only the file tells apart
  // nobody knows which one is to go.
  const isUnclear = (i: number): boolean =>
    isOther[i]! ||
    before.some(
      (line, j) => line === before[i] && after.includes(line) && inFile[j]!.trimEnd() !== inFile[i]!.trimEnd(),
    );
  if (diff.some((entry) => (entry.type === 'delete' || entry.type === 'modify') && isUnclear(entry.left_line - 1)))
    return null;
  const indent = isMoved ? indentation(before, inFile) : (line: string) => line;
  const kinds = wrongKinds(before.join('\n'), inFile.join('\n'));
  const lines: (string | null)[] = [];
  let [i, j] = [0, 0];
  // For the new lines between two that stay.
  const fitUpTo = (left: number, right: number): void => {
    const [search, found] = [before.slice(i, left).join('\n'), inFile.slice(i, left).join('\n')];
    let text: string | null = after.slice(j, right).join('\n');
    for (const kind of kinds) text = text && keepSigns(kind, search, found, text);
    if (right > j) lines.push(...(text?.split('\n').map(indent) ?? [null]));
    [i, j] = [left + 1, right + 1];
  };
  for (const entry of diff) {
    if (entry.type !== 'context') continue;
    fitUpTo(entry.left_line - 1, entry.right_line - 1);
    lines.push(inFile[entry.left_line - 1]!);
  }
  fitUpTo(before.length, after.length);
  return lines.includes(null) ? null : (lines as string[]);
}

/** Whose indentation the replacement has, where the search has another than the file. null: nobody knows. */
function whoseIndentation(
  before: readonly string[],
  inFile: readonly string[],
  after: readonly string[],
): 'file' | 'search' | null {
  const shared = (lines: readonly string[]): number =>
    after.filter((line) => !isBlank(line) && lines.includes(line)).length;
  const begin = (lines: readonly string[]): string => indentOf(lines.find((line) => !isBlank(line)) ?? '');
  const [withFile, withSearch] = [shared(inFile), shared(before)];
  // Into a new block or out of one, lines may as well have been moved on purpose.
  if (withFile > withSearch) return begin(before).startsWith(begin(after)) ? null : 'file';
  if (withSearch > 0) return 'search';
  if (after.every(isBlank) || begin(after) === begin(before)) return 'search';
  return begin(after) === begin(inFile) ? 'file' : null;
}

/** How the file indents a line that the search's hand has written; null where that can't be told. */
function indentation(before: readonly string[], inFile: readonly string[]): (line: string) => string | null {
  const pairs = before.flatMap((line, i) => (isBlank(line) ? [] : [[indentOf(line), indentOf(inFile[i]!)] as const]));
  const known = new Map(pairs);
  if (pairs.some(([written, found]) => known.get(written) !== found)) return (line) => (isBlank(line) ? line : null);
  const [written, found] = [...known].sort(([a], [b]) => a.length - b.length)[0] ?? ['', ''];
  // Of two indentations alone nobody knows whether the deeper ones differ by as much or by as many times.
  const isMoved =
    (known.size > 1 || written === '' || written === found) &&
    pairs.every(([from, to]) => from.startsWith(written) && to === found + from.slice(written.length));
  return (line) => {
    const indent = indentOf(line);
    const text = line.slice(indent.length);
    if (text === '') return line;
    if (known.has(indent)) return known.get(indent)! + text;
    const moved = found + indent.slice(written.length);
    return isMoved && indent.startsWith(written) && new Set(moved).size === 1 ? moved + text : null;
  };
}
