/*
 * Pins down how `editsOf` merges three versions of a record: the one the fields were filled from,
 * what the user typed, and what the record holds now. Fields the user left alone never come out as
 * changes; a text changed on both sides is joined by its kind.
 */
import { expect, test } from 'vitest';
import { editsOf, type TextKind } from './edits';

const before = { title: '周末', text: '去看海', stars: 3 };
const at = { filled: before, seen: before };

test('only what the user has changed is written', () => {
  expect(editsOf(at, before, { title: '周日', text: '去爬山', stars: 5 })).toEqual({ changes: {}, isJoined: false });
  const typed = { ...before, stars: 4 };
  expect(editsOf(at, typed, { ...before, stars: 5, text: '去爬山' })).toEqual({
    changes: { stars: 4 },
    isJoined: false,
  });
});

test.each<[TextKind, mine: string, theirs: string, kept: string]>([
  ['text', '去看海，带上帽子', '去爬山', '去看海，带上帽子\n\n去爬山'],
  ['line', '去看海，带上帽子', '去爬山', '去看海，带上帽子 / 去爬山'],
  ['list', '去看海\n带帽子', '去看海\n带伞', '去看海\n带帽子\n带伞'],
  ['tags', '海, 日出', '海, 帽子', '海, 日出, 帽子'],
  ['text', '去看海和日出', '去看海和日出，六点', '去看海和日出，六点'],
  ['text', '', '去爬山', '去爬山'],
])('of a %s that two have written both stay: %j, %j', (kind, mine, theirs, kept) => {
  const edits = editsOf(at, { ...before, text: mine }, { ...before, text: theirs }, { text: kind });
  // `isJoined` is true for the last two rows as well, where one text contains the other and
  // nothing is put between: '' is part of every string.
  expect(edits).toEqual({ changes: { text: kept }, isJoined: true });
});

test('a text that only the user has changed, or both in the same way, is as typed', () => {
  const typed = { ...before, text: '去爬山' };
  for (const now of [before, typed])
    expect(editsOf(at, typed, now, { text: 'text' })).toEqual({ changes: { text: '去爬山' }, isJoined: false });
});
