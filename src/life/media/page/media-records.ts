import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { MediaItem } from '../../../shell/store/shared/records';
import { type MediaFields, shownItem, withIds, withItem } from '../shared/collection';

/** An entry without an id would get another one at every reading, and could be neither opened nor deleted. */
function storedItems(): readonly MediaItem[] {
  const stored = Store.load('mediaCollection', []);
  const items = withIds(stored, Date.now());
  if (items !== stored) void Store.save('mediaCollection', [...items]);
  return items;
}

export const loadCollection = (): MediaItem[] => storedItems().map((item) => shownItem(item, Date.now()));

export function saveItem(id: string | null, fields: Partial<MediaFields>): void {
  void keep({ mediaCollection: withItem(storedItems(), id, fields, Date.now()) });
}

/** False when there is no such entry. */
export function deleteItem(id: string): boolean {
  const items = storedItems();
  const item = items.find((entry) => entry.id === id);
  if (!item) return false;
  const mediaCollection = items.filter((entry) => entry !== item);
  void discard([{ type: 'mediaItem', item, label: item.title || '书影音收藏' }], { mediaCollection });
  return true;
}
