import { isUtf8 } from 'node:buffer';

/**
 * A decoded file in which every byte sequence that is no UTF-8 stands as one private mark: a lone low surrogate, which
 * no text decodes to. Written back, the marks become the bytes that they stood for.
 */
export interface LosslessText {
  text: string;
  strays: ReadonlyMap<string, Buffer>;
}

const FIRST_MARK = 0xdc00;
const MAX_MARKS = 0x400;
const MARK = /(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g;

/** Over bytes written as characters: a stretch of UTF-8, or what decoders take for one faulty character. */
const STRETCH = new RegExp(
  [
    '((?:[^\\x80-\\xff]|[\\xc2-\\xdf][\\x80-\\xbf]|\\xe0[\\xa0-\\xbf][\\x80-\\xbf]|[\\xe1-\\xec\\xee\\xef][\\x80-\\xbf]{2}',
    '\\xed[\\x80-\\x9f][\\x80-\\xbf]|\\xf0[\\x90-\\xbf][\\x80-\\xbf]{2}|[\\xf1-\\xf3][\\x80-\\xbf]{3}',
    '\\xf4[\\x80-\\x8f][\\x80-\\xbf]{2}){1,1000})',
    '\\xe0[\\xa0-\\xbf]|[\\xe1-\\xec\\xee\\xef][\\x80-\\xbf]|\\xed[\\x80-\\x9f]',
    '\\xf0[\\x90-\\xbf][\\x80-\\xbf]?|[\\xf1-\\xf3][\\x80-\\xbf]{1,2}|\\xf4[\\x80-\\x8f][\\x80-\\xbf]?|[^]',
  ].join('|'),
  'g',
);

/** null when so many different bytes are astray that the file is in another encoding. */
export function decodeLossless(bytes: Buffer): LosslessText | null {
  if (isUtf8(bytes)) return { text: bytes.toString('utf8'), strays: new Map() };
  const marks = new Map<string, string>();
  const text = bytes.toString('latin1').replace(STRETCH, (stretch, valid?: string) => {
    if (valid !== undefined) return Buffer.from(valid, 'latin1').toString('utf8');
    if (!marks.has(stretch)) marks.set(stretch, String.fromCharCode(FIRST_MARK + (marks.size % MAX_MARKS)));
    return marks.get(stretch)!;
  });
  if (marks.size > MAX_MARKS) return null;
  return { text, strays: new Map([...marks].map(([stretch, mark]) => [mark, Buffer.from(stretch, 'latin1')])) };
}

export function encodeLossless({ text, strays }: LosslessText): Buffer {
  if (strays.size === 0) return Buffer.from(text);
  const parts: Buffer[] = [];
  let end = 0;
  for (const { 0: mark, index } of text.matchAll(MARK)) {
    const stray = strays.get(mark);
    if (!stray) continue;
    parts.push(Buffer.from(text.slice(end, index)), stray);
    end = index + 1;
  }
  return Buffer.concat([...parts, Buffer.from(text.slice(end))]);
}

/** The text as it is read elsewhere, position for position. */
export const shownText = ({ text, strays }: LosslessText): string =>
  strays.size === 0 ? text : text.replace(MARK, '\uFFFD');

/**
 * A new text for a stretch of the file, with the bytes that both hold as the file has them. null when it isn't clear
 * which of them stay.
 */
export function keepStrays(text: string, shown: string, inFile: string): string | null {
  if (shown === inFile || !text.includes('\uFFFD')) return text;
  const length = Math.min(text.length, shown.length);
  let start = 0;
  while (start < length && text[start] === shown[start]) start++;
  let end = 0;
  while (end < length - start && text.at(-1 - end) === shown.at(-1 - end)) end++;
  const middle = text.slice(start, text.length - end);
  const marks = [...shown.slice(start, shown.length - end).matchAll(/\uFFFD/g)].map(
    ({ index }) => inFile[start + index]!,
  );
  const count = middle.split('\uFFFD').length - 1;
  if (count > 0 && count !== marks.length) return null;
  return inFile.slice(0, start) + middle.replace(/\uFFFD/g, () => marks.shift()!) + inFile.slice(inFile.length - end);
}
