/*
 * Works out the pet's record after care, or after something the user did elsewhere. Care goes
 * through interact, which may refuse; otherwise the new needs and ledger, then a history entry,
 * then the coins are laid over the record. Outside events look up a reward, and a finished
 * pomodoro also feeds the pet. Coins go through withEarned, so the daily cap can cut them to
 * nothing while the rest of the change still stands.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import type { Random } from '../../../base/data/shared/ids';
import type { PetBusDetail } from '../../../shell/bridge/shared/types';
import type { CoinLogEntry, DayLedger } from '../../../shell/store/shared/records';
import { ECONOMY } from '../../gacha/shared/coins';
import { changeNeeds, type Done, emptyLedger, type Interaction, interact, type Refusal } from './care';
import { type Pet, remember, withEarned } from './record';

/** What was done with the pet today. */
export function ledgerOf(pet: Pet, now: Date): DayLedger {
  // Stored fields win over the empty ones, so a day without a ledger, or one that lacks a field,
  // still gets the defaults.
  return { ...emptyLedger(), ...pet.dailyInteractions[localDateStr(now)] };
}

/** The pet after being fed, petted or played with, or why not now. */
export function withInteraction(
  pet: Pet,
  type: Interaction,
  foodId: string | null,
  now: Date,
  random?: Random,
): { pet: Pet; done: Done } | Refusal {
  const done = interact({ states: pet.states, ledger: ledgerOf(pet, now) }, type, foodId, now.getTime(), random);
  if (!done.ok) return done;
  const { states, ledger, intimacyDelta, deltas, line } = done;
  const cared: Pet = {
    ...pet,
    states,
    intimacy: pet.intimacy + intimacyDelta,
    dailyInteractions: { ...pet.dailyInteractions, [localDateStr(now)]: ledger },
  };
  // A foodId passed along with petting or playing isn't written into the history.
  const food = type === 'feed' ? foodId : null;
  const ts = now.toISOString();
  const told = remember(cared, { ts, type: 'interact', sub: type, food, deltas, intimacyDelta, line });
  const [from, reward] =
    type === 'feed' ? (['feed', ECONOMY.REWARD_FEED] as const) : (['interact', ECONOMY.REWARD_INTERACT] as const);
  return { pet: withEarned(told, from, reward, now), done };
}

const REWARDS = new Map<PetBusDetail['type'], [from: CoinLogEntry['from'], coins: number]>([
  ['pomodoro_done', ['pomodoro', ECONOMY.REWARD_POMODORO]],
  ['txn_added', ['txn', ECONOMY.REWARD_TXN]],
  ['exercise_done', ['exercise', ECONOMY.REWARD_EXERCISE]],
  ['diary_added', ['diary', ECONOMY.REWARD_DIARY]],
]);

const FEAST = { hunger: 35, mood: 12, energy: 10 };
const FEAST_LINE = '看你专注了一整颗番茄，这就是最好的大餐！';

/** A finished pomodoro feeds outside all caps, but nobody above full. */
function withFeast(pet: Pet, now: Date): Pet {
  const states = changeNeeds(pet.states, FEAST);
  // What was really added, not FEAST itself: hunger 90 + 35 stops at 100 and is told as 10.
  const deltas = {
    hunger: states.hunger - pet.states.hunger,
    mood: states.mood - pet.states.mood,
    energy: states.energy - pet.states.energy,
  };
  const feast = { type: 'interact', sub: 'pomodoro-feast', food: null, intimacyDelta: 0, line: FEAST_LINE } as const;
  return remember({ ...pet, states }, { ts: now.toISOString(), ...feast, deltas });
}

/** The pet after something that the user did elsewhere. */
export function withEvent(pet: Pet, type: PetBusDetail['type'], now: Date): Pet {
  const reward = REWARDS.get(type);
  const paid = reward ? withEarned(pet, ...reward, now) : pet;
  // The feast doesn't depend on the pay: with the daily cap full, paid is the unchanged pet, and
  // it still eats.
  return type === 'pomodoro_done' ? withFeast(paid, now) : paid;
}
