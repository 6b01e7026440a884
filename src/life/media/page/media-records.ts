import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { MediaItem } from '../../../shell/store/shared/records';
import { type MediaFields, readCollection, withItem } from '../shared/collection';

export function loadCollection(): MediaItem[] {
  const { items, isComplete } = readCollection(Store.load('mediaCollection', []), Date.now());
  // An entry without an id would get another one at every reading, and could be neither opened nor deleted.
  if (!isComplete) void Store.save('mediaCollection', items);
  return items;
}

export function saveItem(id: string | null, fields: MediaFields): void {
  void keep({ mediaCollection: withItem(loadCollection(), id, fields, Date.now()) });
}

/** False when there is no such entry. */
export function deleteItem(id: string): boolean {
  const items = loadCollection();
  const item = items.find((entry) => entry.id === id);
  if (!item) return false;
  const mediaCollection = items.filter((entry) => entry !== item);
  void discard([{ type: 'mediaItem', item, label: item.title || '书影音收藏' }], { mediaCollection });
  return true;
}
