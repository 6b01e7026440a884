import { randomText } from '../../../base/data/shared/ids';
import { publish } from '../../start/page/modules';
import { Store } from '../../store/page/store';
import type { TrashEntry } from '../../store/shared/records';

interface Discarded<T extends TrashEntry['type']> {
  type: T;
  item: Extract<TrashEntry, { type: T }>['item'];
  label?: string;
}

/** Keeps deleted records for 30 days, each as an entry of its own. They go back as they are, so pass them whole. */
export function moveAllToTrash<T extends TrashEntry['type']>(discarded: readonly Discarded<T>[]): void {
  const deletedAt = Date.now();
  const entries = discarded.map(({ type, item, label = '' }) => {
    return { id: `trash_${deletedAt}_${randomText(6)}`, type, item, label, deletedAt } as TrashEntry;
  });
  void Store.save('trash', [...entries, ...Store.load('trash', [])]);
}

export function moveToTrash<T extends TrashEntry['type']>(type: T, item: Discarded<T>['item'], label = ''): void {
  moveAllToTrash([{ type, item, label }]);
}

publish('moveToTrash', moveToTrash);
