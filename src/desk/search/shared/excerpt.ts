/** Characters in all, and how many of them may stand before the match. */
export interface ExcerptSize {
  length: number;
  before: number;
}

/** The text around the first match of a lower-cased word, without line breaks; its beginning when it doesn't hold the word. */
export function excerpt(text: string, word: string, { length, before }: ExcerptSize): string {
  const start = Math.max(0, text.toLowerCase().indexOf(word) - before);
  const end = Math.max(start + length, start + before + word.length);
  const part = text
    .slice(start, end)
    // Halves of a character that the cut went through.
    .replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '')
    .replace(/\s+/g, ' ');
  return (start > 0 ? '…' : '') + part + (end < text.length ? '…' : '');
}
