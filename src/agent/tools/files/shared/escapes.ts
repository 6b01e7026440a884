const ESCAPED: Readonly<Record<string, string>> = { n: '\n', t: '\t', r: '\r' };
const VISIBLE = /\\([ntr"'`\\$])/g;

const characterOf = (letter: string): string => ESCAPED[letter] ?? letter;

export const unescapeVisibleCharacters = (text: string): string =>
  text.replace(VISIBLE, (_, letter: string) => characterOf(letter));

const UNICODE = /\\\\|\\u([\da-fA-F]{4})/g;

const unescapeUnicode = (text: string, isMeant: (character: string) => boolean): string =>
  text.replace(UNICODE, (written, code?: string) => {
    const character = code && String.fromCharCode(Number.parseInt(code, 16));
    return character && isMeant(character) ? character : written;
  });

export const unescapeUnicodeCharacters = (text: string): string => unescapeUnicode(text, () => true);

/**
 * Undoes in a new text the escapes that had to be undone in the search, and no others: these are meant as they stand.
 * null where that can't be told.
 */
export function unescapeLike(search: string, text: string): string | null {
  const undone = new Set([...search.matchAll(VISIBLE)].map(([, letter]) => letter!));
  // Beside real line breaks, where the search had written-out ones, escapes stand as they are meant.
  const isPlain = undone.has('n') && !search.includes('\n') && text.includes('\n');
  if (isPlain) return /\\["'`$\\]/.test(text) ? null : text;
  // With line breaks or backslashes escaped, all of it stands one level deeper, as in JSON.
  if ([...undone].some((letter) => letter in ESCAPED || letter === '\\')) return unescapeVisibleCharacters(text);

  let isClear = true;
  const meant = text.replace(VISIBLE, (written, letter: string) => {
    if (undone.has(letter)) return letter;
    if (!(letter in ESCAPED)) isClear = false;
    return written;
  });
  // A line break that is written out within a string is part of it; elsewhere it may be a real one.
  const outside = meant.replace(/(["'`])(?:\\.|(?!\1).)*\1/g, '');
  return isClear && !/\\[ntr]/.test(outside) ? meant : null;
}

/** The same for characters by their number. ASCII and what nobody sees are kinds of their own: they are mostly meant so. */
export function unescapeUnicodeLike(search: string, text: string): string {
  const kindOf = (character: string): string =>
    character <= '~' ? 'ASCII' : /[\p{Cc}\p{Cf}\p{Z}]/u.test(character) ? 'invisible' : 'visible';
  const undone = new Set<string>();
  unescapeUnicode(search, (character) => Boolean(undone.add(kindOf(character))));
  return unescapeUnicode(text, (character) => undone.has(kindOf(character)));
}
