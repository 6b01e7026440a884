/**
 * What ends a clause. Signs within a number or a word, as in 10.0.0.5 or C#, belong to it, and what stands behind a
 * colon or in brackets belongs to what it is said of.
 */
const ENDS = /[，。；！、…\n]+|[,;!.]+(?=\s|\P{ASCII}|$)/u;
const BULLET = /^\s*[-*•]\s+/gm;

/** Without what makes no difference: blanks count only between words that need them. */
export const plainText = (clause: string): string =>
  clause
    .trim()
    .toLowerCase()
    .replace(/\s+/g, ' ')
    .replace(/(?<=\P{ASCII}) | (?=\P{ASCII})/gu, '');

export const clausesOf = (text: string): string[] =>
  text.replace(BULLET, '').split(ENDS).map(plainText).filter(Boolean);

/** Whether a text tells everything that another one does, clause by clause: one sign more can make it the contrary. */
export function saysAll(text: string, other: string): boolean {
  const known = clausesOf(text);
  return clausesOf(other).every((clause) => known.includes(clause));
}

/** Whether two texts say the same. In doubt they don't, and both are worth keeping. */
export const sayTheSame = (text: string, other: string): boolean => saysAll(text, other) && saysAll(other, text);
