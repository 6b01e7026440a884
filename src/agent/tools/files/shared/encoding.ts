const FOREIGN_MARKS = 3;
const FOREIGN_SHARE = 0.01;

/** Whether a decoded text was probably no UTF-8: then it is full of replacement characters. */
export function looksForeign(text: string): boolean {
  const marks = text.match(/\uFFFD/g)?.length ?? 0;
  return marks > FOREIGN_MARKS && marks > text.length * FOREIGN_SHARE;
}

export const withoutMark = (text: string): string => (text.startsWith('\uFEFF') ? text.slice(1) : text);
