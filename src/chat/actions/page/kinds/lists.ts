import { moveToTrash } from '../../../../shell/recycle/page/trash';
import { Store } from '../../../../shell/store/page/store';
import type {
  DiaryRecord,
  StickyFolder,
  StickyNote,
  TaskRecord,
  TransactionRecord,
} from '../../../../shell/store/shared/records';
import { Refusal, Unclear } from '../../shared/fields';

/** The lists that actions write, and what they hold. */
interface Lists {
  tasks: TaskRecord;
  diaries: DiaryRecord;
  stickynotes: StickyNote;
  stickyFolders: StickyFolder;
  transactions: TransactionRecord;
}

export const listOf = <Key extends keyof Lists>(key: Key): Lists[Key][] => Store.load(key, []) as Lists[Key][];

/** Whether an action that was interrupted has made this record already. */
export const isMade = (key: keyof Lists, id: string | undefined): boolean =>
  id !== undefined && listOf(key).some((record) => record.id === id);

/** The list with these records changed. The phone's sync keeps the newer of two versions by their `updatedAt`. */
export function changed<Key extends keyof Lists>(
  key: Key,
  records: readonly { id: string }[],
  changes: Partial<Lists[Key]>,
): Lists[Key][] {
  const ids = new Set(records.map(({ id }) => id));
  const updatedAt = Date.now();
  return listOf(key).map((record) => (ids.has(record.id) ? { ...record, ...changes, updatedAt } : record));
}

/** Those of the changes that are some; refuses when there are none. */
export function realChanges<T extends object>(record: T, changes: Partial<T>): Partial<T> {
  const given = Object.entries(changes).filter(([, value]) => value !== undefined);
  if (given.length === 0) throw new Unclear('没说要改成什么');
  const real = given.filter(([field, value]) => record[field as keyof T] !== value);
  if (real.length === 0) throw new Refusal('已经是这样了');
  return Object.fromEntries(real) as Partial<T>;
}

/** A text that another one takes the place of goes into the recycle bin, as a record of its own. */
export function keepReplaced(
  type: 'diary' | 'stickynote',
  record: { id: string; content: string },
  content: string,
  label: string,
): void {
  if (!record.content.trim() || content.includes(record.content.trim())) return;
  moveToTrash(type, { ...record, id: `${record.id}_${Date.now()}` } as DiaryRecord & StickyNote, label);
}
