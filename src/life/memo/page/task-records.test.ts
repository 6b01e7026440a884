// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { restoreLatestFromTrash } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { withCleared } from '../shared/tasks';
import { addTask, clearCompletedTasks, deleteTask, getTasks, toggleTask } from './task-records';

/**
 * The spies live outside the tests because `beforeEach` puts the same three into `modules.LifeSim`
 * while the tests assert on them by name.
 */
const addEvent = vi.fn();
const removeEvent = vi.fn();
const invalidateEventsBySource = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  // The store outlives a single test, so both lists are emptied; a leftover entry would upset the
  // tests that compare the whole task list or count the trash.
  void Store.save('tasks', []);
  void Store.save('trash', []);
  Object.assign(modules, { LifeSim: { addEvent, removeEvent, invalidateEventsBySource } });
});

/** The answer of a change, once it is on the disk. */
async function storedAfter<T>(change: () => T): Promise<T> {
  // `keeping` gives the answer at once and `kept` once the write is through. Waiting for it
  // matters, as the growth events are sent from callbacks handed to the write.
  const { answer, kept } = keeping(change);
  expect(await kept).toBe(true);
  return answer;
}

test('a task earns growth once ticked, loses it once unticked, and goes whole into the recycle bin', async () => {
  const { id } = addTask('交房租', 'monthly')!;
  expect(await storedAfter(() => toggleTask(id))).toBe(true);
  expect(addEvent).toHaveBeenCalledWith('task-complete', id, { title: '交房租' });
  await storedAfter(() => toggleTask(id));
  // Unticking passes the local day of the real clock, so only its form can be checked here.
  expect(removeEvent).toHaveBeenCalledWith('task-complete', id, expect.stringMatching(/^\d{4}-\d\d-\d\d$/));
  expect(await storedAfter(() => deleteTask(id))).toBe(true);
  expect(invalidateEventsBySource).toHaveBeenCalledWith('task-complete', id);
  expect(Store.load('trash')).toMatchObject([{ type: 'task', label: '交房租', item: { id, period: 'monthly' } }]);
  // The id has left the task list by now, so neither call finds a task and both answer false.
  expect([toggleTask(id), deleteTask(id)]).toEqual([false, false]);
});

test('a round that is told of after midnight leaves the new day its own', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T23:50') });
  const { id } = addTask('背单词', 'daily', '2026-03-10', null, null, { type: 'daily', interval: 1 })!;
  const told = Date.now();
  vi.setSystemTime(new Date('2026-03-11T00:10'));
  // The tick counts for 23:50 on the 10th. A daily task without a time is then done for that day,
  // so the earliest next day is the 11th, and that round must be open.
  toggleTask(id, told);
  vi.useRealTimers();
  expect(getTasks('daily').map(({ dueDate, completed }) => [dueDate, completed])).toContainEqual(['2026-03-11', false]);
});

test('a failure in another feature does not turn a stored tick into a failed one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The throw comes while the stored tick is being reported, so neither the answer nor the tick
  // may suffer from it.
  addEvent.mockImplementationOnce(() => {
    throw new Error('broken');
  });
  const { id } = addTask('跑步', 'daily')!;
  expect(await storedAfter(() => toggleTask(id))).toBe(true);
  expect(getTasks('daily')[0]!.completed).toBe(true);
});

test('Ctrl+Z takes back whichever came last: a tick, all that was cleared at once, or a deletion', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T09:00') });
  // The faked clock stands still by itself. This second gives each later step a time of its own,
  // while the three tasks cleared together share one.
  const later = () => vi.setSystemTime(Date.now() + 1000);
  const done = ['一', '二', '三'].map((text) => addTask(text, 'daily')!);
  for (const { id } of done) toggleTask(id);
  const [ticked, deleted] = ['打勾', '删掉'].map((text) => addTask(text, 'weekly')!);
  later();
  clearCompletedTasks();
  later();
  toggleTask(ticked!.id);
  later();
  await storedAfter(() => deleteTask(deleted!.id));
  // Sorting makes the comparison independent of the list's order, which says little here because
  // the tasks were created at the same faked moment.
  const state = () =>
    getTasks()
      .map(({ text, completed }) => text + (completed ? '✓' : ''))
      .sort();
  const states: string[][] = [state()];
  // The presses go backwards: the deletion, the tick of 打勾, the clearing of all three, and then
  // the tick of 三, the last of the first ticks. That one can still be undone because the restored
  // task has its old id and is still done.
  for (let press = 0; press < 4; press++) {
    later();
    await restoreLatestFromTrash();
    states.push(state());
  }
  vi.useRealTimers();
  expect(states).toEqual([
    ['打勾✓'],
    ['删掉', '打勾✓'],
    ['删掉', '打勾'],
    ['一✓', '三✓', '二✓', '删掉', '打勾'],
    ['一✓', '三', '二✓', '删掉', '打勾'],
  ]);
});

test('clearing takes the finished tasks of every period, each with an entry of its own; unlike deleted ones they stay done', () => {
  for (const period of ['daily', 'weekly', 'monthly'] as const) toggleTask(addTask(period, period)!.id);
  addTask('留着', 'weekly');
  // This task is finished too when it is deleted, so only the way it got into the trash tells it
  // from the cleared ones.
  const mistaken = addTask('打错了', 'daily')!;
  toggleTask(mistaken.id);
  deleteTask(mistaken.id);
  expect(clearCompletedTasks()).toEqual({ success: true, count: 3 });
  expect(getTasks().map(({ text }) => text)).toEqual(['留着']);
  const trash = Store.load('trash', []);
  // Three cleared tasks and the deleted one.
  expect(trash).toHaveLength(4);
  // `withCleared` adds the cleared tasks to the open list again; the deleted one must stay out
  // although its record says completed.
  const done = withCleared(getTasks(), trash).filter(({ completed }) => completed);
  expect(done.map(({ text }) => text).sort()).toEqual(['daily', 'monthly', 'weekly']);
  expect(clearCompletedTasks()).toEqual({ success: false, message: '没有已完成的任务' });
});
