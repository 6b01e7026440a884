/*
 * Feeds a TeaseDetector pointer paths sampled 90 ms apart and checks its last verdict. Each table
 * case gets a new detector, while the chain test keeps one so that its wave count carries over.
 */
import { expect, test } from 'vitest';
import { TeaseDetector } from './tease';

/**
 * Far from 0, the detector's initial lastWave, so the rest time cannot hold back the first wave.
 */
const START = 1_700_000_000_000;

/** The verdicts on samples every 90 ms along these points. */
function moves(detector: TeaseDetector, points: [x: number, y: number][], after = 0) {
  return points.map(([x, y], i) => detector.feed(x, y, START + after + i * 90));
}
const WAVE: [number, number][] = [
  [0, 0],
  [60, 0],
  [0, 0],
  [60, 0],
];

test.each<[string, [number, number][], string | null]>([
  ['back and forth', WAVE, 'excited'],
  [
    'one way',
    [
      [0, 0],
      [60, 0],
      [120, 0],
      [180, 0],
    ],
    null,
  ],
  [
    'up and down',
    [
      [0, 0],
      [50, 60],
      [0, 0],
      [50, 60],
    ],
    'excited',
  ],
  [
    'in a square',
    [
      [0, 0],
      [60, 0],
      [60, 60],
      [0, 60],
      [60, 60],
    ],
    null,
  ],
  ['far away', WAVE.map(([x, y]) => [x + 430, y]), null],
])('%s', (_, points, verdict) => {
  expect(moves(new TeaseDetector(), points).at(-1)).toBe(verdict);
});

test('the third wave in a row makes dizzy, and a pause starts over', () => {
  const detector = new TeaseDetector();
  // The third wave reaches dizzy and clears the count, so the fourth starts at one; the fifth
  // comes 5000 ms later, beyond the 3500 ms that keep a chain going.
  const waves = [0, 1000, 2000, 3000, 8000].map((after) => moves(detector, WAVE, after).at(-1));
  expect(waves).toEqual(['excited', 'excited', 'dizzy', 'excited', 'excited']);
});
