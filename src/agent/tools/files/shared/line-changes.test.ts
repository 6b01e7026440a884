/*
 * Checks which rows changedLines keeps once equal and blank ones are dropped, and how diffLines
 * pairs lines, with null for a side that has none.
 */
import { expect, test } from 'vitest';
import { changedLines, diffLines } from './line-changes';

test.each([
  ['a\nb\nc', 'a\nx\nc', ['b>x']],
  ['a\nb\nc\nd', 'new\na\nb\nc\nD', ['null>new', 'd>D']],
  ['a\nb\nc\nd\ne', 'b\nc\nx\ne', ['a>null', 'd>x']],
  ['a\r\nb\r\n', 'a\n\nb', []],
  ['一\n二', '三', ['一>三', '二>null']],
])('%j to %j', (before, after, changes) =>
  expect(changedLines(before, after).map((row) => `${row.before}>${row.after}`)).toEqual(changes),
);

test('a difference stands between what both texts begin and end with', () => {
  const rows = (a: string, b: string) => diffLines(a, b).map(({ before, after }) => [before, after]);
  expect(rows('a\nb\nc', 'a\nc')).toEqual([
    ['a', 'a'],
    ['b', null],
    ['c', 'c'],
  ]);
  // An empty text counts as one empty line, so the row is a pair and not a deletion with null.
  expect(rows('a', '')).toEqual([['a', '']]);
  expect(rows('x\nx', 'x\nx\nx')).toEqual([
    ['x', 'x'],
    ['x', 'x'],
    [null, 'x'],
  ]);
});
