export interface ExcerptSize {
  /** Characters in all. */
  length: number;
  /** How many of them may stand before the match. */
  before: number;
  /** Chinese characters that are in view; others take half their room. */
  seen: number;
}

export const inOneLine = (text: string): string => text.replace(/\s+/g, ' ');

/** In Chinese characters. */
export const widthOf = (text: string): number =>
  [...text].reduce((width, character) => width + (character.codePointAt(0)! > 0x2e80 ? 1 : 0.5), 0);

/** Where to begin, so that the match can be seen: at the text's beginning wherever that leaves it in view. */
function startOf(text: string, match: number, word: string, { before, seen }: ExcerptSize): number {
  if (match <= before || widthOf(text.slice(0, match + word.length)) <= seen) return 0;
  let start = match - before;
  // Where the text ends soon, more of it has room.
  while (widthOf(text.slice(start - 1)) < seen) start -= 1;
  // Half a number would be another one.
  const cut = /[\d.,]+$/.exec(text.slice(0, start))?.[0] ?? '';
  return /^\d/.test(text.slice(start)) ? start - cut.length : start;
}

/** How much of a number stands behind a cut through it. */
const numberAcross = (text: string, cut: number): number =>
  /[\d.,]$/.test(text.slice(0, cut)) ? (/^[\d.,]*\d/.exec(text.slice(cut))?.[0].length ?? 0) : 0;

/** The text with the first match of a lower-cased word in view, without line breaks; its beginning when it doesn't hold the word. */
export function excerpt(whole: string, word: string, size: ExcerptSize): string {
  const text = inOneLine(whole);
  const start = startOf(text, text.toLowerCase().indexOf(word), word, size);
  const length = Math.max(size.length, size.before + word.length);
  const end = start + length + numberAcross(text, start + length);
  const part = text
    .slice(start, end)
    // Halves of a character that the cut went through.
    .replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '');
  return (start > 0 ? '…' : '') + part + (end < text.length ? '…' : '');
}
