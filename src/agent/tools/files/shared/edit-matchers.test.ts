import { expect, test } from 'vitest';
import { findEditMatch } from './edit-matchers';

const quote = (text: string) => `“${text}”`;

test.each<[string, content: string, search: string, found: string | null, strategy?: string]>([
  ['an exact text before one that only resembles it', `${quote('a')} "a"`, '"a"', '"a"', 'exact'],
  ['numbered lines', 'foo\nbar', '12: foo\n13\tbar', 'foo\nbar', 'line_number_prefix_stripped'],
  ['an escaped backslash as one', 'a\\n', 'a\\\\n', 'a\\n', 'escape_normalized'],
  ['whole lines with their break', 'x\n  a \nb', 'a\n', '  a \n', 'line_trimmed'],
  [
    'a block with 2 of 10 characters changed',
    'a\n01234567xx\nb',
    'a\n0123456789\nb',
    'a\n01234567xx\nb',
    'block_anchor',
  ],
  ['no block with 3 of 10 changed', 'a\n0123456xxx\nb', 'a\n0123456789\nb', null],
  ['no numbered lines when one lacks its number', 'foo\nbar', '12: foo\nbar', null],
])('finds %s', (_, content, search, found, strategy) => {
  const match = findEditMatch({ content, search, replaceAll: false });
  expect(match).toMatchObject(
    found === null ? { status: 'not_found' } : { status: 'matched', actualString: found, strategy, candidateCount: 1 },
  );
});
