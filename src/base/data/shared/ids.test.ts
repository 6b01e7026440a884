/*
 * Checks how ids are drawn, with fixed random numbers and a fixed list of taken ids in place of
 * chance.
 */
import { expect, test } from 'vitest';
import { msId, newId, randomText, timedId } from './ids';

/** Gives the numbers in their order. */
const sequence =
  (...numbers: number[]) =>
  () =>
    numbers.shift()!;
const taken =
  (...ids: string[]) =>
  (id: string) =>
    ids.includes(id);

// 0.28 * 36 is 10.08, hence "a". When task_100_7 is taken, both the millisecond and the random
// part are drawn anew: task_101_999.
test.each([
  [randomText(4, sequence(0, 0.28, 0.3, 0.999)), '0aaz'],
  [newId(sequence(1, 2, 3) as () => never, (id) => Number(id) < 3), 3],
  [timedId('task_', 100, taken(), sequence(0.0071)), 'task_100_7'],
  [timedId('task_', 100, taken('task_100_7'), sequence(0.0071, 0.9999)), 'task_101_999'],
  [msId('note_', 100, taken('note_100', 'note_101')), 'note_102'],
])('%s is drawn as %s', (id, expected) => {
  expect(id).toBe(expected);
});
