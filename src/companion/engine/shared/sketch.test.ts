/*
 * Pins down what saved drawings depend on: how many random numbers each stroke takes, and the
 * exact path text made from given points. A change in either would alter existing portraits even
 * when the new strokes look just as good.
 */
import { expect, test } from 'vitest';
import type { Random } from '../../../base/data/shared/ids';
import { rng } from '../../../base/data/shared/random';
import * as sketch from './sketch';

/** A generator that counts what a drawing takes from it. */
function counted(seed = 7): { rand: Random; drawn: () => number } {
  const numbers = rng(seed);
  let count = 0;
  const rand = (): number => {
    count++;
    return numbers();
  };
  return { rand, drawn: () => count };
}

// Each jittered point takes two numbers, so 4 segments with 5 points take 10. The ellipse takes
// one for its laps and one for each of 11 points. The egg takes 24 for the fill and 28 for the
// outline, whose last point is jittered before it is dropped.
test.each<[string, number, (rand: Random) => unknown]>([
  ['line without overshoot', 3, (r) => sketch.line(0, 0, 9, 0, r, { over: 0 })],
  ['line with overshoot', 4, (r) => sketch.line(0, 0, 9, 0, r, { over: 1 })],
  ['arc of 4 segments', 10, (r) => sketch.arc(0, 0, 9, 9, 0, 90, r, { n: 4 })],
  ['ellipse stroke with everything given', 12, (r) => sketch.ellipseStroke(0, 0, 9, 9, r, { a0: 0, n: 10 })],
  ['ellipse fill, 0 points meaning 14', 14, (r) => sketch.ellipseFill(0, 0, 9, 9, r, { n: 0 })],
  ['egg', 52, (r) => sketch.egg(120, 124, 72, 88, 0.15, r)],
])('%s draws %i numbers', (_name, budget, draw) => {
  const { rand, drawn } = counted();
  draw(rand);
  expect(drawn()).toBe(budget);
});

test('open lines keep their ends, closed ones run through the middles of the sides', () => {
  const corners: sketch.Point[] = [
    [0, 0],
    [10, 0],
    [10, 10],
    [0, 10],
  ];
  expect(sketch.smoothOpen(corners)).toBe('M0 0Q10 0 10 5Q10 10 0 10');
  expect(sketch.smoothOpen(corners.slice(0, 3))).toBe('M0 0Q10 0 10 10');
  // With nothing between the ends, their middle serves as the bend.
  expect(sketch.smoothOpen(corners.slice(0, 2))).toBe('M0 0Q5 0 10 0');
  expect(sketch.smoothClosed(corners)).toBe('M0 5Q0 0 5 0Q10 0 10 5Q10 10 5 10Q0 10 0 5Z');
  expect(sketch.smoothClosed(corners.slice(0, 2))).toBe('');
});

test('an overshoot runs up to 3 units past the end, in the line’s direction', () => {
  for (let seed = 0; seed < 50; seed++) {
    const end = sketch.line(0, 0, 100, 0, rng(seed), { over: 1 }).split(' ').slice(-2).map(Number);
    expect(end[0]).toBeGreaterThanOrEqual(100);
    expect(end[0]).toBeLessThanOrEqual(103);
    expect(end[1]).toBe(0);
  }
});

test('coordinates are rounded to hundredths with halves up, and never written as "-0"', () => {
  expect([12.3456, 0.125, -0.125].map(sketch.r2)).toEqual([12.35, 0.13, -0.12]);
  // The first x rounds to negative zero, which a template string writes as "0".
  expect(
    sketch.smoothOpen([
      [-0.001, 120],
      [1, 2],
      [3, 4],
    ]),
  ).toMatch(/^M0 120Q/);
});
