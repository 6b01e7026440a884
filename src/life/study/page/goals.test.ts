/*
 * Checks how goals are added, edited, moved forward and deleted, going through the Store and not
 * around it. test-disk is imported for its side effect and stands first, so it is evaluated before
 * the store modules. Before each test the goals and the trash are emptied, and mocks take the
 * place of LifeSim and the celebration, which shows what a change reports. Saving goes on after a
 * function has returned, so tests that look at reports first wait for kept.
 */
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { StudyGoal } from '../../../shell/store/shared/records';
import { calcStreak, progressOf } from '../shared/goals';
import { addGoal, deleteGoal, editGoal, findGoal, getGoals, updateGoalProgress, whenGoalIsFinished } from './goals';

const addEvent = vi.fn(() => []);
const celebrate = vi.fn();

beforeEach(() => {
  void Store.save('studyGoals', []);
  void Store.save('trash', []);
  modules.LifeSim = { addEvent } as unknown as typeof modules.LifeSim;
  whenGoalIsFinished(celebrate);
  addEvent.mockClear();
  celebrate.mockClear();
});

/**
 * The blanks around the title are there to be trimmed; later tests expect 读书 without them.
 */
const goalOf = (total: number | string, category = '阅读') => addGoal(' 读书 ', total, '本', category) as StudyGoal;

test.each([
  ['3本', 3],
  ['1,200', 1200],
  ['2.5', 2.5],
  ['0', undefined],
  ['-5', undefined],
  ['abc', undefined],
  ['1e999', undefined],
])('a total of %s is stored as %s', (total, stored) => {
  // For a refused total addGoal returns false, whose total is undefined, so the same line covers
  // both outcomes.
  expect(goalOf(total).total).toBe(stored);
});

test('a goal that came without its numbers begins at nothing', () => {
  // Saved directly, since addGoal would fill in the numbers whose absence is tested.
  void Store.save('studyGoals', [
    { id: 'goal_1', title: '旧目标', total: 4 } as StudyGoal,
    { id: 'goal_2' } as StudyGoal,
  ]);
  expect(getGoals().map(({ completed, total }) => [completed, total])).toEqual([
    [0, 4],
    [0, 0],
  ]);
  expect(progressOf({ total: 4 } as StudyGoal)).toBe(0);
  expect(editGoal('goal_1', '旧目标', 8, '本', '阅读')).toMatchObject({ completed: 0, total: 8 });
  expect(updateGoalProgress('goal_1', 2)).toMatchObject({ completed: 2, progressLog: [{ from: 0, to: 2 }] });
  expect(getGoals()).toHaveLength(2);
});

test('goals added together keep ids of their own', () => {
  vi.spyOn(Date, 'now').mockReturnValue(1);
  // With the clock fixed and the first two random numbers equal, both goals would get the same id
  // if addGoal didn't check which are taken.
  vi.spyOn(Math, 'random').mockReturnValueOnce(0.1).mockReturnValueOnce(0.1).mockReturnValue(0.2);
  expect(goalOf(1).id).not.toBe(goalOf(1).id);
  vi.restoreAllMocks();
});

test('progress is logged, feeds growth when it rises, and is celebrated when it reaches the total', async () => {
  const { id } = goalOf(10);
  // The amount goes 0, 4, 2, 2. The log keeps one entry for the day, from 0 to 2, and only the
  // rise to 4 is reported: a fall and an unchanged amount aren't.
  const steps = keeping(() => [4, 2, 2].map((done) => updateGoalProgress(id, done)));
  expect(findGoal(id)!.progressLog).toMatchObject([{ from: 0, to: 2 }]);
  // 99 is cut to the total of 10, so the report reads from 2 to 10.
  const last = keeping(() => updateGoalProgress(id, 99));
  expect(last.answer).toMatchObject({ completed: 10 });
  await Promise.all([steps.kept, last.kept]);
  expect([updateGoalProgress(id, -1), updateGoalProgress(id, 'x'), updateGoalProgress('goal_0_0', 1)]).toEqual([
    false,
    false,
    false,
  ]);
  expect(addEvent.mock.calls).toEqual([
    ['study-progress', id, { title: '读书', from: 0, to: 4 }],
    ['study-progress', id, { title: '读书', from: 2, to: 10 }],
  ]);
  expect(celebrate).toHaveBeenCalledTimes(1);

  const running = goalOf(10, '运动');
  await keeping(() => updateGoalProgress(running.id, 1)).kept;
  expect(addEvent).toHaveBeenLastCalledWith('exercise', running.id, expect.anything());
});

