/*
 * Checks on fake timers that time limits stand still while any pause is open, and go on with what
 * was left of them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { TaskClock } from './task-clock';

afterEach(() => vi.useRealTimers());

test('a limit counts only the time in which nobody waits for the user', () => {
  vi.useFakeTimers();
  const clock = new TaskClock();
  const rung: string[] = [];
  clock.after(1000, () => rung.push('task'));
  vi.advanceTimersByTime(400);
  const first = clock.pause();
  const second = clock.pause();
  clock.after(100, () => rung.push('script'));
  const dropped = clock.after(100, () => rung.push('never'));
  vi.advanceTimersByTime(3_600_000);
  first();
  // Ending the same pause twice must not end `second`, or the next hour would count.
  first();
  vi.advanceTimersByTime(3_600_000);
  dropped();
  second();
  vi.advanceTimersByTime(99);
  expect(rung).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(rung).toEqual(['script']);
  vi.advanceTimersByTime(499);
  expect(rung).toEqual(['script']);
  // 400 ms before the pause and 100 + 499 + 1 after it make 1000.
  vi.advanceTimersByTime(1);
  expect(rung).toEqual(['script', 'task']);
  // Node's timers turn delays above 2^31 - 1 ms into 1 ms, which would ring here.
  clock.after(Number.MAX_SAFE_INTEGER, () => rung.push('at once'));
  vi.advanceTimersByTime(10);
  expect(rung).toHaveLength(2);
});
