import { attempt } from '../../../base/data/shared/attempt';
import { randomText } from '../../../base/data/shared/ids';
import { isRecord } from '../../../base/data/shared/objects';
import { followUp, modules, publish } from '../../modules/page/modules';
import { type Changes, keep } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import type { TrashEntry } from '../../store/shared/records';
import { KEPT_MS, nothingGoesBefore } from '../shared/expiry';
import { homeOf } from '../shared/put-back';

/** Newest first. */
export const getTrash = (): TrashEntry[] => Store.load('trash', []);

type WithoutPlace<Entry> = Entry extends TrashEntry ? Omit<Entry, 'id' | 'deletedAt'> : never;
/** A deleted record, whole, since it comes back as it is. */
export type Discarded = WithoutPlace<TrashEntry>;

/** The bin with these records, each as an entry of its own. They stay for 30 days. */
function withDiscarded(discarded: readonly Discarded[]): TrashEntry[] {
  const deletedAt = Date.now();
  const entries = discarded.map((entry) => {
    return { id: `trash_${deletedAt}_${randomText(6)}`, ...entry, deletedAt } as TrashEntry;
  });
  return [...entries, ...getTrash()];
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

const ways = new Map<TrashEntry['type'], (item: never) => Changes | null>();

/** For what goes back into more than one list: its feature tells what to save; null when there is no way. */
export function registerWayBack<Type extends TrashEntry['type']>(
  type: Type,
  back: (item: Extract<TrashEntry, { type: Type }>['item']) => Changes | null,
): void {
  ways.set(type, back);
}

const followers = new Map<TrashEntry['type'], ((item: never) => void)[]>();

/** Runs once a record of that type is back where it was, on the disk. */
export function whenRestored<Type extends TrashEntry['type']>(
  type: Type,
  act: (item: Extract<TrashEntry, { type: Type }>['item']) => void,
): void {
  followers.set(type, [...(followers.get(type) ?? []), act]);
}

function wayBack({ type, item }: TrashEntry): Changes | null {
  const back = ways.get(type);
  if (back) return back(item as never);
  const home = homeOf(type);
  if (!home || !isRecord(item)) return null;
  const value = home.put(Store.load(home.key), item);
  if (value !== null) return { [home.key]: value };
  modules.showToast?.('那一天已经有新的记录了。先删掉新的，再恢复这一条就好', 'warning');
  return null;
}

/** Puts a record back where it was; the bin follows once it is there on the disk. False: there is no way back. */
export function restoreFromTrash(id: string): boolean {
  const entry = getTrash().find((candidate) => candidate.id === id);
  const changes = entry && attempt('恢复', () => wayBack(entry));
  if (!changes) return false;
  void keep({ ...changes, trash: without(id) }, () => {
    for (const act of followers.get(entry.type) ?? []) followUp(() => act(entry.item as never));
  });
  return true;
}

/** Puts a record back that was deleted while the user was changing it. */
export function bringBack(type: TrashEntry['type'], item: object): void {
  const changes = wayBack({ type, item } as TrashEntry);
  if (changes) void keep(changes);
}

/** The entry, with all others that the same press has brought here. */
export function deletedTogether(id: string): TrashEntry[] {
  const trash = getTrash();
  const entry = trash.find((candidate) => candidate.id === id);
  return trash.filter((other) => other === entry || (!!entry?.deletedAt && other.deletedAt === entry.deletedAt));
}

const without = (id: string): TrashEntry[] => getTrash().filter((entry) => entry.id !== id);

/** False: there is no such entry. */
export function permanentlyDeleteTrash(id: string): boolean {
  const trash = without(id);
  if (trash.length === getTrash().length) return false;
  void keep({ trash });
  return true;
}

/** `type`: only those. Else also what can't be shown here. */
export function clearTrash(type?: string): void {
  if (type) return void keep({ trash: getTrash().filter((entry) => entry.type !== type) });
  void Store.invalidate('trash');
  // An empty list is told to the phone; without a list it would bring back its own.
  void keep({ trash: [] });
}

/** Of a bin that was never looked through, the newest entry tells when it was used. */
function keptUntil(now: number): number {
  const newest = Math.max(0, ...getTrash().map(({ deletedAt }) => deletedAt || 0));
  return nothingGoesBefore(Store.load('trashClock', { usedAt: newest || now, keptUntil: 0 }), now);
}

/** An entry without a deletion time counts as expired. */
export function cleanExpiredTrash(): void {
  const now = Date.now();
  const clock = { usedAt: now, keptUntil: keptUntil(now) };
  void Store.save('trashClock', clock);
  if (now < clock.keptUntil) return;
  const fresh = getTrash().filter(({ deletedAt }) => now - (deletedAt || 0) < KEPT_MS);
  if (fresh.length < getTrash().length) void Store.save('trash', fresh);
}

publish('moveToTrash', moveToTrash);
