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
  quote_normalized: (content, search) =>
    collectSubstringCandidates(normalizeQuotes(content), normalizeQuotes(search)).map(({ index }) => ({
      value: content.slice(index, index + search.length),
      index,
    })),
  line_number_prefix_stripped: (content, search) => collectUndone(content, search, stripReadLineNumberPrefixes(search)),
  escape_normalized: (content, search) => collectUndone(content, search, unescapeVisibleCharacters(search)),
  unicode_escape_normalized: (content, search) => collectUndone(content, search, unescapeUnicodeCharacters(search)),
  line_trimmed: (content, search) => collectRuns(content, search, 1, () => true),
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
    if (candidates.length > 0) return toMatchResult(strategy, candidates);
  }
  return { status: 'not_found' };
}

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

/** A search that was only blanks in disguise would fit anywhere. */
function collectUndone(content: string, search: string, undone: string | null): Candidate[] {
  if (undone === null || undone === search || undone.trim() === '') return [];
  return collectSubstringCandidates(content, undone);
}

const STRAIGHT_QUOTES: Readonly<Record<string, string>> = { '‘': "'", '’': "'", '“': '"', '”': '"' };

export const normalizeQuotes = (value: string): string => value.replace(/[‘’“”]/g, (quote) => STRAIGHT_QUOTES[quote]!);

/** null when a line has no number. */
function stripReadLineNumberPrefixes(text: string): string | null {
  const rests = text.split('\n').map((line) => /^\d+(?:: |\t)(.*)$/s.exec(line)?.[1]);
  return rests.includes(undefined) ? null : rests.join('\n');
}

const ESCAPED: Readonly<Record<string, string>> = { n: '\n', t: '\t', r: '\r' };

const unescapeVisibleCharacters = (text: string): string =>
  text.replace(/\\([ntr"'`\\$])/g, (_, character: string) => ESCAPED[character] ?? character);

const unescapeUnicodeCharacters = (text: string): string =>
  text.replace(/\\\\|\\u([\da-fA-F]{4})/g, (written, code?: string) =>
    code ? String.fromCharCode(Number.parseInt(code, 16)) : written,
  );

/** Runs of whole lines that are the searched ones but for the blanks around each, and pass the test besides. */
function collectRuns(
  content: string,
  search: string,
  minLines: number,
  fits: (run: string[], wanted: string[]) => boolean,
  fitsLine: (line: string, wanted: string, i: number) => boolean = (line, wanted) => line === wanted,
): Candidate[] {
  const endsInBreak = search.endsWith('\n');
  const wanted = (endsInBreak ? search.slice(0, -1) : search).split('\n');
  if (wanted.length < minLines) return [];
  const trimmedWanted = wanted.map((line) => line.trim());
  const lines = content.split('\n');
  const trimmedLines = lines.map((line) => line.trim());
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

export const indentOf = (line: string): string => /^[ \t]*/.exec(line)![0];

/** Blocks whose first and last lines are the searched ones, and what lies between is much the same. */
function collectAnchoredBlocks(content: string, search: string): Candidate[] {
  const count = search.replace(/\n$/, '').split('\n').length;
  const isAnchor = (i: number): boolean => i === 0 || i === count - 1;
  return collectRuns(
    content,
    search,
    3,
    (run, wanted) => averageMiddleSimilarity(run, wanted) >= BLOCK_ANCHOR_MIN_SIMILARITY,
    (line, wanted, i) => !isAnchor(i) || line === wanted,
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

/** The replacement with that undone which the search needed undone. */
export function normalizeReplacementForMatch(strategy: Strategy, newString: string): string {
  if (strategy === 'line_number_prefix_stripped') return stripReadLineNumberPrefixes(newString) ?? newString;
  if (strategy === 'escape_normalized') return unescapeVisibleCharacters(newString);
  return strategy === 'unicode_escape_normalized' ? unescapeUnicodeCharacters(newString) : newString;
}

const QUOTE_KINDS = [
  { curly: /[“”]/, straight: '"', bend: applyCurlyDoubleQuotes },
  { curly: /[‘’]/, straight: "'", bend: applyCurlySingleQuotes },
];

/** The replacement with its quotes as the file has them, where it has one style and the search the other. */
export function preserveQuoteStyle(oldString: string, actualOldString: string, newString: string): string {
  return QUOTE_KINDS.reduce((text, { curly, straight, bend }) => {
    const [inFile, inSearch] = [actualOldString, oldString].map((quoted) => {
      const [isCurly, isStraight] = [curly.test(quoted), quoted.includes(straight)];
      return isCurly === isStraight ? null : isCurly ? 'curly' : 'straight';
    });
    if (!inFile || !inSearch || inFile === inSearch) return text;
    return inFile === 'curly' ? bend(text) : text.replace(new RegExp(curly, 'g'), straight);
  }, newString);
}

/** Behind one of these, or at the beginning, a quote opens. */
const OPENING = /(?<=^|[ \t\n\r([{—–])/.source;

function applyCurlyDoubleQuotes(text: string): string {
  return text.replace(new RegExp(`${OPENING}"`, 'g'), '“').replaceAll('"', '”');
}

function applyCurlySingleQuotes(text: string): string {
  return text
    .replace(/(?<=\p{L})'(?=\p{L})/gu, '’')
    .replace(new RegExp(`${OPENING}'`, 'g'), '‘')
    .replaceAll("'", '’');
}
