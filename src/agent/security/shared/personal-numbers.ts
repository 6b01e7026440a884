/** What may stand between groups of digits, as people write and copy them. */
export const GAP = '[ \\u00A0\\u2002-\\u2013\\u202F-]{0,3}';

/** Longer numbers, such as times in milliseconds, and parts of decimal ones are none of these. */
const BEFORE = '(?<!\\d|\\d\\.)';
const AFTER = '(?!\\d|\\.\\d)';

/** Digits, some of them in a class of their own, however they are grouped. */
const grouped = (...digits: string[]): string => digits.join(GAP);
const DIGITS = (count: number): string[] => Array<string>(count).fill('\\d');

const YEAR = `(?:1${GAP}[89]|2${GAP}0)${GAP}\\d${GAP}\\d`;
const MONTH = `(?:0${GAP}[1-9]|1${GAP}[0-2])`;
const DAY = `(?:0${GAP}[1-9]|[12]${GAP}\\d|3${GAP}[01])`;

/** A letter that touches it makes it part of something else, such as a commit's hash. In escaped text one ends "\n". */
const PHONE_BEFORE = '(?:(?<![a-zA-Z\\d]|\\d\\.)|(?<=\\\\[a-z])|(?<=(?<![a-zA-Z\\d]|\\d\\.)(?:00)?86))';

/** Numbers of the mainland, as sources of expressions. */
export const MOBILE_PHONE =
  `(?=1[3-9])${PHONE_BEFORE}1[3-9]\\d(?:${GAP}\\d{4}${GAP}\\d{4}|\\d${GAP}\\d{4}${GAP}\\d{3})` +
  '(?![a-zA-Z\\d]|\\.\\d)';
export const ID_CARD = `(?=[1-9])${BEFORE}${grouped('[1-9]', ...DIGITS(5), YEAR, MONTH, DAY, ...DIGITS(3), '[\\dXx]')}${AFTER}`;
export const BANK_CARD = `(?=62)(?<!\\w|\\d\\.)62(?:\\d{14,17}|\\d{4}${GAP}\\d{10,13}|\\d{2}(?:${GAP}\\d{4}){3}(?:${GAP}\\d{1,3})?)(?!\\w|\\.\\d)`;
