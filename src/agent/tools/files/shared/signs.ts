const PLAIN: Readonly<Record<string, string>> = {
  '‘': "'",
  '’': "'",
  '“': '"',
  '”': '"',
  '&lt;': '<',
  '&gt;': '>',
  '&amp;': '&',
};

/** What models often write in another way than the file. Blanks at the end of a line count as none. */
const SLIPS = /[‘’“”]|&(?:lt|gt|amp);|(?<![ \t])[ \t]+(?=\n)/g;

export const plainSigns = (text: string): string => text.replace(SLIPS, (sign) => PLAIN[sign] ?? '');

/** Where a place in the plain text lies in the text itself. */
export function placeIn(text: string, plainPlace: number): number {
  let place = plainPlace;
  for (const { 0: sign, index } of text.matchAll(SLIPS)) {
    if (index >= place) break;
    place += sign.length - (PLAIN[sign] ?? '').length;
  }
  return place;
}

/** Anything but a word, also written as in a page or in a string. */
const NO_WORD = String.raw`(?:[^\p{L}\p{N}\\&]|\\[a-z]?|&(?:#?\w+;)?)`;
/** Enough to tell a place; an expression of a whole file's words would be too large. */
const MAX_WORDS = 200;

/** The first stretch that has the whole words of a search, whatever stands between them. */
export function withSameWords(content: string, search: string): string | undefined {
  const words = search
    .split(new RegExp(`${NO_WORD}+`, 'u'))
    .filter(Boolean)
    .slice(0, MAX_WORDS);
  const stretch = new RegExp(`(?<!\\w)${words.join(`${NO_WORD}{0,100}`)}(?!\\w)`, 'u');
  return words.length > 0 ? stretch.exec(content)?.[0] : undefined;
}

const KINDS = [/(["'‘’“”])/, /([<>]|&(?:(?:lt|gt|amp);)?)/];

/** The kinds of signs that a search had wrong. */
export function wrongKinds(search: string, found: string): RegExp[] {
  const signsOf = (text: string, kind: RegExp): string => text.match(new RegExp(kind, 'g'))?.join(' ') ?? '';
  return KINDS.filter((kind) => signsOf(search, kind) !== signsOf(found, kind));
}

/**
 * A text that takes the place of a searched one, with the signs that the file has. null where signs were added, removed
 * or moved: how the file would have them, nobody knows.
 */
export function keepSigns(kind: RegExp, search: string, found: string, text: string): string | null {
  // Words, a sign, words, a sign, and so on.
  const [before, inFile, now] = [search.split(kind), found.split(kind), text.split(kind)] as const;
  if (now.length === 1) return text;
  if (now.length !== before.length) return null;
  const fitting = now.map((piece, i) => {
    if (i % 2 === 1) return piece === before[i] || piece === inFile[i] ? inFile[i]! : null;
    const isMoved = piece !== before[i] && before.some((words, j) => j !== i && sharesWords(words, piece));
    return isMoved ? null : piece;
  });
  return fitting.includes(null) ? null : fitting.join('');
}

const sharesWords = (a: string, b: string): boolean => {
  const [short, long] = a.length < b.length ? [a, b] : [b, a];
  return short.trim().length > 1 && /\p{L}/u.test(short) && long.includes(short);
};
