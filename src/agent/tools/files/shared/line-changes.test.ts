import { expect, test } from 'vitest';
import { changedLines } from './line-changes';

test.each([
  ['a\nb\nc', 'a\nx\nc', ['b>x']],
  ['a\nb\nc\nd', 'new\na\nb\nc\nD', ['null>new', 'd>D']],
  ['a\nb\nc\nd\ne', 'b\nc\nx\ne', ['a>null', 'd>x']],
  ['a\r\nb\r\n', 'a\n\nb', []],
  ['一\n二', '三', ['一>三', '二>null']],
])('%j to %j', (before, after, changes) =>
  expect(changedLines(before, after).map((row) => `${row.before}>${row.after}`)).toEqual(changes),
);
