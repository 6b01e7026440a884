import { setImmediate } from 'node:timers/promises';

const SLICE_MS = 8;
const PORTION = 500;

/** Does something for each of a long list, with breaks in which others get their turn. */
export async function eachWithBreaks<T>(all: Iterable<T>, work: (one: T) => void): Promise<void> {
  let end = performance.now() + SLICE_MS;
  for (const one of all) {
    work(one);
    if (performance.now() < end) continue;
    await setImmediate();
    end = performance.now() + SLICE_MS;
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
