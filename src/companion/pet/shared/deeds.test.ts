/*
 * Checks how care and outside events change a pet's record: the tests build a pet for one fixed
 * noon, pass it through withInteraction or withEvent and compare coins, needs and history.
 */
import { expect, test } from 'vitest';
import { withEvent, withInteraction } from './deeds';
import { type Pet, readPet } from './record';

const NOON = new Date(2026, 2, 2, 12);
const pet = (fields: Partial<Pet> = {}): Pet => readPet({ lastDecayDate: '2026-03-02', ...fields }, '2026-03-02');

test('care is booked once, whatever follows within its cooldown', () => {
  const fed = withInteraction(pet(), 'feed', 'cake', NOON);
  if ('reason' in fed) throw new Error(fed.reason);
  expect(fed.pet).toMatchObject({
    coins: 8,
    intimacy: 1,
    states: { hunger: 100, mood: 92, energy: 80 },
    history: [{ type: 'interact', sub: 'feed', food: 'cake', intimacyDelta: 1, line: '今天是值得庆祝的好日子。' }],
    dailyInteractions: { '2026-03-02': { feed: { count: 1, foods: { cake: 1 } } } },
  });
  expect(withInteraction(fed.pet, 'feed', 'cake', NOON)).toMatchObject({ reason: 'cooling' });
});

test('a finished pomodoro pays and feeds, but nobody above full', () => {
  // Of the feast's 35, 12 and 10 only 10, 5 and 0 fit below 100, and the history has to show these
  // smaller numbers.
  const feasted = withEvent(pet({ states: { hunger: 90, mood: 95, energy: 100 } }), 'pomodoro_done', NOON);
  expect(feasted).toMatchObject({
    coins: 25,
    intimacy: 0,
    states: { hunger: 100, mood: 100, energy: 100 },
    history: [{ sub: 'pomodoro-feast', deltas: { hunger: 10, mood: 5, energy: 0 } }],
  });
});

test('transactions pay until the daily cap is full; other events pay nothing', () => {
  const coins = Array.from({ length: 5 }).reduce<Pet[]>(
    (all) => [...all, withEvent(all.at(-1)!, 'txn_added', NOON)],
    [pet({ dailyCoins: { date: '2026-03-02', got: 110 } })],
  );
  // The day has 10 coins left: three payments of 3, then the last 1, then nothing.
  expect(coins.map((one) => one.coins)).toEqual([0, 3, 6, 9, 10, 10]);
  // An event that pays nothing gives back the very same object, not a copy.
  expect(withEvent(coins[0]!, 'focus_start', NOON)).toBe(coins[0]);
});
