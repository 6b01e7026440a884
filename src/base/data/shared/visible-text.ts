/** These belong to the character before them: joined emoji, flags and keycaps, and letters that take several forms. */
const BELONGING = [
  /(?<=\p{ExtPict}\uFE0F?\p{EMod}?)\u200D(?=\p{ExtPict})/u,
  /(?<=\p{ExtPict})[\uFE0E\uFE0F]|(?<=[\d#*])\uFE0F(?=\u20E3)|(?<=[\d#*]\uFE0F?)\u20E3/u,
  /(?<=\u{1F3F4}[\u{E0020}-\u{E007E}]{0,6})[\u{E0020}-\u{E007F}]/u,
  /(?<=\p{Script=Han})[\u{E0100}-\u{E01EF}]/u,
  /(?<=[\u0600-\u109F\u1780-\u18AF])[\u180B-\u180D\u200C\u200D](?=[\u0600-\u109F\u1780-\u18AF])/u,
];
/** Whatever else has no look of its own, or changes the order of what stands around it, or is drawn over that. */
const UNSEEN = /(?![\t\n])([\p{DI}\p{Me}\p{Cc}\p{Cn}\p{Co}\p{Cs}\p{Zl}\p{Zp}\uFFF9-\uFFFC\u2800\u{1D159}])/u;
const MARKED = new RegExp([...BELONGING, UNSEEN].map(({ source }) => source).join('|'), 'gu');

/** More of them push what follows out of sight. */
const MAX_BLANKS = 40;
/** No script piles up more of them; a heap covers the lines around it. */
const HEAP = /(?<=\p{Mn}{4})\p{Mn}+/gu;
const GAP = /(?:^[^\S\n]*\n){3,}/gm;

/** Signs behind a word that runs to the left. */
const TURNED = /(?<=[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC][\s'"._\d-]{0,20})[^\p{L}\p{M}\d\s'"._-]+/gu;

const nameOf = (character: string): string =>
  `‹U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}›`;

/** They look like a blank, and are a part of the name. A wide one is told by its width. */
const LOOKS_BLANK = /[\u00A0\u1680\u2000-\u200A\u202F\u205F]/g;

/** A text as a user can judge it: all that it holds is seen. */
export const visibleText = (text: string): string =>
  text
    .replace(MARKED, (character, unseen?: string) => (unseen ? nameOf(unseen) : character))
    .replace(HEAP, (marks) => `‹${marks.length} 个附加符号›`)
    .replace(/[^\S\n]+/g, (blanks) => (blanks.length > MAX_BLANKS ? ` ‹${blanks.length} 个空格› ` : blanks));

/** The same of a name, which stands on one line. */
export const visibleName = (name: string): string =>
  visibleText(name)
    .replace(/[\t\n]/g, nameOf)
    .replace(LOOKS_BLANK, nameOf);

/** Its lines; no gap hides what stands below. */
export const visibleLines = (text: string): string[] =>
  text
    .replaceAll('\r\n', '\n')
    .replace(GAP, (gap) => `… ${gap.split('\n').length - 1} 行空行 …\n`)
    .split('\n')
    .map(visibleText);

/** Between names that run to the left, "a > b" would be read as "b < a": the signs stay where they are. */
export const asCommand = (text: string): string => text.replace(LOOKS_BLANK, nameOf).replace(TURNED, '\u200E$&\u200E');
