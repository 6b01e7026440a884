/** Long texts are found without a step back for each of their characters. */
const TEXT = /"[^"\\]*(?:\\.[^"\\]*)*"/;
const VALUES = new RegExp(`${TEXT.source}|-?\\d[\\d.eE+-]*`, 'g');
const TOKENS = new RegExp(`${TEXT.source}|[[\\]{},:]|[^\\s[\\]{},:"]+`, 'g');

/** What a number says, however it is written: 1.50 and 1.5 are the same. */
const digitsOf = (number: string): string =>
  number
    .replace(/e.*/i, '')
    .replace('.', '')
    .replace(/^-?0*|0+$/g, '');

/** Whether a number would be another one after it was read and written again. */
export function isLongNumber(text: string): boolean {
  if (!/^-?\d+(?:\.\d+)?(?:e[+-]?\d+)?$/i.test(text)) return false;
  const read = Number(text);
  return !Number.isFinite(read) || digitsOf(String(read)) !== digitsOf(text);
}

/** JSON whose long numbers, such as ids, are texts, so that `JSON.parse` gives their very digits. */
export const quoteLongNumbers = (json: string): string =>
  json.replace(VALUES, (value) => (isLongNumber(value) ? `"${value}"` : value));

/** Whole JSON in indented lines, as `JSON.stringify` lays it out, with all that it says as it stands. */
export function layOutJson(json: string): string {
  const pieces: string[] = [];
  let depth = 0;
  let before = '';
  for (const [token] of json.matchAll(TOKENS)) {
    const isEnd = token === '}' || token === ']';
    if (isEnd) depth--;
    const beginsLine = before === '{' || before === '[' ? !isEnd : isEnd || before === ',';
    if (beginsLine) pieces.push('\n', '  '.repeat(depth));
    pieces.push(token === ':' ? ': ' : token);
    if (token === '{' || token === '[') depth++;
    before = token;
  }
  return pieces.join('');
}

const MARK = '\u0000number ';
const MARKED = /"\\u0000number ([^"]+)"/g;

/** A number that `exactJson` writes with these very digits. */
export class ExactNumber {
  constructor(private readonly digits: string) {}

  toJSON(): string {
    return MARK + this.digits;
  }
}

export const exactJson = (value: unknown): string => JSON.stringify(value).replace(MARKED, '$1');
