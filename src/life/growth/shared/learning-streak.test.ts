/*
 * Replays rows of dates through LearningStreak.advance and checks the streak, the best one and the
 * rewarded days, mostly with clocks that jump. The state of each step feeds the next, so the order
 * of the dates is part of each case. The last test covers what makes a day active.
 */
import { expect, test } from 'vitest';
import type { DiaryRecord, TaskRecord } from '../../../shell/store/shared/records';
import { LearningStreak } from './learning-streak';

/**
 * Starts from an empty state and takes each date as an active day.
 */
const days = (dates: string[]) => {
  let state = {};
  return dates.map((today) => {
    const step = LearningStreak.advance(state, true, today);
    state = step.state;
    return [step.state.current, step.state.best, step.rewardDays];
  });
};

test('days in a row count on over the turn of month and year, and a gap starts anew', () => {
  // The repeated date changes nothing and pays 0; the gap restarts the streak at 1 while the best
  // stays 2.
  expect(days(['2024-12-31', '2025-01-01', '2025-01-01', '2025-01-03'])).toEqual([
    [1, 1, 1],
    [2, 2, 2],
    [2, 2, 0],
    [1, 2, 1],
  ]);
  expect([2, 3, 7, 14, 31].map(LearningStreak.milestoneBonus)).toEqual([0, 10, 20, 40, 80]);
});

test('a streak outlives a clock that was wrong', () => {
  // Back by a day, and on.
  expect(
    days(['2025-03-09', '2025-03-10', '2025-03-09', '2025-03-10', '2025-03-11']).map(([current]) => current),
  ).toEqual([1, 2, 2, 2, 3]);
  // The stored day is one ahead, within MOST_AHEAD, so the state stays as it is and pays nothing.
  expect(days(['2025-03-10', '2025-03-09'])[1]).toEqual([1, 1, 0]);
  // A year ahead, and back on the same day.
  expect(days(['2025-03-09', '2025-03-10', '2026-03-10', '2025-03-10', '2025-03-11'])).toEqual([
    [1, 1, 1],
    [2, 2, 2],
    [1, 2, 1],
    [2, 2, 0],
    [3, 3, 3],
  ]);
  // The first date is 364 days ahead, beyond MOST_AHEAD, so its count is carried over to the right
  // date: 1 + 1 = 2.
  expect(days(['2026-03-10', '2025-03-11', '2025-03-12']).map(([current]) => current)).toEqual([1, 2, 3]);
});

test.each([-4000, -366, -31, -2, -1, 1, 2, 8, 29, 366])(
  'a streak outlives starts with a clock that is set right later that day: %s days',
  (wrong) => {
    const march = (day: number) => LearningStreak.dateStr(new Date(2025, 2, day));
    // Days 15 to 17 each come twice, first wrong, then right. Date rolls numbers outside the month
    // over, so 30 right days must still give 30.
    const dates = Array.from({ length: 30 }, (_, day) => (day < 15 || day > 17 ? [day] : [day + wrong, day])).flat();
    expect(days(dates.map(march)).at(-1)![0]).toBe(30);
  },
);

test('a task finished today or a diary of the user for today makes a learning day', () => {
  const today = '2025-03-10';
  const task = (completedAt: string) => [{ completed: true, completedAt: Date.parse(completedAt) }] as TaskRecord[];
  const diary = (id: string) => [{ id, date: today }] as DiaryRecord[];
  const active = (tasks: TaskRecord[], diaries: DiaryRecord[] = []) =>
    LearningStreak.hasActivityToday(tasks, diaries, today);
  // Five past midnight belongs to the evening before: the 11th counts for the 10th, and the 10th
  // for the 9th.
  expect(active(task('2025-03-11T00:05:00+08:00'))).toBe(true);
  expect(active(task('2025-03-10T00:05:00+08:00'))).toBe(false);
  expect(active([], diary('diary_1'))).toBe(true);
  expect(active([], diary('petdiary_1'))).toBe(false);
});
