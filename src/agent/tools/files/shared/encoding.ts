const FOREIGN_MARKS = 3;
const FOREIGN_SHARE = 0.01;

/** Whether a decoded text was probably no UTF-8: then it is full of replacement characters. */
export function looksForeign(text: string): boolean {
  const marks = text.match(/\uFFFD/g)?.length ?? 0;
  return marks > FOREIGN_MARKS && marks > text.length * FOREIGN_SHARE;
}

/**
 * Whether hardly anything beyond ASCII could be decoded: few as they are, such characters are in another encoding. Two
 * of its bytes may happen to be one of ours.
 */
export function mixesEncodings(text: string): boolean {
  const marks = text.match(/\uFFFD/g)?.length ?? 0;
  let others = 0;
  if (marks > 0) for (const _ of text.matchAll(/[^\0-\x7F\uFFFD]/gu)) if (++others * 2 > marks) return false;
  return marks > 0;
}
