/*
 * Checks that inKeyOrder sorts by the fields of the given key and hands back an already sorted
 * list itself.
 */
import { expect, test } from 'vitest';
import { inKeyOrder } from './order';

test('records that a merge appended go to their place, and an ordered list stays the same list', () => {
  const merged = [{ endedAt: 30 }, { endedAt: 10 }, { endedAt: 20 }];
  const ordered = inKeyOrder('pomodoroHistory', merged);
  expect(ordered.map(({ endedAt }) => endedAt)).toEqual([30, 20, 10]);
  expect(inKeyOrder('pomodoroHistory', ordered)).toBe(ordered);

  const bookings = [
    { date: '2025-06-01', timestamp: 2 },
    { date: '2025-06-01', timestamp: 3 },
    { date: '2025-06-02', timestamp: 1 },
  ];
  // The later date wins; timestamps 3 and 2 only settle the tie on 2025-06-01.
  expect(inKeyOrder('transactions', bookings).map(({ timestamp }) => timestamp)).toEqual([1, 3, 2]);
});

test('elements that could not be decrypted go last', () => {
  // Not being a record, it reads as 0, which ranks below any date string.
  const unreadable = 'lwenc:v1:x';
  expect(inKeyOrder<unknown>('dailyReflections', [unreadable, { date: '2025-06-01' }])).toEqual([
    { date: '2025-06-01' },
    unreadable,
  ]);
});
