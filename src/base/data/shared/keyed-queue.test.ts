/*
 * Checks the order of queued work by holding one piece open on a promise that the test itself
 * resolves.
 */
import { expect, test } from 'vitest';
import { deferred } from '../../../../testing/deferred';
import { KeyedQueue } from './keyed-queue';

test('work of one key waits for the piece before it, also for a failed one; other keys go on', async () => {
  const queue = new KeyedQueue();
  const steps: string[] = [];
  const { promise: finished, resolve: finish } = deferred();
  const first = queue.run('a', async () => {
    steps.push('a1 begins');
    await finished;
    steps.push('a1 ends');
    throw new Error('full disk');
  });
  const second = queue.run('a', () => steps.push('a2'));
  // The first piece of "a" is still held here, so this await would hang if keys shared one queue.
  await queue.run('b', () => steps.push('b1'));
  finish();
  await expect(first).rejects.toThrow('full disk');
  await second;
  expect(steps).toEqual(['a1 begins', 'b1', 'a1 ends', 'a2']);
});
