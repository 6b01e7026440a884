/*
 * Checks grouping, sorting and archiving by last use against one fixed moment, so the results do
 * not depend on when the tests run.
 */
import { expect, test } from 'vitest';
import { byLastUse, groupSessionsByAge, shouldAutoArchive } from './session-age';

/**
 * At nine in the morning local time, 8 hours ago is 01:00 today, but 10 hours ago is 23:00
 * yesterday.
 */
const now = new Date(2026, 5, 10, 9);
const at = (hoursAgo: number) => ({
  createdAt: '',
  lastActiveAt: new Date(now.getTime() - hoursAgo * 3_600_000).toISOString(),
});
const keys = (sessions: ReturnType<typeof at>[]) =>
  groupSessionsByAge(sessions, now).map(({ key, sessions: of, collapsedByDefault }) => [
    key,
    of.length,
    collapsedByDefault,
  ]);

test('conversations go under the day of their last use; old and many ones fold away', () => {
  expect(keys([at(8), at(10), at(40), at(24 * 9), { createdAt: '', lastActiveAt: '?' }])).toEqual([
    ['today', 1, false],
    ['yesterday', 1, false],
    ['week', 1, false],
    ['older', 2, true],
  ]);
  // Eleven conversations exceed the limit of ten, so yesterday's group folds too.
  expect(keys([...Array.from({ length: 10 }, () => at(1)), at(10)])[1]).toEqual(['yesterday', 1, true]);
});

test('one without a readable date leaves the others in their order', () => {
  const odd = { createdAt: '', lastActiveAt: '?' };
  // An unreadable date sorts as time 0; NaN from the comparison would leave the order unreliable.
  expect([at(3), odd, at(1), at(2)].sort(byLastUse)).toEqual([at(1), at(2), at(3), odd]);
});

test.each([
  [at(24 * 8), true],
  [at(24 * 7), false],
  [{ createdAt: at(24 * 8).lastActiveAt, lastActiveAt: '' }, true],
  [{ createdAt: '?', lastActiveAt: '' }, false],
  [{ ...at(24 * 8), archived: true }, false],
])('%o is archived: %s', (session, expected) => {
  expect(shouldAutoArchive(session, now)).toBe(expected);
});
