/*
 * Checks which achievement ids unlock from data saved in the Store. `unlockedWith` saves the given
 * records and runs the check at once; records it isn't given keep their last value, so the steps
 * within a test build on each other. After each test the stored keys are invalidated and the real
 * clock comes back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { STORE_KEYS, type StoreKey } from '../../../shell/store/shared/keys';
import { checkGlobalAchievements } from './global-achievements';

const MINUTE = 60_000;

afterEach(() => {
  for (const key of Object.keys(STORE_KEYS) as StoreKey[]) void Store.invalidate(key);
  vi.useRealTimers();
});

const unlockedWith = (data: { [key in StoreKey]?: unknown }): string[] => {
  for (const [key, value] of Object.entries(data)) void Store.save(key as StoreKey, value as never);
  return checkGlobalAchievements().map(({ definitionId }) => definitionId);
};

test.each([
  ['2026-11-28T23:00:00', ['explorer-beta']],
  ['2026-11-29T00:00:01', []],
])('a first start at %s unlocks %j', (moment, expected) => {
  vi.useFakeTimers();
  vi.setSystemTime(new Date(moment));
  expect(unlockedWith({})).toEqual(expected);
  // The clock goes back to January, yet a second check gives nothing: the first launch keeps its
  // stored moment, and what is unlocked isn't given twice.
  vi.setSystemTime(new Date('2026-01-01'));
  expect(checkGlobalAchievements()).toEqual([]);
});

test('each achievement follows its own source, and unlocks once', () => {
  // A launch in 2027 keeps `explorer-beta` out of the lists below, whatever the real clock says.
  const userData = { firstLaunchAt: '2027-01-01T00:00:00.000Z' };
  const round = (minutes: number) => ({ id: `${minutes}`, minutes, endedAt: Date.now() - MINUTE });
  expect(unlockedWith({ userData, pomodoroHistory: [round(14)] })).toEqual([]);
  expect(unlockedWith({ pomodoroHistory: [round(15)] })).toEqual(['learning-pomodoro-first']);

  const card = { feynmanLog: [{ score: 80 }, { score: 79 }], quizLog: [] };
  expect(unlockedWith({ knowledgeCards: [card, {}, card] })).toEqual(['learning-feynman-first']);
  expect(unlockedWith({ knowledgeCards: Array(10).fill(card) })).toEqual([
    'learning-cards-ten',
    'learning-feynman-deep-3',
  ]);

  const levels = (level: number) => ({ level, exp: 0 });
  const stats = { strength: levels(5), wisdom: levels(5), experience: levels(5), wealth: levels(5) };
  expect(unlockedWith({ lifeSimStats: { ...stats, composure: levels(4) } })).toHaveLength(4);
  expect(unlockedWith({ lifeSimStats: { ...stats, composure: levels(5) } })).toEqual([
    'ls-composure-5',
    'ls-balance-5',
  ]);
});
