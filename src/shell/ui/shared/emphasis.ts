/** What opens or closes a quotation or bracket may stand inside the bold words that it begins or ends. */
const NO_BEGIN = String.raw`[\s\p{Pe}\p{Pf}，。、；：！？…,.;:!?%\/*~]`;
const NO_END = String.raw`[\s\p{Ps}\p{Pi}\/*~]`;
const WORD = String.raw`[\p{L}\p{N}]`;
const ENCLOSING = String.raw`[\p{L}\p{N}“”‘’（）《》「」『』【】]`;

/** Stars that are none of Markdown's: of hidden digits, of file names, of sums and of faces. */
const PLAIN_STARS = new RegExp(
  [
    String.raw`\*{4,}`,
    String.raw`(?<=\/)\*+(?=[\/.\s]|$)|(?<![^\s\/])\*+(?=\/)`,
    String.raw`(?<=${WORD})(?<!\*)\*(?!\*)(?=${WORD})`,
    String.raw`(?<=[)\]])\*(?=[a-zA-Z\d])|(?<=[a-zA-Z\d])\*(?=[(\[])`,
    String.raw`(?<!\*)\*(?!\*)(?<!${ENCLOSING}\*)(?!${ENCLOSING})`,
  ].join('|'),
  'gu',
);
const PLAIN_TILDES = /(?<!~)~(?!~)|~{3,}/g;
/** The standard takes "**“早点睡”**这件事" for two beginnings, since it expects a blank behind a quotation. */
const SIGNS_BESIDE_BOLD = new RegExp(
  String.raw`(?<=\*\*)(?!${NO_BEGIN})[\p{P}\p{S}]|(?!${NO_END})[\p{P}\p{S}](?=\*\*)|(?<=\*)[“‘（《「『【]|[”’）》」』】](?=\*)`,
  'gu',
);

/** Of the same length. */
export const blank = (marks: string): string => 'x'.repeat(marks.length);

/** A copy of a text in which only those stars are left that can close an emphasis, between letters where that is needed. */
export const emphasisIn = (text: string): string =>
  text.replace(PLAIN_STARS, blank).replace(PLAIN_TILDES, blank).replace(SIGNS_BESIDE_BOLD, blank);

/** Of headings, quotations and list entries, also of one inside another, and lines that are nothing but a sign. */
const LINE_MARKS = /^[ \t]*(?:(?:#{1,6}|>|[-*+](?:[ \t]+\[[ xX]\])?)[ \t]+)+|^[ \t]*(?:-{3,}|\*{3,}|```.*)$/gm;

/** The words of a text that may be Markdown, for where its beginning is shown in plain letters. */
export const wordsOf = (text: string): string =>
  withoutEmphasis(text.replace(LINE_MARKS, ''))
    .replace(/!?\[([^\]\n]*)\]\([^)\n]*\)/g, '$1')
    .replace(/`([^`\n]+)`/g, '$1');

const EMPHASIS = /(\*{1,3}|~~)(?=\S)(?:(?!\1|\n\n).)+?(?<=\S)\1/gs;

/** A text without the marks of what is bold, slanted or struck out. */
export function withoutEmphasis(text: string): string {
  let plain = '';
  let from = 0;
  for (const { 0: all, 1: mark, index } of emphasisIn(text).matchAll(EMPHASIS)) {
    const end = index + all.length;
    plain += text.slice(from, index) + withoutEmphasis(text.slice(index + mark!.length, end - mark!.length));
    from = end;
  }
  return plain + text.slice(from);
}
