import { randomText } from '../../../base/data/shared/ids';
import { publish } from '../../start/page/modules';
import { Store } from '../../store/page/store';
import type { TrashEntry } from '../../store/shared/records';

/** Keeps a deleted record for 30 days. It goes back as it is, so pass the whole record. */
export function moveToTrash<T extends TrashEntry['type']>(
  type: T,
  item: Extract<TrashEntry, { type: T }>['item'],
  label = '',
): void {
  const deletedAt = Date.now();
  const entry = { id: `trash_${deletedAt}_${randomText(6)}`, type, item, label, deletedAt } as TrashEntry;
  void Store.save('trash', [entry, ...Store.load('trash', [])]);
}

publish('moveToTrash', moveToTrash);
