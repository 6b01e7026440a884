import type { SelectedText } from '../../../base/data/shared/text';

const BOLD = '**';
const BULLET = '- ';

const caretAt = (text: string, place: number): SelectedText => ({ text, from: place, to: place });

const withPart = ({ text, from, to }: SelectedText, part: string): string =>
  text.slice(0, from) + part + text.slice(to);

/** Blanks and the sign of a list stay outside: with them inside its signs, a word wouldn't be bold. */
function boldLine(line: string): string {
  const begin = /^\s*(?:-(?!\S))?\s*/.exec(line)![0].length;
  const end = line.trimEnd().length;
  return begin < end ? line.slice(0, begin) + BOLD + line.slice(begin, end) + BOLD + line.slice(end) : line;
}

/** Whoever has typed the bold words goes on behind their signs; signs without a word go. */
function boldAtCaret({ text, from }: SelectedText): SelectedText {
  if (!text.startsWith(BOLD, from)) return caretAt(withPart({ text, from, to: from }, BOLD + BOLD), from + BOLD.length);
  const begin = from - BOLD.length;
  if (!text.slice(0, from).endsWith(BOLD)) return caretAt(text, from + BOLD.length);
  return caretAt(withPart({ text, from: begin, to: from + BOLD.length }, ''), begin);
}

/** With the signs right around it, and with the partner of a sign that it holds alone. */
function withSigns({ text, from, to }: SelectedText): SelectedText {
  const isBefore = text.slice(0, from).endsWith(BOLD);
  const isBehind = text.startsWith(BOLD, to);
  const isHalf = text.slice(from, to).split(BOLD).length % 2 === 0;
  const takesBehind = isBehind && (isHalf || isBefore);
  const takesBefore = isBefore && (isHalf ? !isBehind : isBehind);
  return { text, from: takesBefore ? from - BOLD.length : from, to: takesBehind ? to + BOLD.length : to };
}

/** Puts the signs of bold words around what is selected, or takes them away. A second time undoes the first. */
export function toggledBold(selected: SelectedText): SelectedText {
  if (selected.from === selected.to) return boldAtCaret(selected);
  const whole = withSigns(selected);
  const { from } = whole;
  const words = whole.text.slice(from, whole.to);
  const bare = words.replaceAll(BOLD, '');
  if (bare !== words) return { text: withPart(whole, bare), from, to: from + bare.length };
  const bold = words.split('\n').map(boldLine).join('\n');
  if (bold === words) return selected;
  const text = withPart(whole, bold);
  if (words.includes('\n')) return { text, from, to: from + bold.length };
  // Typed words take the place of these, not of their signs.
  return { text, from: from + bold.indexOf(BOLD) + BOLD.length, to: from + bold.lastIndexOf(BOLD) };
}

export const lineStart = (text: string, place: number): number => text.slice(0, place).lastIndexOf('\n') + 1;

/** The lines that the selection touches; not one that it only reaches the beginning of. */
function wholeLines({ text, from, to }: SelectedText): SelectedText {
  const last = to > from && text[to - 1] === '\n' ? to - 1 : to;
  const end = text.indexOf('\n', last);
  return { text, from: lineStart(text, from), to: end < 0 ? text.length : end };
}

/** Makes list entries of the lines that the selection touches, or lines of entries. A second time undoes the first. */
export function toggledList(selected: SelectedText): SelectedText {
  const whole = wholeLines(selected);
  const lines = whole.text.slice(whole.from, whole.to).split('\n');
  const areEntries =
    lines.every((line) => line.startsWith(BULLET) || !line.trim()) && lines.some((line) => line.trim());
  const isOne = lines.length === 1;
  const changed = lines.map((line) => {
    if (areEntries) return line.replace(BULLET, '');
    return line.startsWith(BULLET) || !(isOne || line.trim()) ? line : BULLET + line;
  });
  const part = changed.join('\n');
  const text = withPart(whole, part);
  if (!isOne) return { text, from: whole.from, to: whole.from + part.length };
  const shift = part.length - lines[0]!.length;
  const moved = (place: number): number => Math.max(whole.from, place + shift);
  return { text, from: moved(selected.from), to: moved(selected.to) };
}

/** What Enter does in a list: it goes on with it, and ends it in an entry that is empty. Null: there is none. */
export function nextEntry({ text, from, to }: SelectedText): SelectedText | null {
  const start = lineStart(text, from);
  const entry = text.slice(start, from);
  if (from !== to || !entry.startsWith(BULLET)) return null;
  if (!entry.slice(BULLET.length).trim()) return caretAt(withPart({ text, from: start, to }, ''), start);
  return caretAt(withPart({ text, from, to }, `\n${BULLET}`), from + 1 + BULLET.length);
}
