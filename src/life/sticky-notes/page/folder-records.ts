/*
 * Reads and changes the stored folders, and keeps the `folderId` of the notes in step when a
 * folder goes or comes back. Changes build new arrays and records instead of altering what was
 * loaded. Saving is not awaited here, so a caller that needs the outcome wraps the call in
 * `keeping`, as giveName does.
 */
import { discard } from '../../../shell/recycle/page/trash';
import { type Changes, keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { StickyFolder } from '../../../shell/store/shared/records';
import { inOrder, newFolder, reorderedFolders } from '../shared/folders';
import { getStickyNotes } from './note-records';

export function getFolders(): StickyFolder[] {
  return Store.load('stickyFolders') ?? [];
}

function saveFolders(folders: StickyFolder[]): void {
  void keep({ stickyFolders: folders });
}

export function getFolderName(id: string | null): string {
  return getFolders().find((folder) => folder.id === id)?.name ?? '未分类';
}

export function addFolder(name: string): StickyFolder {
  const folders = getFolders();
  const folder = newFolder(folders, name, Date.now());
  saveFolders([...folders, folder]);
  return folder;
}

export function renameFolder(id: string, name: string): void {
  const folders = getFolders();
  if (folders.some((folder) => folder.id === id))
    saveFolders(folders.map((folder) => (folder.id === id ? { ...folder, name } : folder)));
}

/** Into the recycle bin. Its notes stay, without a folder. */
export function deleteFolder(id: string): void {
  const folder = getFolders().find((entry) => entry.id === id);
  if (!folder) return;
  // Stored with the discarded folder, since the notes themselves lose their link to it and
  // restoredFolder needs to know them.
  const noteIds = getStickyNotes()
    .filter(({ folderId }) => folderId === id)
    .map((note) => note.id);
  // The filter compares by identity, so it relies on getFolders giving the same objects as in the
  // lookup above.
  void discard([{ type: 'stickyFolder', item: { ...folder, noteIds }, label: folder.name }], {
    ...withNotesIn(null, noteIds),
    stickyFolders: getFolders().filter((entry) => entry !== folder),
  });
}

/** Those of its notes that have found no other folder since go back into it. */
export function restoredFolder({ noteIds, ...folder }: StickyFolder & { noteIds: string[] }): Changes {
  const others = getFolders().filter(({ id }) => id !== folder.id);
  // A note that was deleted meanwhile is simply not found here.
  const homeless = getStickyNotes().filter(({ id, folderId }) => noteIds.includes(id) && !folderId);
  return {
    stickyFolders: [...others, folder],
    ...withNotesIn(
      folder.id,
      homeless.map(({ id }) => id),
    ),
  };
}

function withNotesIn(folderId: string | null, ids: readonly string[]): Changes {
  // Leaves `stickynotes` out of the changes altogether, so the notes are not written for an empty
  // folder.
  if (ids.length === 0) return {};
  return {
    stickynotes: getStickyNotes().map((note) => (ids.includes(note.id) ? { ...note, folderId } : note)),
  };
}

export function reorderFolder(fromId: string, toId: string): void {
  const folders = reorderedFolders(getFolders(), fromId, toId);
  if (folders) saveFolders(folders);
}

export function pinFolderToTop(id: string): void {
  // The first in display order, which need not be the first in the stored array.
  const [first] = inOrder(getFolders());
  if (first) reorderFolder(id, first.id);
}
