import { normalizeForDetect } from './detect';

const MAX_PATTERN_CHARS = 512;
/** A repeated group that holds a repetition itself can take for ever. */
const NESTED_QUANTIFIERS = /\([^()]*[+*?][^()]*\)\s*[+*?{]/;

/** null for a pattern that is no expression, too long, or likely to run without end. */
export function compileRuleRegex(pattern: unknown): RegExp | null {
  if (typeof pattern !== 'string' || !pattern || pattern.length > MAX_PATTERN_CHARS) return null;
  if (NESTED_QUANTIFIERS.test(pattern)) return null;
  // People also write them between slashes.
  const [, inner = pattern, flags = ''] = /^\/(.+)\/([a-z]*)$/s.exec(pattern) ?? [];
  const options = `gm${flags.includes('i') ? 'i' : ''}`;
  const source = inUsualWidth(inner);
  return compile(source, `${options}u`) ?? compile(source, options);
}

function compile(source: string, flags: string): RegExp | null {
  try {
    return new RegExp(source, flags);
  } catch {
    return null;
  }
}

/** Texts are searched in their usual width: "：" in a pattern is ":" there, and nothing but a sign. */
function inUsualWidth(pattern: string): string {
  return pattern.replace(/\\.|[\u3000\uFF01-\uFF5E]/gs, (part) => {
    const sign = normalizeForDetect(part.at(-1)!);
    return sign === part.at(-1) ? part : `\\x${sign.charCodeAt(0).toString(16)}`;
  });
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
