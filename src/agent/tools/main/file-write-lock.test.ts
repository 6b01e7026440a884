/*
 * Lets several holders ask one lock for paths, notes in `ends` how each wait ended, and reads from
 * the snapshot who holds what. `ask` doesn't wait, so requests can queue up; `settled` must run
 * before each check.
 */
import { expect, test } from 'vitest';
import { FileWriteLock } from './file-write-lock';

/** Tells what has become of each wait, in the order in which they ended. */
function setUp() {
  const lock = new FileWriteLock();
  const ends: string[] = [];
  const ask = (holder: string, paths: string[], signal?: AbortSignal) =>
    void lock.acquire(paths, holder, signal).then((isHeld) => ends.push(`${holder} ${isHeld}`));
  // Runs after the pending promise callbacks, so chains of awaits have finished by then.
  const settled = () => new Promise((done) => setImmediate(done));
  // Gives each path its holder, count and number of waiters.
  const held = () => Object.fromEntries(lock.snapshot().map(({ path, ...entry }) => [path, Object.values(entry)]));
  return { lock, ends, ask, settled, held };
}

test('who comes later waits its turn; the holder may come again', async () => {
  const { lock, ends, ask, settled, held } = setUp();
  // The duplicate and the empty path are dropped; the count of 2 on `/a` comes from the fourth
  // call.
  ask('r1', ['/b', '/a', '/a', '']);
  ask('r2', ['/a']);
  ask('r3', ['/a']);
  ask('r1', ['/a']);
  await settled();
  expect([ends, held()]).toEqual([['r1 true', 'r1 true'], { '/a': ['r1', 2, 2], '/b': ['r1', 1, 0] }]);
  // Brings the count from 2 to 1. The release by r3, which only waits, changes nothing.
  lock.release(['/a'], 'r1');
  lock.release(['/a'], 'r3');
  await settled();
  expect(ends).toHaveLength(2);
  lock.release(['/a', '/b'], 'r1');
  await settled();
  expect([ends.at(-1), held()]).toEqual(['r2 true', { '/a': ['r2', 1, 1] }]);
});

test('a wait that is given up gives back what it had taken', async () => {
  const { lock, ends, ask, settled, held } = setUp();
  const stop = new AbortController();
  ask('r1', ['/b']);
  // Takes `/a` and then waits for `/b`; the abort must free `/a` again.
  ask('r2', ['/a', '/b'], stop.signal);
  await settled();
  stop.abort();
  await settled();
  expect([ends, held()]).toEqual([['r1 true', 'r2 false'], { '/b': ['r1', 1, 0] }]);
  ask('r4', ['/c'], stop.signal);
  // With no paths there is nothing to wait for, so even an aborted signal gives true.
  ask('r4', [], stop.signal);
  await settled();
  expect([ends.slice(2), held()]).toEqual([['r4 false', 'r4 true'], { '/b': ['r1', 1, 0] }]);
  expect(lock.snapshot()).toHaveLength(1);
});

test('a run that ends leaves nothing behind', async () => {
  const { lock, ends, ask, settled, held } = setUp();
  ask('r1', ['/a']);
  ask('r2', ['/c']);
  ask('r2', ['/a']);
  ask('r3', ['/c']);
  await settled();
  // Ends the wait for `/a` with false and hands `/c` on to r3.
  lock.releaseAll('r2');
  await settled();
  expect([ends, held()]).toEqual([
    ['r1 true', 'r2 true', 'r2 false', 'r3 true'],
    { '/a': ['r1', 1, 0], '/c': ['r3', 1, 0] },
  ]);
});

test('who gave up gets no path later, whatever holder and others did meanwhile', async () => {
  const { lock, ask, settled, held } = setUp();
  const stop = new AbortController();
  ask('r1', ['/a']);
  ask('r2', ['/a'], stop.signal);
  ask('r1', ['/a']);
  await settled();
  // Rebuilds the queues even for a holder that has nothing, so giving up afterwards must find its
  // waiter in the new queue.
  lock.releaseAll('r3');
  stop.abort();
  lock.releaseAll('r1');
  await settled();
  expect(held()).toEqual({});
});
