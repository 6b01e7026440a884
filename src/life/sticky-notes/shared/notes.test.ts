/*
 * Checks how folders are reordered and which notes an entry of the folder list shows, on four
 * folders A to D.
 */
import { expect, test } from 'vitest';
import type { StickyFolder, StickyNote } from '../../../shell/store/shared/records';
import { reorderedFolders } from './folders';
import { notesIn } from './notes';

const folders = [...'ABCD'].map((id, order): StickyFolder => ({ id, name: id, order, createdAt: 0 }));

// A on C: without A the list is BCD, and A goes in at index 2, where C stood, which gives BCAD. An
// unknown target gives null, hence undefined here.
test.each([
  ['A', 'C', 'BCAD'],
  ['D', 'B', 'ADBC'],
  ['B', 'B', 'ABCD'],
  ['A', '__none__', undefined],
])('folder %s dropped on %s gives %s', (from, to, sequence) => {
  const moved = reorderedFolders(folders, from, to);
  expect(moved?.map(({ id }) => id).join('')).toBe(sequence);
  if (moved) expect(moved.map(({ order }) => order)).toEqual([0, 1, 2, 3]);
});

test('folders move from where the list shows them, however they are stored', () => {
  const stored = [folders[2]!, folders[0]!, folders[1]!];
  expect(reorderedFolders(stored, 'C', 'A')!.map(({ id }) => id)).toEqual(['C', 'A', 'B']);
});

test.each([
  ['all', ['free', 'filed', 'lost']],
  ['__none__', ['free', 'lost']],
  ['A', ['filed']],
  ['__archived__', ['old']],
])('the entry %s shows %j', (entry, ids) => {
  // No folder has the id `folder_gone`, so `lost` must show up among the notes without a folder.
  const notes = [
    { id: 'free', folderId: null },
    { id: 'filed', folderId: 'A' },
    { id: 'old', folderId: 'A', archived: true },
    { id: 'lost', folderId: 'folder_gone' },
  ] as StickyNote[];
  expect(notesIn(notes, folders, entry).map(({ id }) => id)).toEqual(ids);
});
