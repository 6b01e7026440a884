import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { StudyGoal } from '../../../shell/store/shared/records';
import { progressOf } from '../shared/goals';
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
  expect(goalOf(total).total).toBe(stored);
});

test('a goal that came without its numbers begins at nothing', () => {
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
  vi.spyOn(Math, 'random').mockReturnValueOnce(0.1).mockReturnValueOnce(0.1).mockReturnValue(0.2);
  expect(goalOf(1).id).not.toBe(goalOf(1).id);
  vi.restoreAllMocks();
});

test('progress is logged, feeds growth when it rises, and is celebrated when it reaches the total', async () => {
  const { id } = goalOf(10);
  const steps = keeping(() => [4, 2, 2].map((done) => updateGoalProgress(id, done)));
  expect(findGoal(id)!.progressLog).toMatchObject([
    { from: 4, to: 2 },
    { from: 0, to: 4 },
  ]);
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

test('the log keeps the newest fifty changes', () => {
  const { id } = goalOf(100);
  for (let done = 1; done <= 51; done++) updateGoalProgress(id, done);
  const log = findGoal(id)!.progressLog;
  expect([log.length, log[0]!.to, log.at(-1)!.from]).toEqual([50, 51, 1]);
});

test('a smaller total finishes a goal silently', () => {
  const { id } = goalOf(10);
  updateGoalProgress(id, 8);
  expect(editGoal(id, '读书', '5', '本', '', null)).toMatchObject({ completed: 5, total: 5, category: '其他' });
  expect(celebrate).not.toHaveBeenCalled();
});

test('a deleted goal can come back', () => {
  const goal = goalOf(3);
  expect(deleteGoal(goal.id)).toBe(true);
  expect(Store.load('trash')).toMatchObject([{ type: 'goal', item: goal, label: '读书' }]);
  expect([getGoals().length, deleteGoal(goal.id)]).toEqual([0, false]);
});
