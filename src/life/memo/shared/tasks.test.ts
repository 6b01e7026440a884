/*
 * Pins down how new tasks get their id and their day, and when a list counts as done, all at one
 * fixed moment.
 */
import { expect, test } from 'vitest';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { addedTask, isListDone } from './tasks';

const NOW = new Date(2025, 2, 31, 10).getTime();

// The random source is stuck at 0.5, so every id after the first would collide unless the taken
// ones are avoided.
test('many tasks made in one millisecond get different ids', () => {
  const tasks: TaskRecord[] = [];
  for (let count = 0; count < 20; count++)
    tasks.push(addedTask(tasks, { text: '任务', period: 'daily' }, NOW, () => 0.5));
  expect(new Set(tasks.map(({ id }) => id)).size).toBe(20);
  expect(tasks[0]!.id).toBe(`task_${NOW}_500`);
});

// It is 10:00 now: 21:12 is still to come today, while 10:00 itself no longer counts as ahead and
// moves to tomorrow.
test.each([
  ['21:12', '2025-03-31'],
  ['10:00', '2025-04-01'],
  ['08:00', '2025-04-01'],
])('a time without a day is the next %s', (time, dueDate) => {
  expect(addedTask([], { text: '收衣服', period: 'daily', time }, NOW)).toMatchObject({ time, dueDate });
});

test('a list is done when nothing of its period is left; a task without a period is a daily one', () => {
  const weekly = addedTask([], { text: '大扫除', period: 'weekly' }, NOW);
  const done = { ...weekly, completed: true, period: undefined! };
  expect(isListDone([weekly, done], done)).toBe(true);
  expect(isListDone([{ ...weekly, period: 'daily' }, done], done)).toBe(false);
});
