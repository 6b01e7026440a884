/*
 * Checks how tasks are grouped for the list and for the itinerary, and how repeat rules are
 * worded. Everything is measured from one fixed Sunday noon, so the expected titles don't depend
 * on the day the tests run.
 */
import { expect, test } from 'vitest';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { groupTasks, itineraryOf, repeatLabel } from './task-groups';
import { addedTask } from './tasks';

/** A Sunday. */
const now = new Date(2025, 5, 8, 12);
/**
 * A day of June 2025 in local time; months count from 0, so 5 is June.
 */
const at = (day: number, hour = 12): number => new Date(2025, 5, day, hour).getTime();

/**
 * The given fields are laid over a complete task, so each case names only what it is about.
 */
function task(text: string, fields: Partial<TaskRecord>): TaskRecord {
  return { ...addedTask([], { text, period: 'daily' }, now.getTime()), ...fields };
}

const done = (text: string, completedAt: number | null): TaskRecord => task(text, { completed: true, completedAt });
const texts = (tasks: TaskRecord[]): string => tasks.map(({ text }) => text).join(' ');

test('undone tasks stand by priority, done ones by the day they were done', () => {
  // 'constructor' is a name that every plain object inherits. As a priority it must rank like none
  // at all, behind 'low'.
  const tasks = [
    task('high', { priority: 'high' }),
    task('none', {}),
    task('low', { priority: 'low' }),
    task('odd', { priority: 'constructor' as never }),
    done('late', at(7, 23)),
    done('today', at(8, 9)),
    done('old', at(3)),
    done('undated', null),
  ];
  const shown = (status: 'all' | 'active' | 'completed'): string[] =>
    groupTasks(tasks, status, now).map((group) => `${group.title}: ${texts(group.tasks)}`);
  // 'late' was done only 13 hours before `now` but on the day before, so calendar days count, not
  // hours. Without a completion time a task falls under 更早.
  const finished = ['今天: today', '昨天: late', '6月3日: old', '更早: undated'];
  expect(shown('all')).toEqual(['未完成: high low none odd', ...finished]);
  expect(shown('active')).toEqual(['未完成: high low none odd']);
  expect(shown('completed')).toEqual(finished);
});

test('the itinerary goes by day and time of day; on a Sunday the week reaches to the next one', () => {
  const due = (text: string, dueDate: string, time: string | null = null): TaskRecord => task(text, { dueDate, time });
  // From Sunday the 8th, Saturday the 14th still belongs to the week and Monday the 16th comes
  // after it. 'undated' and 'finished' must not show up at all.
  const tasks = [
    due('evening', '2025-06-08', '19:00'),
    due('sometime', '2025-06-08'),
    due('morning', '2025-06-08', '08:30'),
    due('noon', '2025-06-08', '12:00'),
    due('odd time', '2025-06-08', '傍晚'),
    due('saturday', '2025-06-14'),
    due('last night', '2025-06-07', '08:00'),
    due('overdue', '2025-06-01', '20:00'),
    due('tomorrow', '2025-06-09'),
    due('later', '2025-06-16'),
    task('undated', {}),
    task('finished', { id: 'finished', completed: true, dueDate: '2025-06-08' }),
  ];
  const groups = itineraryOf(tasks, now).map(({ title, parts }) => [
    title,
    ...parts.map((part) => `${part.title}: ${texts(part.tasks)}`),
  ]);
  // Overdue tasks go by day before time, so 20:00 on the 1st precedes 08:00 on the 7th. An
  // unreadable time lands in the untitled part with the tasks that have none, and 12:00 already
  // counts as afternoon.
  expect(groups).toEqual([
    ['已过期', ': overdue last night'],
    ['今天', ': sometime odd time', '上午: morning', '下午: noon', '晚上: evening'],
    ['明天', ': tomorrow'],
    ['本周内', ': saturday'],
    ['之后', ': later'],
  ]);
  // A finished task whose id is in the set stays in today's list, here in the untitled part
  // because it has no time.
  const today = itineraryOf(tasks, now, new Set(['finished'])).find(({ title }) => title === '今天');
  expect(texts(today!.parts[0]!.tasks)).toContain('finished');
});

// An interval of 1, a missing one and one that is no number all leave the number out; an unknown
// type gives an empty label.
test.each([
  [{ type: 'weekly', interval: 2 }, '每2周'],
  [{ type: 'monthly', interval: 1 }, '每月'],
  [{ type: 'daily' }, '每天'],
  [{ type: 'daily', interval: '<b>' }, '每天'],
  [{ type: 'constructor', interval: 1 }, ''],
  [null, ''],
])('%o is shown as %s', (rule, label) => {
  expect(repeatLabel(rule as TaskRecord['repeat'])).toBe(label);
});
