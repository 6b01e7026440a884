/** Long texts are found without a step back for each of their characters. */
const TEXT = /"[^"\\]*(?:\\.[^"\\]*)*"/;
/** Shorter numbers stay what they are, but for huge ones. */
const LONG = /-?\d[\d.]{15,}(?:[eE][+-]?\d+)?|-?\d[\d.]*[eE]\+?\d{3,}/g;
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

/** Where a text of JSON ends that begins at `start`. */
function endOfText(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end >= 0; end = json.indexOf('"', end + 1)) {
    let slashes = 0;
    while (json[end - slashes - 1] === '\\') slashes++;
    if (slashes % 2 === 0) return end + 1;
  }
  return json.length;
}

/**
 * JSON whose long numbers, such as ids, are texts, so that `JSON.parse` gives their very digits. Nearly always it is the
 * same JSON, and found to be so at once.
 */
export function quoteLongNumbers(json: string): string {
  const pieces: string[] = [];
  let written = 0;
  /** Up to here it is known which digits stand in texts. */
  let known = 0;
  for (const { 0: number, index } of json.matchAll(LONG)) {
    for (let text = json.indexOf('"', known); text >= 0 && text < index; text = json.indexOf('"', known))
      known = endOfText(json, text);
    if (known > index || !isLongNumber(number)) continue;
    pieces.push(json.slice(written, index), `"${number}"`);
    written = index + number.length;
  }
  return pieces.length > 0 ? pieces.join('') + json.slice(written) : json;
}

const ESCAPES = /(?:\\u[\da-f]{4})+|\\./gi;
const VISIBLE = /^[\p{L}\p{M}\p{N}\p{P}\p{S} ]+$/u;
/** Some services write 白 as "\\u767d". What nobody would see stays as it is. */
const withLetters = (text: string): string =>
  text.replace(ESCAPES, (escapes) => {
    const letters: string = escapes.length > 2 ? JSON.parse(`"${escapes}"`) : '';
    return VISIBLE.test(letters) ? JSON.stringify(letters).slice(1, -1) : escapes;
  });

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
    pieces.push(token === ':' ? ': ' : withLetters(token));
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
