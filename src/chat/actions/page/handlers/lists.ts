/*
 * Reads and rewrites the stored lists that the chat handlers share. Every change loads the list,
 * builds a new one and saves it whole. Records are picked by identity, so callers must select them
 * from `listOf` and pass those same objects on; a copy with equal fields would match nothing.
 */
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

export function listOf<Key extends keyof Lists>(key: Key): Lists[Key][] {
  // Anything stored that isn't an array, or nothing at all, counts as an empty list.
  const stored: unknown = Store.load(key);
  return Array.isArray(stored) ? stored : [];
}

function save<Key extends keyof Lists>(key: Key, list: Lists[Key][]): void {
  void Store.save(key, list as never);
}

/** The phone's sync keeps the newer of two versions by their `updatedAt`. */
export function changeRecords<Key extends keyof Lists>(
  key: Key,
  records: readonly Lists[Key][],
  changes: Partial<Lists[Key]>,
): void {
  const updatedAt = Date.now();
  // `updatedAt` is spread last, so it wins over one in `changes`, and all records changed together
  // get the same time.
  save(
    key,
    listOf(key).map((record) => (records.includes(record) ? { ...record, ...changes, updatedAt } : record)),
  );
}

export function removeRecords<Key extends keyof Lists>(key: Key, records: readonly Lists[Key][]): void {
  save(
    key,
    listOf(key).filter((record) => !records.includes(record)),
  );
}
