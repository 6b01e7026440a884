import { msId } from '../../../base/data/shared/ids';
import type { StickyFolder } from '../../../shell/store/shared/records';

/** As the folder list shows them. Other writers number folders their own way, so the stored sequence may differ. */
export function inOrder(folders: readonly StickyFolder[]): StickyFolder[] {
  return [...folders].sort((a, b) => a.order - b.order);
}

/** A new folder, not yet in the list. */
export function newFolder(folders: readonly StickyFolder[], name: string, now: number): StickyFolder {
  return {
    id: msId('folder_', now, (id) => folders.some((folder) => folder.id === id)),
    name,
    order: Math.max(0, ...folders.map(({ order }) => order)) + 1,
    createdAt: now,
  };
}

/** Puts a folder where another one stands: moved down it comes after that one, moved up before it. Null: no such folders. */
export function reorderedFolders(
  folders: readonly StickyFolder[],
  fromId: string,
  toId: string,
): StickyFolder[] | null {
  const sequence = inOrder(folders);
  const from = sequence.findIndex(({ id }) => id === fromId);
  const to = sequence.findIndex(({ id }) => id === toId);
  if (from < 0 || to < 0) return null;
  sequence.splice(to, 0, ...sequence.splice(from, 1));
  return sequence.map((folder, order) => ({ ...folder, order }));
}
