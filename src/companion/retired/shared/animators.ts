/*
 * Computes periodic movements and adds them onto a pose. `applyAnim` looks up the function for the
 * animator's type, gets one number from the time and the seed, and adds it to the named field of
 * each targeted part. The functions keep no state, so the same time and seed give the same value.
 */
import { clamp } from '../../../base/data/shared/numbers';
import { ownValue } from '../../../base/data/shared/objects';
import type { Pose } from './pose';

/** Times in ms, phases in radians. */
export interface Animator {
  target: string;
  prop: string;
  type: string;
  amp?: number;
  period?: number;
  phase?: number;
  phaseMs?: number;
  speed?: number;
  decay?: number;
  interval?: number;
  dur?: number;
  depth?: number;
}

type Value = (animator: Animator, t: number, seed: number) => number;

const TURN = 2 * Math.PI;

/** `t` is the time since the emotion began; `seed` sets the instances apart. */
const ANIM_TYPES: Record<string, Value> = {
  sine: ({ amp = 0, period, phase }, t) => amp * Math.sin((TURN * t) / (period || 2000) + (phase || 0)),
  // Stays between 0 and `amp`, unlike `sine`: it starts at 0 and peaks after half a period when
  // the phase is 0.
  pulse: ({ amp = 0, period, phase }, t) => amp * 0.5 * (1 - Math.cos((TURN * t) / (period || 1000) + (phase || 0))),
  jitter: ({ amp = 0, speed, decay }, t, seed) => {
    const u = (t / 1000) * (speed || 8);
    // The three speeds share no short common period, so the sum hardly seems to repeat. It lies
    // within 3 either way, and the division below brings it back to `amp`.
    const tremble = Math.sin(3.1 * u + seed) + Math.sin(5.7 * u + 2.3 * seed) + Math.sin(9.3 * u + 4.1 * seed);
    // With a `decay` of 500 the tremble is at half strength after 250 ms and gone after 500.
    // Without one it never fades.
    const rest = decay ? clamp(1 - t / decay, 0, 1) : 1;
    return (amp * tremble * rest) / 3;
  },
  scan: ({ amp = 0, period, phaseMs }, t) => {
    const length = period || 800;
    const p = ((t + (phaseMs || 0)) % length) / length;
    // A straight run there and back: -amp at p = 0, 0 at 0.25, +amp at 0.5, and -amp again at the
    // end.
    return amp * (p < 0.5 ? 4 * p - 1 : 3 - 4 * p);
  },
  glance: ({ amp = 0, period, phaseMs, phase }, t) => {
    const length = period || 3600;
    const p = ((t + (phaseMs || 0)) % length) / length;
    // `tanh` flattens the peaks to about 0.99 of `amp`, so the value lingers at either side and
    // crosses quickly.
    return amp * Math.tanh(2.8 * Math.sin(TURN * p + (phase || 0)));
  },
  blink: ({ interval, dur, phaseMs, depth = 1 }, t, seed) => {
    // Each step of the seed moves the blink by 97 ms, so that instances don't blink together.
    const p = (t + (phaseMs || 0) + 97 * seed) % (interval || 3800);
    const length = dur || 200;
    // With the defaults, p = 100 is the middle of a 200 ms blink and gives -1. For the remaining
    // 3600 ms it adds nothing.
    return p < length ? -depth * Math.sin((Math.PI * p) / length) : 0;
  },
};

export const isAnimType = (type: unknown): boolean => ownValue(ANIM_TYPES, type) !== undefined;

const TARGETS: Record<string, (keyof Pose)[]> = {
  eyes: ['left', 'right'],
  left: ['left'],
  right: ['right'],
  body: ['body'],
  face: ['face'],
};

/** Adds to the fields that the target has; the rest is ignored. */
export function applyAnim(pose: Pose, animator: Animator, t: number, seed: number): void {
  // An unknown type counts as 0 and an unknown target reaches no part, so neither throws.
  const value = ownValue(ANIM_TYPES, animator.type)?.(animator, t, seed) ?? 0;
  for (const name of ownValue(TARGETS, animator.target) ?? []) {
    const part = pose[name] as unknown as Record<string, unknown>;
    const fields = animator.prop === 'scale' && 'scaleX' in part ? ['scaleX', 'scaleY'] : [animator.prop];
    for (const field of fields) {
      const before = ownValue(part, field);
      // Changes the pose in place. Several animators on one field add up, and applying the same
      // one twice counts double.
      if (typeof before === 'number') part[field] = before + value;
    }
  }
}
