import type { ShellWord } from '../../shared/shell-line';

const MAX_WORDS = 1000;
const MAX_DIGITS = 9;

/** Puts in the words for which "a{b,c}" and "{1..3}" stand. null: too many, or a row that not every shell knows. */
export function withoutBraces(words: readonly ShellWord[]): ShellWord[] | null {
  const done: ShellWord[] = [];
  const waiting = [...words];
  for (let next = waiting.shift(); next; next = waiting.shift()) {
    const choices = choicesIn(next);
    if (!choices) return null;
    if (choices.length > 0) waiting.unshift(...choices);
    else done.push(next);
    if (waiting.length + done.length > MAX_WORDS) return null;
  }
  return done;
}

/** The word with each of the parts among which its first braces let choose; none without such braces. */
function choicesIn(word: ShellWord): ShellWord[] | null {
  const marks = firstBraces(word.live);
  if (!marks) return [];
  const [start, end] = [marks[0]!, marks.at(-1)!];
  const partsOf = (text: string): string[] => marks.slice(1).map((mark, at) => text.slice(marks[at]! + 1, mark));
  const texts = marks.length > 2 ? partsOf(word.text) : numbersIn(word.text.slice(start + 1, end));
  const lives = marks.length > 2 ? partsOf(word.live) : texts;
  return (
    texts?.map((text, at) => ({
      ...word,
      text: word.text.slice(0, start) + text + word.text.slice(end + 1),
      live: word.live.slice(0, start) + lives![at] + word.live.slice(end + 1),
    })) ?? null
  );
}

/** Where they open, where their parts end, and where they close. */
function firstBraces(live: string): number[] | null {
  const open: number[][] = [];
  let first: number[] | null = null;
  for (const { index, 0: sign } of live.matchAll(/[{},]/g)) {
    if (sign === '{') open.push([index]);
    else if (sign === ',') open.at(-1)?.push(index);
    else {
      const marks = [...(open.pop() ?? []), index];
      const isSet = marks.length > 2 || (marks.length === 2 && live.slice(marks[0], index).includes('..'));
      if (isSet && (!first || marks[0]! < first[0]!)) first = marks;
    }
  }
  return first;
}

function numbersIn(range: string): string[] | null {
  const [, from, to] = /^(0|[1-9]\d*)\.\.(0|[1-9]\d*)$/.exec(range) ?? [];
  if (from === undefined || range.length > MAX_DIGITS) return null;
  const [start, count] = [Number(from), Math.abs(Number(to) - Number(from)) + 1];
  const step = Number(to) < start ? -1 : 1;
  return count > MAX_WORDS ? null : Array.from({ length: count }, (_, at) => String(start + at * step));
}
