import { followUp } from '../../modules/page/modules';
import type { LoadedKey, StoreValue } from '../shared/keys';
import { Store } from './store';

export type Changes = { [K in LoadedKey]?: StoreValue<K> };

/** What the change that is running has kept so far. */
let running: Promise<boolean>[] | undefined;

/**
 * Saves what a record function has changed, in the order of the fields. The pages show it at once; it goes back, and the
 * Store tells the user, when it can't be written. Whatever is earned by it, and whoever else is told, waits in `then`
 * for the disk.
 */
export function keep(changes: Changes, then?: () => void): Promise<boolean> {
  const kept = Store.save(changes).then((answer) => {
    if (answer && then) followUp(then);
    return answer !== undefined;
  });
  running?.push(kept);
  return kept;
}

/** Runs `then` once the saves of these keys that are under way are on the disk; not when one of them is taken back. */
export const whenKept = (keys: readonly LoadedKey[], then: () => void): Promise<boolean> =>
  keep(Object.fromEntries(keys.map((key) => [key, Store.load(key)])), then);

/**
 * Runs a change that answers at once. `kept` becomes true when all that it has kept is on the disk, and false when some
 * of it was taken back: say that it worked, or give the typed text back, by that.
 */
export function keeping<T>(change: () => T): { answer: T; kept: Promise<boolean> } {
  const outer = running;
  const inner: Promise<boolean>[] = [];
  running = inner;
  try {
    return { answer: change(), kept: Promise.all(inner).then((all) => all.every(Boolean)) };
  } finally {
    running = outer;
    outer?.push(...inner);
  }
}
