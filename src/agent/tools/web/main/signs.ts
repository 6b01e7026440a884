import { plainFormula } from './formulas';

const named = (words: string): RegExp => new RegExp(`(?:^|[\\s_#./-])(?:${words})(?=$|[\\s_./-])`, 'i');
const YES = named('check(?:mark|ed)?|tick|yes|ok|true|correct|done|success|duihao|gou');
const NO = named('x|false|remove|cuohao|cha|times|cross|xmark|close|no|wrong|fail(?:ed)?|uncheck(?:ed)?');
export const FORMULA = /\b(?:math|tex|latex|formula|equation|katex)/i;
/** An emotion, or what only a formula holds. */
export const SIGN =
  /^(?:\[.{1,6}\]|(?:\p{Extended_Pictographic}|\p{So}|\p{Sm}|\p{Cf}|\p{Mn})+|\P{Script=Han}*[=^\\≤≥]\P{Script=Han}*)$/u;

const ICON_FILE = /\.(?:svg|png|gif)(?:$|\?)/i;

const signNamed = (names: string): string => (YES.test(names) ? '✓' : NO.test(names) ? '✗' : '');

/** What a picture, an icon or a box to tick says. */
export interface Sign {
  text: string;
  /** It is read wherever it stands. Others are where they stand in a sentence, or alone in the cell of a table. */
  isWord: boolean;
}

export function signOfPicture({
  alt = '',
  src = '',
  class: classes = '',
  width = '',
  ...more
}: Record<string, string>): Sign | null {
  const text = plainFormula(alt) || (ICON_FILE.test(src) ? signNamed(src.replace(/^.*\//, '')) : '');
  if (!text || /\.\w{3,4}$/.test(text)) return null;
  const isWord = FORMULA.test(`${classes} ${src}`) || more.eeimg !== undefined || SIGN.test(text);
  // Wider ones show something.
  return isWord || !(Number.parseInt(width, 10) > 100) ? { text, isWord } : null;
}

/** Of elements without words: many tables are full of them. */
export function signOfIcon(tag: string, attributes: Record<string, string>): Sign | null {
  if (tag === 'input')
    return /^(?:checkbox|radio)$/i.test(attributes.type ?? '')
      ? { text: 'checked' in attributes ? '✓' : '✗', isWord: false }
      : null;
  const { 'aria-label': label, title, class: classes = '', 'data-icon': icon = '', href = '' } = attributes;
  const names = `${classes} ${icon} ${href} ${attributes['xlink:href'] ?? ''}`;
  const text = label?.trim() || title?.trim() || signNamed(names);
  return text ? { text, isWord: false } : null;
}
