/*
 * Pins down which stretch of a file `findEditMatch` takes for a search, by which strategy, and
 * where it must refuse. Each row gives a content, a search and the stretch expected, with null for
 * a refusal.
 */
import { expect, test } from 'vitest';
import { findEditMatch } from './edit-matchers';

/**
 * `more` puts a line in the middle, so the staging block no longer lines up with its search, while
 * the production block does and differs in its name alone.
 */
const block = (name: string, more = ''): string =>
  `s {\n  name ${name}.example.com;\n${more}  listen 80;\n  index index.html;\n  timeout 30;\n}\n`;
const quote = (text: string) => `“${text}”`;

// The block rows stand on both sides of the 0.8 limit: 2 of 10 characters changed give 0.8 and
// pass, 3 give 0.7 and don't.
test.each<[string, content: string, search: string, found: string | null, strategy?: string]>([
  ['an exact text before one that only resembles it', `${quote('a')} "a"`, '"a"', '"a"', 'exact'],
  ['numbered lines', 'foo\nbar', '1: foo\n2\tbar', 'foo\nbar', 'line_number_prefix_stripped'],
  ['no line by a number that isn’t its own', 'a: web\n8081: web', '8080: web', null],
  ['an escaped backslash as one', 'a\\n', 'a\\\\n', 'a\\n', 'escape_normalized'],
  ['whole lines with their break', 'x\n  a \nb', '\ta\n', '  a \n', 'line_trimmed'],
  [
    'a block with 2 of 10 characters changed',
    'a\n01234567xx\nb',
    'a\n0123456789\nb',
    'a\n01234567xx\nb',
    'block_anchor',
  ],
  [
    'no block that only looks like the one that has a line more',
    block('production') + block('staging', '  charset utf-8;\n'),
    block('staging'),
    null,
  ],
  ['no deeper block when its lines stand elsewhere', 'f:\n  one()\n  2\ng:\n    one()\n    1', '  one()\n  1', null],
  ['no block with 3 of 10 changed', 'a\n0123456xxx\nb', 'a\n0123456789\nb', null],
  ['no numbered lines when one lacks its number', 'foo\nbar', '1: foo\nbar', null],
])('finds %s', (_, content, search, found, strategy) => {
  // With `replaceAll` set, the strategies for whole lines and blocks would be skipped.
  const match = findEditMatch({ content, search, replaceAll: false });
  expect(match).toMatchObject(
    found === null ? { status: 'not_found' } : { status: 'matched', actualString: found, strategy, candidateCount: 1 },
  );
});
