import { keep } from '../../../shell/store/page/keep';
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

/** Its notes stay, without a folder. */
export function deleteFolder(id: string): void {
  const stickyFolders = getFolders().filter((folder) => folder.id !== id);
  const notes = getStickyNotes();
  const stickynotes = notes.map((note) => (note.folderId === id ? { ...note, folderId: null } : note));
  void keep(notes.some(({ folderId }) => folderId === id) ? { stickynotes, stickyFolders } : { stickyFolders });
}

export function reorderFolder(fromId: string, toId: string): void {
  const folders = reorderedFolders(getFolders(), fromId, toId);
  if (folders) saveFolders(folders);
}

export function pinFolderToTop(id: string): void {
  const [first] = inOrder(getFolders());
  if (first) reorderFolder(id, first.id);
}
