/*
 * Checks rounding, limits and size texts at the values where they tip over.
 */
import { expect, test } from 'vitest';
import { clamp, percentOf, roundTo, sizeText } from './numbers';
import { timerMs } from './timers';

// 1.005 * 100 falls just short of 100.5 in binary, and the tiny amount added before rounding lifts
// it to 101. A share of 0.996 stays at 99, because 100 means all.
test.each([
  [roundTo(1.005, 2), 1.01],
  [roundTo(-2.5, 0), -3],
  [roundTo(0.1 + 0.2, 10), 0.3],
  [roundTo(1249, -2), 1200],
  [clamp(7, 1, 5), 5],
  [clamp(-7, 1, 5), 1],
  [clamp(3, 1, 5), 3],
  [percentOf(0.324), 32],
  [percentOf(0.996), 99],
  [percentOf(1), 100],
  // One more millisecond, and the timer would fire at once.
  [timerMs(1e12), 2_147_483_647],
  [timerMs(5), 5],
  [sizeText(1023), '1023 B'],
  [sizeText(1536), '1.5 KB'],
  [sizeText(2 * 1024 ** 2), '2.0 MB'],
  [sizeText(2 * 1024 ** 2, true), '2 MB'],
  [sizeText(0), '0 B'],
])('%s is %s', (result, expected) => {
  expect(result).toBe(expected);
});
