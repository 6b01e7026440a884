import { isRecord } from '../../../base/data/shared/objects';
import { keyInfo, type StoreKey } from './keys';

type Field = string | number;

function field(item: unknown, name: string): Field {
  const value = isRecord(item) ? item[name] : undefined;
  return typeof value === 'string' || typeof value === 'number' ? value : 0;
}

function compare(a: Field, b: Field): number {
  if (typeof a === typeof b) return a < b ? -1 : a > b ? 1 : 0;
  return typeof a === 'number' ? -1 : 1;
}

/**
 * The list in the order in which its key is stored; the list itself when it stands so already.
 * A merge with the phone appends what only the phone had, and readers take the first records for the newest.
 */
export function inKeyOrder<T>(key: StoreKey, list: T[]): T[] {
  const { newestBy = [], oldestBy } = keyInfo(key);
  const inOrder = (a: T, b: T): number => {
    for (const name of oldestBy ?? newestBy) {
      const order = compare(field(a, name), field(b, name));
      if (order !== 0) return oldestBy ? order : -order;
    }
    return 0;
  };
  const sorted = [...list].sort(inOrder);
  return sorted.every((item, index) => item === list[index]) ? list : sorted;
}
