import type { PetBehavior } from '../../../shell/store/shared/records';
import type { IdleTimes } from './motion-core';

const DROWSY_AFTER = 35;

/**
 * When to stand by and when to sleep, in ms after the last interaction, as the engine's three steps in seconds. They
 * are scaled with the character's speed, so that the wall-clock times stay.
 */
export function mapIdle(
  { standbyAfter = 45_000, sleepAfter = 180_000 }: { standbyAfter?: number; sleepAfter?: number },
  speed = 1,
): IdleTimes {
  const standby = Math.max(5, standbyAfter / 1000);
  return {
    standbyAfter: standby * speed,
    drowsyAfter: DROWSY_AFTER * speed,
    sleepAfter: Math.max(5, sleepAfter / 1000 - standby - DROWSY_AFTER) * speed,
  };
}

const SLEEP_AFTER = new Map<PetBehavior['sleepAfter'] | undefined, number>([
  ['15m', 15 * 60_000],
  ['1h', 60 * 60_000],
  ['never', Number.POSITIVE_INFINITY],
]);

/** The user's choice of when the character falls asleep, in ms. */
export const sleepAfterOf = (behavior: Partial<PetBehavior> | undefined): number =>
  SLEEP_AFTER.get(behavior?.sleepAfter) ?? 2 * 60_000;
