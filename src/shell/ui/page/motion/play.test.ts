// @vitest-environment jsdom
import { afterEach, expect, test } from 'vitest';
import { reducedMotion } from './core';
import { type MotionStep, play } from './play';

// Reduced motion is forced through a shared object, so without this reset it would leak into the
// next test.
afterEach(() => {
  reducedMotion.forced = null;
});

/**
 * Before scaling by speed, the first step runs from 0 to 0.2 s. The second begins 0.1 s before
 * that end and runs to 0.3 s, where the endless one starts.
 */
const STEPS = (scale: { value: number; sway: number }, onUpdate = (): void => {}): MotionStep[] => [
  { target: scale, from: { value: 0 }, to: { value: 10 }, duration: 0.2, ease: 'none', onUpdate },
  { target: scale, to: { value: 20 }, duration: 0.2, at: '-=0.1' },
  { target: scale, to: { sway: 5 }, duration: 0.1, forever: true },
];

test('steps follow each other, and what goes on for ever ends with the play', async () => {
  const scale = { value: 7, sway: 0 };
  const { kill } = play(STEPS(scale), { speed: 4 });
  // The 7 is already gone: `from` counts as soon as the play begins.
  expect(scale.value).toBe(0);
  await expect.poll(() => scale.value).toBe(20);
  await expect.poll(() => scale.sway).toBeGreaterThan(0);
  kill();
  // A copy, since the play writes into `scale` itself.
  const stopped = { value: scale.value, sway: scale.sway };
  await new Promise((next) => requestAnimationFrame(() => requestAnimationFrame(next)));
  expect(scale).toMatchObject(stopped);
});

test('under reduced motion all stands at its end at once', () => {
  reducedMotion.forced = true;
  const drawn: number[] = [];
  const scale = { value: 7, sway: 0 };
  play(STEPS(scale, () => drawn.push(scale.value))).kill();
  // `sway` keeps its 0, because endless steps are left out under reduced motion.
  expect(scale).toMatchObject({ value: 20, sway: 0 });
  expect(drawn).not.toEqual([]);
});
