import { firstPlace } from '../../../../../base/data/shared/first-place';

interface LongFunction {
  line: number;
  lines: number;
}

const MAX_LINES = 50;
const MAX_SCANNED = 200_000; // characters
const MAX_PARAMETERS = 5000; // characters

const PARAMETERS = '\\((?:[^()]|\\([^()]*\\)){0,1000}\\)';
/** What a function gives, in TypeScript, which may have braces of its own. */
const RESULT = '(?:\\s*:\\s*(?:\\{[^{}]{0,500}\\}|[A-Za-z][^=<{;\\n]{0,200}(?:<[^=;\\n]{0,200}>[^=<>{;\\n]{0,20})?))?';
const DECLARED = `function\\s+\\w+|(?:const|let|var)\\s+\\w+(?:\\s*:[^=;\\n]{1,200})?\\s*=\\s*(?:async\\s+)?(?:${PARAMETERS}${RESULT}|[^=\\s])\\s*=>|class\\s+\\w+`;
const START = new RegExp(`\\b(?:${DECLARED}|(?:async\\s+)?\\w+\\s*${PARAMETERS}${RESULT}\\s*\\{)`, 'g');
const NEXT_RESULT = new RegExp(RESULT, 'y');
const NEXT_DECLARED = new RegExp(`\\n[ \\t]*(?=(?:${DECLARED}))`, 'g');

/** Functions, classes and blocks with a head that are too long to be read at once. */
export function findLongFunctions(text: string): LongFunction[] {
  const lineBreaks = [...text.matchAll(/\n/g)].map(({ index }) => index);
  const lineAt = (offset: number): number => firstFrom(lineBreaks, offset);
  const braces = matchBraces(text);
  const openings = [...braces.keys()];
  const declared = [...text.matchAll(NEXT_DECLARED)].map(({ index }) => index);
  const endOf = ({ index, 0: start }: RegExpExecArray): number => {
    const head = index + start.length;
    const isExpression = start.endsWith('=>') && !/^\s*\{/.test(text.slice(head, head + 200));
    const isFunction = start.startsWith('function');
    // The parameters may have braces of their own.
    const body = start.endsWith('{') ? head - 1 : isFunction ? behindParameters(text, head) : head;
    const opening = openings[firstFrom(openings, body)];
    const closing = isExpression || opening === undefined ? undefined : braces.get(opening);
    if (closing !== undefined && closing - index < MAX_SCANNED) return closing + 1;
    return declared[firstFrom(declared, index + 1)] ?? text.length;
  };
  return [...text.matchAll(START)].flatMap((start) => {
    const line = lineAt(start.index) + 1;
    const lines = lineAt(endOf(start)) + 2 - line;
    return lines > MAX_LINES ? [{ line, lines }] : [];
  });
}

/** Where the list ends that begins next, with what is said behind it of the result. */
function behindParameters(text: string, from: number): number {
  let depth = 0;
  for (const { 0: sign, index } of text.slice(from, from + MAX_PARAMETERS).matchAll(/[()]/g)) {
    depth += sign === '(' ? 1 : -1;
    if (depth > 0) continue;
    NEXT_RESULT.lastIndex = from + index + 1;
    NEXT_RESULT.exec(text);
    return NEXT_RESULT.lastIndex;
  }
  return from;
}

/** Each "{" with the place of its "}", in the order of the text. */
function matchBraces(text: string): Map<number, number | undefined> {
  const pairs = new Map<number, number | undefined>();
  const open: number[] = [];
  for (const { 0: brace, index } of text.matchAll(/[{}]/g)) {
    if (brace === '{') {
      pairs.set(index, undefined);
      open.push(index);
    } else if (open.length > 0) pairs.set(open.pop()!, index);
  }
  return pairs;
}

/** Where the first number stands that is not below `from`, in a rising list. */
const firstFrom = (sorted: readonly number[], from: number): number =>
  firstPlace(sorted.length, (place) => sorted[place]! >= from);
