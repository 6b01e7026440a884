import { linesOf } from '../../../../base/data/shared/text';
import { unescapeUnicodeCharacters, unescapeVisibleCharacters } from './escapes';
import { numbersOf, withoutNumbers } from './line-numbers';
import { placeIn, plainSigns } from './signs';

export type Strategy =
  | 'exact'
  | 'quote_normalized'
  | 'line_number_prefix_stripped'
  | 'escape_normalized'
  | 'unicode_escape_normalized'
  | 'line_trimmed'
  | 'indentation_flexible'
  | 'block_anchor';

interface MatchRequest {
  /** The whole file, its lines ended by LF alone. */
  content: string;
  search: string;
  replaceAll: boolean;
}

export type MatchResult =
  | { status: 'matched'; actualString: string; strategy: Strategy; candidateCount: number }
  | { status: 'ambiguous'; strategy: Strategy; candidateCount: number }
  | { status: 'not_found' };

interface Candidate {
  /** The stretch of the file that would be replaced. */
  value: string;
  index: number;
}

const BLOCK_ANCHOR_MIN_SIMILARITY = 0.8;

/** From strict to loose: the first that finds anything decides. */
const COLLECTORS: Record<Strategy, (content: string, search: string) => Candidate[]> = {
  exact: collectSubstringCandidates,
  quote_normalized: collectPlain,
  line_number_prefix_stripped: collectNumberedLines,
  escape_normalized: (content, search) => collectUndone(content, search, unescapeVisibleCharacters(search)),
  unicode_escape_normalized: (content, search) => collectUndone(content, search, unescapeUnicodeCharacters(search)),
  line_trimmed: (content, search) => collectRuns(content, search, 1),
  indentation_flexible: (content, search) =>
    collectRuns(content, search, 2, (run, wanted) => removeCommonIndent(run) === removeCommonIndent(wanted)),
  block_anchor: collectAnchoredBlocks,
};

/** They take whole lines for what they resemble, which is too loose for a replacement everywhere. */
export const BROAD_MATCHERS: ReadonlySet<Strategy> = new Set(['line_trimmed', 'indentation_flexible', 'block_anchor']);

/** Which stretch of a file a model means that may not have copied it exactly. Refuses rather than guesses. */
export function findEditMatch({ content, search, replaceAll }: MatchRequest): MatchResult {
  const isBlank = search.trim() === '';
  for (const strategy of Object.keys(COLLECTORS) as Strategy[]) {
    if (BROAD_MATCHERS.has(strategy) && (replaceAll || isBlank)) continue;
    const candidates = COLLECTORS[strategy](content, search);
    if (candidates.length === 0) continue;
    const result = toMatchResult(strategy, candidates);
    const isDoubtful = result.status === 'matched' && BROAD_MATCHERS.has(strategy);
    return isDoubtful && isMeantElsewhere(content, search, result.actualString) ? { status: 'not_found' } : result;
  }
  return { status: 'not_found' };
}

/**
 * Whether a searched line that reads differently where it was found, or stands further in or out, has its own place in
 * the file: then that one's block is meant, and this one only looks alike.
 */
function isMeantElsewhere(content: string, search: string, found: string): boolean {
  const lines = content.split('\n');
  const [trimmed, indented] = [new Set(lines.map(trimmedPlain)), new Set(lines.map((line) => line.trimEnd()))];
  const run = found.split('\n');
  return linesOf(search).some((line, i) => {
    if (trimmedPlain(run[i]!) !== trimmedPlain(line))
      return trimmed.has(trimmedPlain(line)) || signsOf(run[i]!) !== signsOf(line);
    return indentOf(run[i]!) !== indentOf(line) && /\p{L}{3}/u.test(line) && indented.has(line.trimEnd());
  });
}

const trimmedPlain = (line: string): string => plainSigns(line).trim();

