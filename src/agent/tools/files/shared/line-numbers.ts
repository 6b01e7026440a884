const PREFIX = /^(\d+)(?:: |\t)/;

/** The numbers in front of lines, as a listing shows them; null when one has none. */
export function numbersOf(text: string): number[] | null {
  const numbers = text.split('\n').map((line) => PREFIX.exec(line)?.[1]);
  return numbers.includes(undefined) ? null : numbers.map(Number);
}

export const withoutNumbers = (text: string): string =>
  text
    .split('\n')
    .map((line) => line.replace(PREFIX, ''))
    .join('\n');

/**
 * A new text for numbered lines without its own numbers; lines that were added may have none. null when a number may as
 * well belong to the text.
 */
export function withoutNumbersLike(search: string, text: string): string | null {
  if (
    withoutNumbers(search)
      .split('\n')
      .some((line) => PREFIX.test(line))
  )
    return null;
  const [first, lines] = [numbersOf(search)![0]!, text.split('\n')];
  const end = first + Math.max(search.split('\n').length, lines.length);
  const numbers = lines.flatMap((line) => PREFIX.exec(line)?.[1] ?? []).map(Number);
  return numbers.every((number) => number >= first && number < end) ? withoutNumbers(text) : null;
}