test('no day is pushed out of the log, however often "+" is pressed and however long a goal lasts', () => {
  // Only Date is faked, so real timers go on working.
  vi.useFakeTimers({ toFake: ['Date'] });
  const { id } = goalOf(1000);
  let done = 0;
  for (let day = 1; day <= 90; day++) {
    vi.setSystemTime(new Date(2026, 0, day, 12));
    for (let press = 0; press < 3; press++) updateGoalProgress(id, ++done);
  }
  expect(calcStreak(findGoal(id)!.progressLog, new Date())).toEqual({ current: 90, best: 90 });
  // 89 days of three presses make 267, where the last day began; its own three presses share one
  // entry, up to 270.
  expect(findGoal(id)!.progressLog[0]).toMatchObject({ from: 267, to: 270 });
  vi.useRealTimers();
});

test('steps add up as on paper', () => {
  const { id } = goalOf(10);
  // Each step starts from the stored amount, so binary remainders would pile up if
  // updateGoalProgress didn't round.
  for (const step of [5.1, 3.3, 1.6]) updateGoalProgress(id, findGoal(id)!.completed + step);
  expect(findGoal(id)!.completed).toBe(10);
});

test('a smaller total finishes a goal silently, and takes nothing from what was done', async () => {
  const { id } = goalOf(300);
  updateGoalProgress(id, 120);
  const edit = (total: string) => editGoal(id, '读书', total, '本', '', null);
  expect(edit('30')).toMatchObject({ completed: 30, total: 30, category: '其他' });
  expect(edit('40')).toMatchObject({ completed: 40 });
  expect(edit('300')).toMatchObject({ completed: 120, total: 300 });
  // This time the amount is changed while the total is small. That clears the remembered 120, so
  // the larger total brings back 30 and not 120.
  edit('30');
  updateGoalProgress(id, 20);
  updateGoalProgress(id, 30);
  expect(edit('300')).toMatchObject({ completed: 30 });
  expect(celebrate).not.toHaveBeenCalled();
});

// 字 to 万字 and 小时 to 分钟 convert by the units themselves. Pages to chapters go by share: 150 × 20 /
// 300 is 10. With the total unchanged at 300, or with units that have nothing in common, the
// amount stays.
test.each([
  ['字', '30000', 12_000, '万字', '3', 1.2],
  ['小时', '10', 4, '分钟', '600', 240],
  ['页', '300', 150, '章', '20', 10],
  ['页', '300', 150, '节', '300', 150],
  ['个', '3000', 1500, '词', '4000', 1500],
])('a goal in %s, of %s with %s done, has in %s, of %s, %s done', (unit, total, done, newUnit, newTotal, completed) => {
  const { id } = addGoal('三体', total, unit, '') as StudyGoal;
  updateGoalProgress(id, done);
  expect(editGoal(id, '三体', newTotal, newUnit, '')).toMatchObject({ completed, progressLog: [{ to: completed }] });
});

test('a deleted goal can come back', () => {
  const goal = goalOf(3);
  expect(deleteGoal(goal.id)).toBe(true);
  expect(Store.load('trash')).toMatchObject([{ type: 'goal', item: goal, label: '读书' }]);
  expect([getGoals().length, deleteGoal(goal.id)]).toEqual([0, false]);
});
