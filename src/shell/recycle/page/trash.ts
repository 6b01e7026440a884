import { randomText } from '../../../base/data/shared/ids';
import { isRecord, recordsOf } from '../../../base/data/shared/objects';
import { publish } from '../../modules/page/modules';
import { type Changes, keep } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import type { TrashEntry } from '../../store/shared/records';
import { homeOf } from '../shared/put-back';

const KEPT_MS = 30 * 24 * 3600 * 1000;

/** Elements that another machine encrypted are plain texts: they stay in the list, unread. */
const stored = (): TrashEntry[] => {
  const list = Store.load('trash');
  return Array.isArray(list) ? list : [];
};

/** Newest first. */
export function getTrash(): TrashEntry[] {
  return recordsOf<TrashEntry>(stored());
}

type WithoutPlace<Entry> = Entry extends TrashEntry ? Omit<Entry, 'id' | 'deletedAt'> : never;
/** A deleted record, whole, since it comes back as it is. */
export type Discarded = WithoutPlace<TrashEntry>;

/** The bin with these records, each as an entry of its own. They stay for 30 days. */
function withDiscarded(discarded: readonly Discarded[]): TrashEntry[] {
  const deletedAt = Date.now();
  const entries = discarded.map((entry) => {
    return { id: `trash_${deletedAt}_${randomText(6)}`, ...entry, deletedAt } as TrashEntry;
  });
  return [...entries, ...stored()];
}

/**
 * Deletes records: `rest` is what stays where they were. It is written once the bin has them, so that whatever interrupts
 * it leaves them in one place at least.
 */
export function discard(
  discarded: readonly Discarded[],
  rest: Omit<Changes, 'trash'>,
  then?: () => void,
): Promise<boolean> {
  return keep({ trash: withDiscarded(discarded), ...rest }, then);
}

/** For a record that its owner removes from its list later, or not at all. */
export function moveToTrash(type: TrashEntry['type'], item: TrashEntry['item'], label = ''): void {
  void keep({ trash: withDiscarded([{ type, item, label } as Discarded]) });
}

/** Puts a record back where it was. The entry leaves the bin only once the record is on the disk. */
export async function restoreFromTrash(id: string): Promise<boolean> {
  const entry = getTrash().find((candidate) => candidate.id === id);
  if (!entry) return false;
  try {
    if (!(await putBack(entry))) return false;
  } catch (error) {
    console.error('恢复失败:', error);
    return false;
  }
  await removeEntry(id);
  return true;
}

const ways = new Map<TrashEntry['type'], (item: never) => boolean>();

/** For what goes back into more than one list: its feature does it, and gives whether it could. */
export function registerWayBack<Type extends TrashEntry['type']>(
  type: Type,
  back: (item: Extract<TrashEntry, { type: Type }>['item']) => boolean,
): void {
  ways.set(type, back);
}

async function putBack({ type, item }: TrashEntry): Promise<boolean> {
  const back = ways.get(type);
  if (back) return back(item as never);
  const home = homeOf(type);
  if (!home || !isRecord(item)) return false;
  const before = Store.load(home.key);
  const after = home.put(before, item);
  return after === before || (await Store.save(home.key, after as typeof before & {})) !== undefined;
}

/** Whether the entry was there and is gone from the disk. */
async function removeEntry(id: string): Promise<boolean> {
  const rest = stored().filter((entry) => entry.id !== id);
  return rest.length < stored().length && (await Store.save('trash', rest)) !== undefined;
}

export { removeEntry as permanentlyDeleteTrash };

/** Whether it is empty on the disk. */
export async function clearAllTrash(): Promise<boolean> {
  return (await Store.save('trash', [])) !== undefined;
}

/** An entry without a deletion time counts as expired; one that cannot be read stays. */
export function cleanExpiredTrash(): void {
  const isFresh = (entry: TrashEntry): boolean => !isRecord(entry) || Date.now() - (entry.deletedAt || 0) < KEPT_MS;
  const fresh = stored().filter(isFresh);
  if (fresh.length < stored().length) void Store.save('trash', fresh);
}

publish('moveToTrash', moveToTrash);
