/** Cuts to `max` UTF-16 units without leaving half of a surrogate pair behind. */
export function cutText(text: string, max: number, ending = ''): string {
  if (text.length <= max) return text;
  const splitsPair = /[\uD800-\uDBFF]/.test(text.charAt(max - 1)) && /[\uDC00-\uDFFF]/.test(text.charAt(max));
  return text.slice(0, splitsPair ? max - 1 : max) + ending;
}

/** Of a text that is too long, the sentences that fit. */
export function withoutHalfSentence(text: string, max: number): string {
  const beginning = cutText(text, max);
  const sentences = /^.*[。！？!?…][”’」』）)]*/s.exec(beginning)?.[0];
  return beginning === text ? text : (sentences ?? beginning);
}

/** Its beginning and its end: programs name the reason of a failure last. */
export function withoutMiddle(text: string, max: number): string {
  if (text.length <= max) return text;
  const half = Math.floor(max / 2);
  const end = text.slice(-half).replace(/^[\uDC00-\uDFFF]/, '');
  return `${cutText(text, half)}\n...[中间 ${text.length - 2 * half} 字符已省略]...\n${end}`;
}

export const withoutBlankLines = (text: string): string => text.replace(/\n\s*\n/g, '\n');

/** Order by character codes, which for dates, times and ids is their natural order. */
export function compareText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

/** A text as it is; "" for anything that is no text. */
export function asText(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** A text without the blanks around it; "" for anything that is no text. */
export function trimmed(value: unknown): string {
  return asText(value).trim();
}

/** The lines of a file: the line break at its end begins no further one. */
export function linesOf(text: string): string[] {
  const lines = text.split(/\r?\n/);
  if (lines.length > 1 && lines.at(-1) === '') lines.pop();
  return lines;
}

/** How many of a marker's first characters a text ends with, when it doesn't hold the whole marker there. */
export function startedEnd(text: string, marker: string): number {
  for (let length = marker.length - 1; length > 0; length--) if (text.endsWith(marker.slice(0, length))) return length;
  return 0;
}

/** A text as an expression that finds just it. */
export const escapeRegex = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

export const holdsChinese = (text: string): boolean => /\p{Script=Han}/u.test(text);

/** The words of a typed list, whichever sign stands between them. "New York" is one, "张三 李四" are two. */
export const wordsIn = (text: string): string[] =>
  text
    .split(/[,，、;；\n]|(?<=\p{Script=Han})\s+(?=\p{L})|(?<=\p{L})\s+(?=\p{Script=Han})/u)
    .map(trimmed)
    .filter(Boolean);

/** A text and the places between which it is selected; the caret where both are the same. */
export interface SelectedText {
  text: string;
  from: number;
  to: number;
}