/** Where they differ, the search has misquoted them, and the replacement does so, too. */
const signsOf = (line: string): string => line.replace(/[^"'‘’“”\\<>&]/g, '');

function toMatchResult(strategy: Strategy, candidates: readonly Candidate[]): MatchResult {
  const values = new Set(candidates.map(({ value }) => value));
  const found = { strategy, candidateCount: candidates.length };
  return values.size === 1
    ? { status: 'matched', actualString: candidates[0]!.value, ...found }
    : { status: 'ambiguous', ...found };
}

function collectSubstringCandidates(content: string, search: string): Candidate[] {
  const candidates: Candidate[] = [];
  if (search === '') return candidates;
  for (let index = content.indexOf(search); index >= 0; index = content.indexOf(search, index + search.length))
    candidates.push({ value: search, index });
  return candidates;
}

function collectPlain(content: string, search: string): Candidate[] {
  const wanted = plainSigns(search);
  if (wanted.trim() === '') return [];
  return collectSubstringCandidates(plainSigns(content), wanted).map(({ index: place }) => {
    const index = placeIn(content, place);
    return { value: content.slice(index, placeIn(content, place + wanted.length)), index };
  });
}

/** A search that was only blanks in disguise would fit anywhere. */
function collectUndone(content: string, search: string, undone: string | null): Candidate[] {
  if (undone === null || undone === search || undone.trim() === '') return [];
  return collectSubstringCandidates(content, undone);
}

/** A number may as well belong to the text, unless it is that of the very line. */
function collectNumberedLines(content: string, search: string): Candidate[] {
  const numbers = numbersOf(search);
  if (!numbers?.every((number, i) => number === numbers[0]! + i)) return [];
  return collectUndone(content, search, withoutNumbers(search)).filter(
    ({ index }) => content.slice(0, index).split('\n').length === numbers[0],
  );
}

/** Runs of whole lines that are the searched ones but for the blanks around each, and pass the test besides. */
function collectRuns(
  content: string,
  search: string,
  minLines: number,
  fits: (run: string[], wanted: string[]) => boolean = () => true,
  fitsLine: (line: string, wanted: string, i: number) => boolean = (line, wanted) => line === wanted,
): Candidate[] {
  const endsInBreak = search.endsWith('\n');
  const wanted = linesOf(search);
  if (wanted.length < minLines) return [];
  const trimmedWanted = wanted.map(trimmedPlain);
  const lines = content.split('\n');
  const trimmedLines = lines.map(trimmedPlain);
  const candidates: Candidate[] = [];
  let index = 0;
  for (let start = 0; start + wanted.length <= lines.length; start++) {
    if (trimmedWanted.every((line, i) => fitsLine(trimmedLines[start + i]!, line, i))) {
      const end = start + wanted.length;
      const run = lines.slice(start, end);
      // The line break that the search ends in belongs to the run, too.
      if (fits(run, wanted))
        candidates.push({ value: run.join('\n') + (endsInBreak && end < lines.length ? '\n' : ''), index });
    }
    index += lines[start]!.length + 1;
  }
  return candidates;
}

function removeCommonIndent(lines: readonly string[]): string {
  const indents = lines.filter((line) => line.trim() !== '').map((line) => indentOf(line).length);
  const common = indents.length > 0 ? Math.min(...indents) : 0;
  return lines.map((line) => (line.trim() === '' ? line : line.slice(common))).join('\n');
}

/** Chinese paragraphs are indented with wide blanks. */
export const indentOf = (line: string): string => /^\s*/.exec(line)![0];

/** Blocks whose first and last lines are the searched ones, and what lies between is much the same. */
function collectAnchoredBlocks(content: string, search: string): Candidate[] {
  const last = linesOf(search).length - 1;
  return collectRuns(
    content,
    search,
    3,
    (run, wanted) => {
      if (averageMiddleSimilarity(run, wanted) < BLOCK_ANCHOR_MIN_SIMILARITY) return false;
      // The lines that are the same must tell where it is.
      const isSame = run.map((line, i) => line.trim() === wanted[i]!.trim());
      return collectRuns(content, search, 3, undefined, (line, other, i) => !isSame[i] || line === other).length === 1;
    },
    (line, wanted, i) => (i !== 0 && i !== last) || line === wanted,
  );
}

function averageMiddleSimilarity(run: readonly string[], wanted: readonly string[]): number {
  const similarities = run.slice(1, -1).map((line, i) => similarity(line.trim(), wanted[i + 1]!.trim()));
  return similarities.reduce((sum, value) => sum + value, 0) / similarities.length;
}

const similarity = (a: string, b: string): number =>
  a === b ? 1 : 1 - levenshtein(a, b) / Math.max(a.length, b.length);

function levenshtein(a: string, b: string): number {
  let previous = Array.from({ length: b.length + 1 }, (_, i) => i);
  for (let i = 1; i <= a.length; i++) {
    const row = [i];
    for (let j = 1; j <= b.length; j++) {
      const change = previous[j - 1]! + (a[i - 1] === b[j - 1] ? 0 : 1);
      row.push(Math.min(previous[j]! + 1, row[j - 1]! + 1, change));
    }
    previous = row;
  }
  return previous[b.length]!;
}
