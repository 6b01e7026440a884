import type { PetBusDetail } from '../../../shell/bridge/shared/types';
import { withEvent } from '../shared/deeds';
import { withEarned } from '../shared/record';
import { currentPet, setPet } from './pet';
import { noteBehavior } from './quote';

/** What the user does in the other tools pays, and a finished pomodoro feeds. */
export function followBehavior({ type }: PetBusDetail): void {
  const pet = currentPet();
  if (!pet) return;
  const next = withEvent(pet, type, new Date());
  if (next !== pet) setPet(next);
  noteBehavior(type);
}

/** A day of the learning streak. Gives the coins that the daily cap left of it. */
export function rewardStreak(amount: number): number {
  const pet = currentPet();
  if (!pet) return 0;
  const next = withEarned(pet, 'streak', amount, new Date());
  if (next !== pet) setPet(next);
  return next.coins - pet.coins;
}
