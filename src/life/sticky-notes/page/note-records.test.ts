// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { restoreFromTrash } from '../../../shell/recycle/page/trash';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { StickyNote } from '../../../shell/store/shared/records';
import { addFolder, deleteFolder, getFolderName } from './folder-records';
import {
  addStickyNote,
  archiveStickyNote,
  getStickyNotes,
  migrateNotes,
  removeNote,
  updateStickyNote,
} from './note-records';
import { registerStickyNotes } from './register';

const addEvent = vi.fn();
const invalidateEventsBySource = vi.fn();

// The store and `modules` are shared by all tests here, so each one starts with empty lists and
// fresh call counts.
beforeEach(() => {
  vi.clearAllMocks();
  for (const key of ['stickynotes', 'stickyFolders', 'trash'] as const) void Store.save(key, []);
  Object.assign(modules, { LifeSim: { addEvent, invalidateEventsBySource } });
});

test('notes stand newest first, earn growth unless empty, and go whole into the recycle bin', async () => {
  // `constructor` is a property that every plain object inherits, so a careless lookup would take
  // it for a colour. It has to end up as the default, and the empty folder id as null.
  const blank = addStickyNote('', '', 'constructor', '');
  const { answer: idea, kept } = keeping(() => addStickyNote('', '周末去看海', 'blue'));
  await kept;
  expect(blank).toMatchObject({ color: 'yellow', folderId: null });
  expect(getStickyNotes().map(({ id }) => id)).toEqual([idea.id, blank.id]);
  // One call in all: the blank note earned nothing. The length is that of the content, five
  // characters.
  expect(addEvent.mock.calls).toEqual([['sticky-note', idea.id, { title: '', length: 5 }]]);

  // An id that matches no note must neither reach the recycle bin nor invalidate an event, so each
  // list below holds the real note alone. Its label comes from the content, as the title is empty.
  await keeping(() => ['sticky_0', idea.id].map(removeNote)).kept;
  expect(getStickyNotes()).toMatchObject([{ id: blank.id }]);
  expect(Store.load('trash')).toMatchObject([{ type: 'stickynote', label: '周末去看海', item: idea }]);
  expect(invalidateEventsBySource.mock.calls).toEqual([['sticky-note', idea.id]]);
});

test('a change takes only the fields that it names, and never touches the record that others have read', () => {
  const { id } = addStickyNote('菜谱', '番茄炒蛋', 'pink', 'folder_1');
  // Adds a field that updateStickyNote is not given, to show that it survives the update.
  void Store.save(
    'stickynotes',
    getStickyNotes().map((note) => ({ ...note, pinnedOnPhone: true })),
  );
  // Holds on to the record as read before the changes. It must still show the old title and folder
  // at the end, which proves that updates replace records and don't write into them.
  const before = getStickyNotes()[0]!;
  // An unknown colour leaves the old one in place, whereas an empty title is a real value and is
  // taken.
  expect(updateStickyNote(id, { title: '', color: 'toString', folderId: '' })).toMatchObject({
    title: '',
    content: '番茄炒蛋',
    color: 'pink',
    folderId: null,
    pinnedOnPhone: true,
  });
  archiveStickyNote(id);
  expect(getStickyNotes()[0]).toMatchObject({ archived: true, title: '' });
  expect(before).toMatchObject({ title: '菜谱', folderId: 'folder_1' });
  expect(updateStickyNote('sticky_0', { title: '?' })).toBeNull();
});

test('a deleted folder leaves its notes behind, unchanged but for the folder', () => {
  const [work, home] = [addFolder('工作'), addFolder('家')];
  // Both folders may be made within the same millisecond, so the time alone could not keep their
  // ids apart.
  expect(work.id).not.toBe(home.id);
  expect([work.order, home.order]).toEqual([1, 2]);
  // The small `updatedAt` would give away a deletion that also renews the time of the note.
  const note = { ...addStickyNote('周报', '', 'green', work.id), updatedAt: 5 };
  void Store.save('stickynotes', []);
  void Store.save('stickynotes', [note]);
  deleteFolder(work.id);
  expect(getStickyNotes()).toEqual([{ ...note, folderId: null }]);
  expect([getFolderName(work.id), getFolderName(home.id)]).toEqual(['未分类', '家']);
});

test('notes of other writers are completed, and saved only when something was missing', () => {
  // The cast lets an incomplete record in. Only the folder and the archive mark are filled in; a
  // missing colour or content stays missing.
  void Store.save('stickynotes', [{ id: 'sticky_1', title: '旧的' } as StickyNote]);
  migrateNotes();
  expect(getStickyNotes()).toEqual([{ id: 'sticky_1', title: '旧的', folderId: null, archived: false }]);
  const saved = getStickyNotes();
  migrateNotes();
  // `toBe` compares identity: a second save, even with equal contents, would put another array in
  // the store.
  expect(getStickyNotes()).toBe(saved);
});

test('a deleted folder comes back with those of its notes that are in no other one', () => {
  registerStickyNotes();
  const [trip, home] = [addFolder('出行'), addFolder('家')];
  const [hike, visa] = ['爬山', '签证'].map((title) => addStickyNote(title, '', 'blue', trip.id)) as [
    StickyNote,
    StickyNote,
  ];
  deleteFolder(trip.id);
  expect(getStickyNotes().map(({ folderId }) => folderId)).toEqual([null, null]);
  // Moved while the folder is in the recycle bin, so this note has a home by the time of the
  // restore and must keep it. The other one still has none and goes back.
  updateStickyNote(visa.id, { folderId: home.id });
  // Takes the id of the entry in the recycle bin, not that of the folder. The bin began empty, so
  // the deleted folder is its first entry.
  restoreFromTrash(Store.load('trash')![0]!.id);
  expect(getFolderName(trip.id)).toBe('出行');
  expect(getStickyNotes().find(({ id }) => id === hike.id)?.folderId).toBe(trip.id);
  expect(getStickyNotes().find(({ id }) => id === visa.id)?.folderId).toBe(home.id);
  expect(Store.load('trash')).toEqual([]);
});
