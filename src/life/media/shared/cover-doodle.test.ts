/*
 * Runs drawDoodle over 40 keys for each type, enough for both bodies and every number of sparks to
 * turn up.
 */
import { expect, test } from 'vitest';
import { drawDoodle } from './cover-doodle';

test('a key draws the same doodle every time; thumbnails have no sparks and thicker strokes', () => {
  expect(drawDoodle('a:book:f', 'book')).toEqual(drawDoodle('a:book:f', 'book'));
  const keys = Array.from({ length: 40 }, (_, index) => `media-${index}`);
  for (const type of ['book', 'movie', 'music'] as const) {
    const full = keys.map((key) => drawDoodle(key, type));
    const simple = keys.map((key) => drawDoodle(key, type, true));
    // The two bodies of a type differ in their number of paths, so two lengths mean that both were
    // drawn.
    expect(new Set(full.map(({ body }) => body.length)).size).toBe(2);
    expect(new Set(full.map(({ sparks }) => sparks.length))).toEqual(new Set([0, 1, 2]));
    expect(simple.flatMap(({ sparks }) => sparks)).toEqual([]);
    const widest = (doodles: typeof full): number =>
      Math.max(...doodles.flatMap(({ body }) => body.map(({ width = 0 }) => width)));
    // Widths are rounded to a tenth, so the ratio is only near 1.8: 4.1 / 2.3 is 1.78.
    expect(widest(simple) / widest(full)).toBeCloseTo(1.8, 1);
    for (const { d } of full.flatMap(({ body, sparks }) => [...body, ...sparks]))
      expect(d).not.toMatch(/NaN|undefined/);
  }
});
