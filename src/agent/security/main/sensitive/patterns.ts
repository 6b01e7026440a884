const MAX_PATTERN_CHARS = 512;
/** A repeated group that holds a repetition itself can take for ever. */
const NESTED_QUANTIFIERS = /\([^()]*[+*?][^()]*\)\s*[+*?{]/;

/** null for a pattern that is no expression, too long, or likely to run without end. */
export function compileRuleRegex(pattern: unknown): RegExp | null {
  if (typeof pattern !== 'string' || !pattern || pattern.length > MAX_PATTERN_CHARS) return null;
  if (NESTED_QUANTIFIERS.test(pattern)) return null;
  try {
    return new RegExp(pattern, 'g');
  } catch {
    return null;
  }
}

/** Start and end of a hit, in UTF-16 units. */
export type Span = [start: number, end: number];

export function spansOf(pattern: RegExp, text: string): Span[] {
  return [...text.matchAll(pattern)]
    .filter(([match]) => match !== '')
    .map(({ 0: match, index }): Span => [index, index + match.length]);
}

export interface PatternSearch {
  texts: string[];
  patterns: string[];
}

/** The hits of the user's own patterns, by text and pattern. A job, since nobody knows how long they take. */
export function findPatterns({ texts, patterns }: PatternSearch): Span[][][] {
  const compiled = patterns.map(compileRuleRegex);
  return texts.map((text) => compiled.map((pattern) => (pattern ? spansOf(pattern, text) : [])));
}
