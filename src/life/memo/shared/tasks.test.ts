import { expect, test } from 'vitest';
import type { RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { addedTask, calcNextDueDate, isListDone, missedInstances, toggledTask } from './tasks';

const NOW = new Date(2025, 2, 31, 10).getTime();
const daily: RepeatRule = { type: 'daily', interval: 1 };

function task(fields: Partial<TaskRecord> = {}): TaskRecord {
  return { ...addedTask([], { text: '背单词', period: 'daily' }, NOW - 5000), id: 'task_1_1', ...fields };
}

test.each([
  ['2025-01-31', { type: 'monthly', interval: 1 }, '2025-02-28'],
  ['2024-01-31', { type: 'monthly', interval: 1 }, '2024-02-29'],
  ['2025-03-31', { type: 'monthly', interval: 2 }, '2025-05-31'],
  ['2025-11-30', { type: 'monthly', interval: 3 }, '2026-02-28'],
  ['2025-06-30', { type: 'weekly', interval: 2 }, '2025-07-14'],
  ['2025-12-31', { type: 'daily', interval: 1 }, '2026-01-01'],
  ['2025-12-31', { type: 'daily' }, '2026-01-01'],
  ['2025-12-31', { type: 'yearly', interval: 1 }, null],
  ['2025-12-31', { type: 'daily', interval: 99_999_999_999 }, null],
  ['2025-12-31', { type: 'monthly', interval: 99_999 }, null],
  ['下周', { type: 'daily', interval: 1 }, null],
] as [string, RepeatRule, string | null][])('after %s with %o comes %s', (due, repeat, next) => {
  expect(calcNextDueDate(due, repeat)).toBe(next);
});

test('many tasks made in one millisecond get different ids', () => {
  const tasks: TaskRecord[] = [];
  for (let count = 0; count < 20; count++)
    tasks.push(addedTask(tasks, { text: '任务', period: 'daily' }, NOW, () => 0.5));
  expect(new Set(tasks.map(({ id }) => id)).size).toBe(20);
  expect(tasks[0]!.id).toBe(`task_${NOW}_500`);
});

test('ticking a repeating task leaves the next one behind and the stored list untouched', () => {
  const repeating = task({
    repeat: { type: 'monthly', interval: 1 },
    priority: 'high',
    time: '09:00',
    source: 'agent',
  });
  const stored = [repeating];
  const { tasks, task: done, next } = toggledTask(stored, repeating.id, NOW)!;
  expect(stored).toEqual([task({ ...repeating, completed: false })]);
  expect(done).toMatchObject({ completed: true, completedAt: NOW, updatedAt: NOW });
  expect(next).toMatchObject({ completed: false, dueDate: '2025-04-30', priority: 'high', time: '09:00' });
  expect(next).not.toHaveProperty('source');
  expect(isListDone(tasks, done)).toBe(false);

  const undone = toggledTask(tasks, repeating.id, NOW + 1)!;
  expect(undone.task).toMatchObject({ completed: false, completedAt: null, updatedAt: NOW + 1 });
  expect(undone.tasks).toHaveLength(2);
});

test('a list is done when nothing of its period is left; a task without a period is a daily one', () => {
  const weekly = task({ id: 'w', period: 'weekly' });
  const done = task({ completed: true, period: undefined });
  expect(isListDone([weekly, done], done)).toBe(true);
  expect(isListDone([task({ id: 'other' }), done], done)).toBe(false);
});

test('missed instances are made once, and only for days that have come', () => {
  const due = (id: string, dueDate: string | null, text = id): TaskRecord => task({ id, text, dueDate, repeat: daily });
  const tasks = [due('a', '2025-03-30'), due('b', '2025-04-02'), due('c', null, 'd'), due('d', '2025-03-31')];
  const missed = missedInstances(tasks, NOW);
  expect(missed.map(({ text, dueDate }) => [text, dueDate])).toEqual([
    ['a', '2025-03-31'],
    ['d', '2025-04-01'],
  ]);
});
