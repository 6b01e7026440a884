/*
 * Checks the calculations on goals with plain objects, without store or page. Days and times are
 * passed in, so the results don't depend on when the tests run. The casts allow goals that have
 * only the fields a function reads.
 */
import { expect, test } from 'vitest';
import type { StudyGoal } from '../../../shell/store/shared/records';
import { amountMeant, calcStreak, goalQuotaInfo, isHurried, progressDays, sortGoals } from './goals';

// Until 13 March there are three days, so 10 left make a share of 4. For 4 left the share is 2,
// and two shares already cover it, hence "degrade". 10 left over 20 days are slow, over 19 days
// one a day.
test.each([
  [10, '2026-03-13', 'pill', 4],
  [4, '2026-03-13', 'degrade', 2],
  [10, '2026-03-12', 'degrade', 5],
  [10, '2026-03-11', 'degrade', 10],
  [1, '2026-04-10', 'degrade', 1],
  [10, '2026-03-30', 'slow', undefined],
  [10, '2026-03-29', 'pill', 1],
  [10, '2026-03-10', 'none', undefined],
  [10, null, 'none', undefined],
  [10, '下周', 'none', undefined],
  [0, '2026-03-13', 'none', undefined],
])('%d left until %s: %s %s', (left, deadline, mode, quota) => {
  const goal = { total: 20, completed: 20 - left, deadline } as StudyGoal;
  expect(goalQuotaInfo(goal, '2026-03-11')).toMatchObject(quota ? { mode, quota } : { mode });
});

// Hurried means under three days or more than one a day. 1.5 over ten days gives a share of 1, so
// it is "degrade" without hurry.
test.each([
  [1, '2026-04-10', false],
  [1.5, '2026-03-20', false],
  [1, '2026-03-11', true],
  [4, '2026-03-13', true],
  [10, '2026-03-13', false],
])('%d left until %s: hurried %s', (left, deadline, hurried) => {
  const goal = { total: 20, completed: 20 - left, deadline } as StudyGoal;
  expect(isHurried(goalQuotaInfo(goal, '2026-03-11'))).toBe(hurried);
});

// The day began at 100, and the 100 left over ten days make 10 a day, so 4 done leave 6. After a
// fall to 95 the morning counts as 95 too; otherwise the lost pages would be added to today's
// share.
test.each([
  [0, 'pill', 10],
  [4, 'pill', 6],
  [10, 'none', undefined],
  [15, 'none', undefined],
  [-5, 'pill', 10],
])("of today's share, %d pages are done: %s %s", (done, mode, quota) => {
  const at = new Date('2026-03-11T08:00').getTime();
  const progressLog = [{ from: 100, to: 100 + done, at }];
  const goal = { total: done < 0 ? 195 : 200, completed: 100 + done, deadline: '2026-03-20', progressLog } as StudyGoal;
  expect(goalQuotaInfo(goal, '2026-03-11')).toMatchObject(quota ? { mode, quota } : { mode });
  // On the next day that entry is no longer today's, so a new share is due even where today's was
  // done.
  expect(goalQuotaInfo(goal, '2026-03-12').mode).toBe('pill');
});

test.each([
  ['130', 130],
  ['130页', 130],
  ['第130页', 130],
  ['130/300', 130],
  ['50%', 150],
  ['５０％', 150],
  ['+20', 120],
  ['+20 页', 120],
  ['-30', 70],
  ['−30', 70],
  ['130页/300页', 130],
  ['一百三', 130],
  ['快一半了', undefined],
  ['3000', undefined],
])('100 of 300 pages are done, the user types "%s": %s', (typed, amount) => {
  // Refused answers carry a problem and no value, which is the undefined of the rows: 3000 is
  // readable but above the total.
  expect(amountMeant(typed, { completed: 100, total: 300, unit: '页' } as StudyGoal).value).toBe(amount);
});

// The goal's unit decides how a text is read: 5k means 5 km and not 5000, and 2000字 are 0.2 万字,
// added to the 1 already done.
test.each([
  ['3万', '万字', 3],
  ['5k', 'km', 5],
  ['+2000字', '万字', 1.2],
])('"%s" of a goal in %s is %s', (typed, unit, amount) => {
  expect(amountMeant(typed, { completed: 1, total: 100, unit } as StudyGoal).value).toBe(amount);
});

// The day after the last change still counts as current, as it isn't over yet. On 3 October the
// whole of the 2nd was missed, so only the best remains.
test.each([
  ['2026-10-01', { current: 3, best: 3 }],
  ['2026-10-02', { current: 3, best: 3 }],
  ['2026-10-03', { current: 0, best: 3 }],
])('changes on 25, 29, 30 September and 1 October, seen on %s', (today, streak) => {
  const log = ['2026-10-01T23:50', '2026-10-01T08:00', '2026-09-30T00:10', '2026-09-29T12:00', '2026-09-25T12:00'];
  const entries = log.map((at) => ({ from: 0, to: 1, at: new Date(at).getTime() }));
  expect(calcStreak(entries, new Date(`${today}T09:00`))).toEqual(streak);
});

test('a day of several changes tells what they come to', () => {
  const at = (time: string) => new Date(`2026-03-${time}`).getTime();
  // Newest first, as loggedProgress keeps it. The 7th runs from 4 to 5 over two entries and comes
  // to 1.
  const log = [
    { from: 5, to: 2, at: at('08T09:00') },
    { from: 3, to: 5, at: at('07T23:00') },
    { from: 4, to: 3, at: at('07T08:00') },
  ];
  expect(progressDays(log)).toEqual([
    { day: '2026-03-07', change: 1 },
    { day: '2026-03-08', change: -3 },
  ]);
});

// "completed" goes by share and not by amount: 0 of 1, 20 of 100, 9 of 10 gives b, c, a. The mixed
// case of the titles shows that it doesn't affect their order.
test.each([
  ['createdAt-desc', 'cba'],
  ['completed-asc', 'bca'],
  ['title-desc', 'abc'],
])('goals sorted by %s', (sort, order) => {
  const goals = [
    { id: 'a', title: 'Z', completed: 9, total: 10, createdAt: 1 },
    { id: 'b', title: 'y', completed: 0, total: 1, createdAt: 2 },
    { id: 'c', title: 'X', completed: 20, total: 100, createdAt: 3 },
  ] as StudyGoal[];
  expect(
    sortGoals(goals, sort)
      .map((goal) => goal.id)
      .join(''),
  ).toBe(order);
});
