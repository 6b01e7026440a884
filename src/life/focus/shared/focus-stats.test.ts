/*
 * Checks the focus sums, streaks, beads and rest lengths against a fixed moment passed in as now,
 * so that the results don't hang on the day of the run.
 */
import { expect, test } from 'vitest';
import type { FocusBefore, PomodoroRound } from '../../../shell/store/shared/records';
import { beadState, focusStats, focusUpTo, restMinutes } from './focus-stats';

const NOW = Date.parse('2025-03-10T09:00:00+08:00');
const round = (minutes: number, daysAgo: number) => ({ id: '', minutes, endedAt: NOW - daysAgo * 86_400_000 });

// Expected are rounds, minutes, rounds today and streak. In the last case 25 + 45 + 25 gives 95
// minutes, but the idle day cuts the streak to 1.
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

test('sums and streak outlive the cut of the list, whatever it drops', () => {
  let list: PomodoroRound[] = [];
  let before: FocusBefore | undefined;
  for (let daysAgo = 59; daysAgo >= 0; daysAgo--)
    for (const [index, minutes] of [25, 1, 1, 45].entries()) {
      list = [round(minutes, daysAgo - index / 100), ...list];
      // Places 10 to 19 are summed here and yet stay in the list, so the totals hold only if
      // focusStats skips rounds up to before.until. Of each day's four rounds two count, 25 + 45 =
      // 70 minutes.
      before = focusUpTo(list.slice(10), before);
      list = list.slice(0, 20);
    }
  expect(focusStats(list, NOW, before)).toMatchObject({ totalRounds: 120, totalMinutes: 60 * 70, streakDays: 60 });
  // Three days on, neither today nor yesterday has focus, so the long streak in before must not
  // revive it.
  expect(focusStats(list, NOW + 3 * 86_400_000, before).streakDays).toBe(0);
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
