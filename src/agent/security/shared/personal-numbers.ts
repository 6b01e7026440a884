/** What may stand between groups of digits, as people write and copy them. */
export const GAP = '[ \\u00A0-]?';

/** Longer numbers, such as times in milliseconds, and parts of decimal ones are none of these. */
const BEFORE = '(?<!\\d|\\d\\.)';
const AFTER = '(?!\\d|\\.\\d)';
const YEAR_MONTH_DAY = '(?:18|19|20)\\d{2}(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\\d|3[01])';

/** A letter that touches it makes it part of something else, such as a commit's hash. In escaped text one ends "\n". */
const PHONE_BEFORE = '(?:(?<![a-zA-Z\\d]|\\d\\.)|(?<=\\\\[a-z])|(?<=(?<![a-zA-Z\\d]|\\d\\.)(?:00)?86))';

/** Numbers of the mainland, as sources of expressions. */
export const MOBILE_PHONE = `(?=1[3-9])${PHONE_BEFORE}1[3-9]\\d${GAP}\\d{4}${GAP}\\d{4}(?![a-zA-Z\\d]|\\.\\d)`;
export const ID_CARD = `${BEFORE}[1-9]\\d{5}${GAP}${YEAR_MONTH_DAY}${GAP}\\d{3}[\\dXx]${AFTER}`;
export const BANK_CARD =
  '(?<!\\w|\\d\\.)62(?:\\d{14,17}|\\d{4}[ \\u00A0-]\\d{10,13}|\\d{2}(?:[ \\u00A0-]\\d{4}){3}(?:[ \\u00A0-]?\\d{1,3})?)(?!\\w|\\.\\d)';
