import type { PlainLine } from './plain-text';

export type Measure = (text: string) => number;

/** These never begin a line. */
const CLOSING = new Set('」』】》）。，、；：！？…');
/** Blanks beside these are dropped. */
const CJK = '\\u3000-\\u303f\\u3400-\\u4dbf\\u4e00-\\u9fff\\uf900-\\ufaff\\uff00-\\uffef';
const LOOSE_BLANKS = new RegExp(`(?<=^|[${CJK}]) +| +(?=[${CJK}]|$)`, 'g');

/** Between these and anything else a line may break. Dashes and curly quotes stand in English texts, too. */
const BREAKABLE = new RegExp(`[\\u2000-\\u206f${CJK}]`);

const graphemes = new Intl.Segmenter('zh', { granularity: 'grapheme' });

/** Breaks a line where it gets wider than `width`: at its last blank, else between any two characters. */
export function wrapLine({ text, keepsBlanks }: PlainLine, width: number, measure: Measure): string[] {
  const rest = keepsBlanks ? text : text.replace(LOOSE_BLANKS, '').replace(/ +/g, ' ');
  const lines: string[] = [];
  let line = '';
  /** Where the line's last blank stands. */
  let blank = -1;
  for (const { segment } of graphemes.segment(rest)) {
    if (segment === ' ' && line.trim()) blank = line.length;
    // Behind it the line may break anywhere: no words are torn apart for an earlier blank.
    else if (BREAKABLE.test(segment)) blank = -1;
    if (line === '' || measure(line + segment) <= width || (blank < 0 && CLOSING.has(segment))) {
      line += segment;
      continue;
    }
    lines.push(blank < 0 ? line : line.slice(0, blank));
    line = blank < 0 ? segment : line.slice(blank + 1) + segment;
    blank = -1;
  }
  return line || lines.length === 0 ? [...lines, line.trimEnd()] : lines;
}
