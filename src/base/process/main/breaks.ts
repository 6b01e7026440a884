import { setImmediate } from 'node:timers/promises';

const SLICE_MS = 8;
const PORTION = 500;

/** Gives the next break of a long work, in which others get their turn; undefined: it isn't due yet. */
export function breaks(): () => Promise<void> | undefined {
  let end = performance.now() + SLICE_MS;
  const rest = async (): Promise<void> => {
    await setImmediate();
    end = performance.now() + SLICE_MS;
  };
  return () => (performance.now() < end ? undefined : rest());
}

/** Does something for each of a long list, with breaks. */
export async function eachWithBreaks<T>(all: Iterable<T>, work: (one: T) => void): Promise<void> {
  const dueBreak = breaks();
  for (const one of all) {
    work(one);
    const due = dueBreak();
    if (due) await due;
  }
}

/** A long list in pieces that are soon done. */
export function* portionsOf<T>(list: readonly T[]): Generator<T[]> {
  for (let i = 0; i < list.length; i += PORTION) yield list.slice(i, i + PORTION);
}

/**
 * Does something for each, several at a time. After a failure nothing more begins; it is told once all that had begun has
 * ended.
 */
export async function severalAtOnce<T>(
  all: Iterable<T>,
  count: number,
  work: (one: T) => Promise<unknown>,
): Promise<void> {
  const left = all[Symbol.iterator]();
  const failures: unknown[] = [];
  const goOn = async (): Promise<void> => {
    for (let next = left.next(); !next.done && failures.length === 0; next = left.next()) await work(next.value);
  };
  await Promise.all(Array.from({ length: count }, () => goOn().catch((error) => failures.push(error))));
  if (failures.length > 0) throw failures[0];
}
