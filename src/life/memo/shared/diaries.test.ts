/*
 * Checks how `writeDiary` edits, adds and orders diaries, with a fixed time so that ids and
 * timestamps can be compared exactly.
 */
import { expect, test } from 'vitest';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { writeDiary } from './diaries';

const diary = (id: string, timestamp: number): DiaryRecord => ({ id, date: '2025-06-01', content: id, timestamp });
const NOW = 5000;

test('an edit changes a copy and keeps its place; a new diary stands first whatever its date', () => {
  // The phone's newest record was appended by a merge.
  const stored = [diary('b', 2000), diary('a', 1000), diary('phone', 3000)];
  // The edit keeps timestamp 1000, so 'a' stays behind 3000 and 2000 although its date is now the
  // latest.
  const edited = writeDiary(stored, { date: '2025-06-09', content: '改过', editingId: 'a' }, NOW);
  expect(edited.diaries.map(({ id }) => id)).toEqual(['phone', 'b', 'a']);
  expect(edited.diary).toEqual({ id: 'a', date: '2025-06-09', content: '改过', timestamp: 1000, updatedAt: NOW });
  // The stored record itself must not change, as the caller still holds it.
  expect(stored[1]).toEqual(diary('a', 1000));

  // A random value of 0.25 becomes the id's suffix 250.
  const added = writeDiary(stored, { date: '2020-01-01', content: '往事' }, NOW, () => 0.25);
  expect(added.diaries[0]).toEqual({ id: 'diary_5000_250', date: '2020-01-01', content: '往事', timestamp: NOW });
});

test('an edit of a diary that was deleted meanwhile is stored as a new one', () => {
  // No diary has the id 'gone', so the text is saved under a fresh id instead of being lost.
  const { diary: stored, isNew } = writeDiary([], { date: '2025-06-01', content: '还在', editingId: 'gone' }, NOW);
  expect(isNew).toBe(true);
  expect(stored.id).toMatch(/^diary_5000_\d{1,3}$/);
});
