import { expect, test } from 'vitest';
import { clamp, readNumber, roundTo, sizeText } from './numbers';
import { timerMs } from './timers';

test.each<[unknown, number | null]>([
  [12.5, 12.5],
  ['1,200.50', 1200.5],
  ['1 200', 1200],
  ['１，２００。５', 1200.5],
  [' ￥ 20 ', 20],
  ['9'.repeat(400), null],
  ['12元', 12],
  ['42%', 42],
  ['3万', 30_000],
  ['1.1 万元', 11_000],
  ['2K', 2000],
  ['-0.5', -0.5],
  ['.5', 0.5],
  ['12，5', null],
  ['12,50', null],
  ['12块5', null],
  ['1万2', null],
  ['3百', null],
  ['60斤', null],
  ['12 30', null],
  ['1e3', null],
  ['两千', null],
  ['', null],
  ['.', null],
  ['万', null],
  [Number.NaN, null],
  [null, null],
  [['12'], null],
])('%j reads as %s', (value, number) => {
  expect(readNumber(value)).toBe(number);
});

test('a number may stand before the units that the caller knows', () => {
  expect([readNumber('60.5 KG', ['kg']), readNumber('3万字', ['字']), readNumber('3元', ['页'])]).toEqual([
    60.5,
    30_000,
    null,
  ]);
});

test.each([
  [roundTo(1.005, 2), 1.01],
  [roundTo(-2.5, 0), -3],
  [roundTo(0.1 + 0.2, 10), 0.3],
  [roundTo(1249, -2), 1200],
  [clamp(7, 1, 5), 5],
  [clamp(-7, 1, 5), 1],
  [clamp(3, 1, 5), 3],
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
