import { followUp } from '../../modules/page/modules';
import type { StoreKey, StoreValue } from '../shared/keys';
import { Store } from './store';

export type Changes = { [K in StoreKey]?: StoreValue<K> };

/** What the change that is running has kept so far. */
let running: Promise<boolean>[] | undefined;

/**
 * Saves what a record function has changed. The pages show it at once; it goes back, and the Store tells the user, when
 * it can't be written. Whatever is earned by it, and whoever else is told, waits in `then` for the disk.
 */
export function keep(changes: Changes, then?: () => void): Promise<boolean> {
  const entries = (Object.entries(changes) as [StoreKey, never][]).map(
    ([key, value]) => [key, value, Store.load(key)] as const,
  );
  const kept = Promise.all(entries.map(([key, value]) => Store.save(key, value))).then((answers) => {
    const isWritten = answers.every(Boolean);
    if (isWritten && then) followUp(then);
    // One part without the other would be half a change.
    if (!isWritten)
      for (const [index, [key, , before]] of entries.entries())
        if (answers[index]) void (before === undefined ? Store.invalidate(key) : Store.save(key, before as never));
    return isWritten;
  });
  running?.push(kept);
  return kept;
}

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
