/*
 * Checks the pet's record from reading it to booking levels, coins and new days. The tests start
 * from readPet, so whatever they don't set has the defaults of a new pet. Records are passed from
 * one call to the next, since the functions return the changed record. Where nothing is left to
 * change, toBe asks for the same object back, not just an equal one.
 */
import { expect, test } from 'vitest';
import type { PetHistoryEntry } from '../../../shell/store/shared/records';
import { type LevelInfo, levelInfo } from './growth';
import { type Pet, readPet, remember, withCoins, withDay, withEarned, withLevel } from './record';

/**
 * Months count from 0, so this is March 2 in local time, the same day as the date strings below.
 */
const NOON = new Date(2026, 2, 2, 12);
/**
 * Builds a LevelInfo through the real formula, with exactly the experience that the level takes,
 * 1200 for level 16. Works for levels 1 to 60.
 */
const at = (level: number): LevelInfo => {
  const info = levelInfo({ strength: { level: 1, exp: 5 * level * (level - 1) } });
  expect(info.level).toBe(level);
  return info;
};
const pet = (fields: Partial<Pet> = {}): Pet => readPet({ lastDecayDate: '2026-03-02', ...fields }, '2026-03-02');

test.each([
  ['nothing', undefined],
  ['a text', 'x'],
  ['damaged fields', { coins: -5, behavior: 3 }],
])('a record made of %s is complete', (_, stored) => {
  const { behavior, states, ...rest } = readPet(stored, '2026-03-02');
  expect(rest).toMatchObject({ coins: 0, history: [], coinLog: [], name: '', activeDays: [], lastPetLevel: 0 });
  expect(behavior).toMatchObject({ speech: true, speechDensity: 'normal', dnd: { start: '23:00', end: '08:00' } });
  expect(Object.values(states).every(Number.isFinite)).toBe(true);
});

test.each<[string, Partial<Pet>, number, boolean, { coins: number; celebrate: boolean; told: string[] }]>([
  ['a new level pays', { lastPetLevel: 4 }, 5, false, { coins: 50, celebrate: true, told: ['levelup'] }],
  ['two at once pay once', { lastPetLevel: 4 }, 6, false, { coins: 50, celebrate: true, told: ['levelup'] }],
  ['gained while away', { lastPetLevel: 4 }, 5, true, { coins: 0, celebrate: false, told: ['levelup'] }],
  [
    'the first stage ends quietly',
    { lastPetLevel: 15 },
    16,
    false,
    { coins: 50, celebrate: false, told: ['levelup', 'stage'] },
  ],
  [
    'a later stage',
    { lastPetLevel: 30, stage: 'growth' },
    31,
    false,
    { coins: 50, celebrate: true, told: ['levelup', 'stage'] },
  ],
  ['fallen back', { lastPetLevel: 31, stage: 'bloom' }, 30, false, { coins: 0, celebrate: false, told: [] }],
  ['risen to an old mark', { lastPetLevel: 31, stage: 'growth' }, 31, false, { coins: 0, celebrate: false, told: [] }],
  [
    'the daily cap holds',
    { lastPetLevel: 4, dailyCoins: { date: '2026-03-02', got: 100 } },
    5,
    false,
    { coins: 20, celebrate: true, told: ['levelup'] },
  ],
])('level: %s', (_, fields, level, silent, expected) => {
  // A new level pays 50, so with 100 of the daily 120 already earned only 20 are added.
  const result = withLevel(pet(fields), at(level), NOON, silent);
  const { coins, history, stage } = result.pet;
  expect({ coins, celebrate: result.celebrate, told: history.map(({ type }) => type) }).toEqual(expected);
  // The stage follows the level down as well: a bloom pet at level 30 becomes growth again,
  // without an entry or coins.
  expect(stage).toBe(at(level).stage.id);
  expect(withLevel(result.pet, at(level), NOON).pet).toBe(result.pet);
});

test('its levels and forms stay in its story, whatever happens after', () => {
  let { pet: one } = withLevel(pet(), at(16), NOON);
  for (let nth = 0; nth < 40; nth++)
    one = remember(one, { ts: NOON.toISOString(), type: 'interact', sub: 'pet', line: String(nth) } as PetHistoryEntry);
  // Of the 40 interactions, 0 to 39, the newest 30 stay; the level and the stage don't count
  // toward that limit.
  expect(one.history.map((entry) => (entry.type === 'interact' ? entry.line : entry.type))).toEqual([
    'levelup',
    'stage',
    ...Array.from({ length: 30 }, (_, nth) => String(nth + 10)),
  ]);
});

test('the logs keep the newest entries, and the days outlive them', () => {
  let one = pet();
  for (let day = 1; day <= 20; day++)
    for (let n = 0; n < 6; n++) one = withCoins(one, 'feed', 1, new Date(2026, 2, day, 12, n));
  // Of 120 bookings the newest 50 reach back only nine days, so the 14 active days can't be worked
  // out from the log.
  expect(one.coinLog).toHaveLength(50);
  expect(one.activeDays).toHaveLength(14);
  expect(one.activeDays[0]).toBe('2026-03-20');
  expect(one.coins).toBe(120);
});

test('a new day brings new coins and old needs, once', () => {
  // Of the 500 only the daily 120 is paid.
  const yesterday = withEarned(pet(), 'feed', 500, NOON);
  expect(yesterday.coins).toBe(120);
  const tomorrow = new Date(2026, 2, 3, 9);
  const today = withDay(yesterday, tomorrow);
  // One day takes 12 hunger, 6 mood and 8 energy from 80 each. Coins in hand stay, while the day's
  // count starts again at 0.
  expect(today).toMatchObject({ states: { hunger: 68, mood: 74, energy: 72 }, dailyCoins: { got: 0 }, coins: 120 });
  expect(withDay(today, tomorrow)).toBe(today);
});
