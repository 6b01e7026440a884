/*
 * Checks FloatHover with made-up pointer samples, noting the second and the antic of each
 * reaction. approach() varies the distance for greetings, wave() the sideways movement for
 * teasing. Each call builds its own FloatHover, so no cooldown carries over.
 */
import { expect, test } from 'vitest';
import { FloatHover } from './hover';

const ALL = { poke: true, pokeCombo: true, hold: true, approach: true, tease: true };
/**
 * Far from 0, where the hover's times begin: the first approach thus counts as one after a long
 * absence and lies outside the cooldowns.
 */
const START = 1_800_000_000_000;

/** What the companion shows while the pointer is at these distances, each with its second. */
function approach(way: [second: number, distance: number, mayPlay?: false][], on = ALL): string[] {
  const watch = new FloatHover();
  return way.flatMap(([second, distance, mayPlay]) => {
    const sample = { at: START + second * 1000, x: distance, y: 0 };
    const shown = watch.move(sample, distance, on, () => mayPlay !== false);
    return shown ? [`${second}: ${shown.antic ?? 'glance'}`] : [];
  });
}

// In the glance case the pointer is near at 10, but within 20 seconds of the greeting. At exactly
// 240 it has left, and at 25 it was away for 15 seconds, too short for a wave.
test.each([
  [
    'only from near',
    [
      [0, 500],
      [2, 200],
      [4, 140],
    ],
    ['4: greet'],
  ],
  [
    'once while the pointer stays about',
    [
      [0, 140],
      [30, 200],
      [60, 140],
      [90, 239],
      [99, 100],
    ],
    ['0: greet'],
  ],
  [
    'with a glance after a short while',
    [
      [0, 140],
      [5, 300],
      [10, 140],
      [15, 240],
      [25, 140],
    ],
    ['0: greet', '25: glance'],
  ],
  [
    'with a wave after a long one',
    [
      [0, 140],
      [5, 300],
      [125, 140],
    ],
    ['0: greet', '125: greet'],
  ],
  [
    'not late, when it was busy',
    [
      [0, 140, false],
      [2, 140],
      [4, 300],
      [6, 140],
    ],
    ['6: glance'],
  ],
  ['nobody at an unknown distance', [[0, Number.POSITIVE_INFINITY]], []],
] as [string, [number, number, false?][], string[]][])('it greets %s', (_how, way, shown) => {
  expect(approach(way)).toEqual(shown);
  expect(approach(way, { ...ALL, approach: false })).toEqual([]);
});

/** Waves the pointer at each of these seconds, ten samples a second. */
function wave(seconds: number[], xs = [0, 60, 0, 60], distance = 300): string[] {
  const watch = new FloatHover();
  return seconds.flatMap((second) =>
    xs.flatMap((x, step) => {
      const sample = { at: START + second * 1000 + step * 100, x, y: 0 };
      const shown = watch.move(sample, distance, ALL, () => true);
      return shown ? [`${second}: ${shown.antic}`] : [];
    }),
  );
}

test('waved at, it gets excited; the third time within a minute it is cross, and sulks', () => {
  // The wave at 5 falls into the 8 seconds after the first. The one at 18 is the third and annoys
  // for 120 seconds, so 30 and 130 pass unanswered.
  expect(wave([0, 5, 9, 18, 30, 130, 140])).toEqual(['0: dash', '9: dash', '18: tantrum', '140: dash']);
  // Each time the tease before last is 80 seconds old, so at most two count.
  expect(wave([0, 40, 80, 120])).toEqual(['0: dash', '40: dash', '80: dash', '120: dash']);
  expect([wave([0], [0, 200, 400, 600]), wave([0], [0, 40, 0, 40]), wave([0], undefined, 421)]).toEqual([[], [], []]);
});
