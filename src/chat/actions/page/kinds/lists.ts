import { Store } from '../../../../shell/store/page/store';
import type {
  DiaryRecord,
  StickyFolder,
  StickyNote,
  TaskRecord,
  TransactionRecord,
} from '../../../../shell/store/shared/records';

/** The lists that actions write, and what they hold. */
interface Lists {
  tasks: TaskRecord;
  diaries: DiaryRecord;
  stickynotes: StickyNote;
  stickyFolders: StickyFolder;
  transactions: TransactionRecord;
}

export const listOf = <Key extends keyof Lists>(key: Key): Lists[Key][] => Store.load(key, []) as Lists[Key][];

/** The list with these records changed. The phone's sync keeps the newer of two versions by their `updatedAt`. */
export function changed<Key extends keyof Lists>(
  key: Key,
  records: readonly Lists[Key][],
  changes: Partial<Lists[Key]>,
): Lists[Key][] {
  const updatedAt = Date.now();
  return listOf(key).map((record) => (records.includes(record) ? { ...record, ...changes, updatedAt } : record));
}

export function without<Key extends keyof Lists>(key: Key, records: readonly Lists[Key][]): Lists[Key][] {
  return listOf(key).filter((record) => !records.includes(record));
}
