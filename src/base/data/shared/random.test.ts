/*
 * Pins hashes and random numbers to known values.
 */
import { expect, test } from 'vitest';
import { hash, rng } from './random';

test('seeds are standard FNV-1a, numbers standard mulberry32', () => {
  expect([hash(''), hash('a'), hash('foobar')]).toEqual([2166136261, 0xe40c292c, 0xbf9cf968]);
  // One UTF-16 unit is mixed in whole, not byte by byte.
  expect(hash('丧')).toBe(Math.imul(2166136261 ^ 0x4e27, 16777619) >>> 0);
  expect(rng(0)()).toBeCloseTo(0.26642920868471265, 15);
});
