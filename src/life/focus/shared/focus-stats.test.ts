import { expect, test } from 'vitest';
import { beadState, focusStats, restMinutes } from './focus-stats';

const NOW = Date.parse('2025-03-10T09:00:00+08:00');
const round = (minutes: number, daysAgo: number) => ({ id: '', minutes, endedAt: NOW - daysAgo * 86_400_000 });

test.each([
  ['nothing yet', [], [0, 0, 0, 0]],
  ['short rounds only', [round(1, 0), round(14, 0)], [0, 0, 0, 0]],
  ['yesterday and before, today still open', [round(25, 1), round(15, 2)], [2, 40, 0, 2]],
  ['today after an idle day', [round(25, 0), round(45, 0), round(25, 2)], [3, 95, 2, 1]],
])('focus so far: %s', (_, history, expected) => {
  const { totalRounds, totalMinutes, todayCount, streakDays, last7 } = focusStats(history, NOW);
  expect([totalRounds, totalMinutes, todayCount, streakDays]).toEqual(expected);
  expect([last7[0]?.day, last7[6]]).toMatchObject(['2025-03-04', { day: '2025-03-10', isToday: true, weekday: 1 }]);
});

test('four beads make a string, and a counted round earns a fifth of its length as rest', () => {
  expect([0, 3, 4, 5].map(beadState)).toEqual([
    { lit: 0, full: false },
    { lit: 3, full: false },
    { lit: 4, full: true },
    { lit: 1, full: false },
  ]);
  expect([14, 15, 25, 60].map(restMinutes)).toEqual([0, 3, 5, 12]);
});
