/*
 * Tests finishing repeating tasks, taking that back, clearing the finished ones and making up
 * missed rounds. Most cases start from one hand-made task, toggle it at a fixed moment and look at
 * the day of the round left behind. The longer ones feed each returned list into the next toggle,
 * since the rounds of a task are told apart by series, creation time and completion time in that
 * list.
 */
import { expect, test } from 'vitest';
import type { RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { addedTask, isListDone } from './tasks';
import { missedRounds, toggledTask, withoutFinished } from './ticks';

const NOW = new Date(2025, 2, 31, 10).getTime();
const daily: RepeatRule = { type: 'daily', interval: 1 };

/**
 * `repeat` is laid over the finished record, so these tasks have no `series` and it must be
 * derived, here from the id. Created five seconds before NOW, they are older than any round that a
 * tick makes.
 */
function task(fields: Partial<TaskRecord> = {}): TaskRecord {
  return { ...addedTask([], { text: '背单词', period: 'daily' }, NOW - 5000), id: 'task_1_1', ...fields };
}

test('ticking a repeating task leaves the next one behind and the stored list untouched', () => {
  const repeating = task({
    repeat: { type: 'monthly', interval: 1 },
    priority: 'high',
    time: '09:00',
    source: 'agent',
  });
  const stored = [repeating];
  const { tasks, task: done, next } = toggledTask(stored, repeating.id, NOW)!;
  // Compared with a fresh copy: a tick has to build new records, not change the stored one.
  expect(stored).toEqual([task({ ...repeating, completed: false })]);
  expect(done).toMatchObject({ completed: true, completedAt: NOW, updatedAt: NOW });
  // Without a day of its own the task counts from 31 March, and April ends on the 30th.
  expect(next).toMatchObject({ completed: false, dueDate: '2025-04-30', priority: 'high', time: '09:00' });
  expect(next).not.toHaveProperty('source');
  expect(isListDone(tasks, done)).toBe(false);
});

// All are ticked on 31 March at 10:00. Every third day from the 20th gives 23, 26, 29 and then 1
// April; weekly from the 5th gives 12, 19, 26 and then 2 April.
test.each<[string, string | null, RepeatRule, string]>([
  ['after a fortnight’s pause a daily task is done for today', '2025-03-17', daily, '2025-04-01'],
  ['done in time, it is due tomorrow', '2025-03-31', daily, '2025-04-01'],
  ['done early, it keeps its rhythm', '2025-04-02', daily, '2025-04-03'],
  ['every third day stays every third day', '2025-03-20', { type: 'daily', interval: 3 }, '2025-04-01'],
  ['a weekly one keeps its weekday', '2025-03-05', { type: 'weekly', interval: 1 }, '2025-04-02'],
  ['rent that is paid early isn’t asked for again', '2025-04-30', { type: 'monthly', interval: 1 }, '2025-05-30'],
  ['the 31st comes back from a shorter month', '2025-01-31', { type: 'monthly', interval: 1 }, '2025-03-31'],
  ['a rule from elsewhere may hold any interval', '2025-03-01', { type: 'daily', interval: -1 }, '2025-04-01'],
  ['so may its day', '0026-12-31', daily, '2025-04-01'],
  ['without a day it counts from today', null, daily, '2025-04-01'],
  ['so does one whose day doesn’t exist', '2025-02-30', daily, '2025-04-01'],
])('%s', (_name, dueDate, repeat, next) => {
  expect(toggledTask([task({ dueDate, repeat })], 'task_1_1', NOW)!.next?.dueDate).toBe(next);
});

test('rent of the 31st is due on each month’s last day, until somebody chooses another', () => {
  let tasks = [task({ dueDate: '2025-12-31', repeat: { type: 'monthly', interval: 1 } })];
  const days = Array.from({ length: 5 }, () => {
    // Each pass ticks the round that the last one left, so the 31st has to survive the 28th of
    // February in the records themselves.
    const toggled = toggledTask(tasks, tasks.at(-1)!.id, NOW)!;
    tasks = toggled.tasks;
    return toggled.next!.dueDate;
  });
  expect(days).toEqual(['2026-01-31', '2026-02-28', '2026-03-31', '2026-04-30', '2026-05-31']);
  // A day moved by hand replaces the remembered 31st: from 29 April it goes on to 29 May.
  const april = { ...tasks.find(({ dueDate }) => dueDate === '2026-04-30')!, completed: false, dueDate: '2026-04-29' };
  expect(toggledTask([april], april.id, NOW)!.next!.dueDate).toBe('2026-05-29');
});

test('a tick that is taken back, or given again, never doubles a repeating task', () => {
  const day = (date: number): number => new Date(2025, 2, date, 10).getTime();
  let tasks = [task({ dueDate: '2025-03-20', repeat: daily })];
  const toggle = (id: string, now: number): TaskRecord | null => {
    const toggled = toggledTask(tasks, id, now)!;
    tasks = toggled.tasks;
    return toggled.next;
  };
  const open = (): (string | null)[] => tasks.filter(({ completed }) => !completed).map(({ dueDate }) => dueDate);
  const first = tasks[0]!.id;

  // Ticked, taken back, ticked again. Taking back removes the round whose creation time equals the
  // completion time, so only the last tick's round remains.
  for (const tick of [0, 1, 2]) toggle(first, day(20) + tick);
  expect(open()).toEqual(['2025-03-21']);
  toggle(tasks[1]!.id, day(21));
  expect(open()).toEqual(['2025-03-22']);

  // Its next round is done: it is still to do, but the later ones go on without it.
  toggle(first, day(21) + 1);
  expect(open()).toEqual(['2025-03-20', '2025-03-22']);
  // Unticked while a later round was open, it lost its repeat, so this tick leaves nothing behind.
  expect(toggle(first, day(21) + 2)).toBeNull();
  expect(open()).toEqual(['2025-03-22']);
});

test('of tasks with the same name that are ticked at once, each gets back its own round', () => {
  let tasks = ['08:00', '20:00'].map((time) => task({ id: time, time, dueDate: '2025-03-31', repeat: daily }));
  const toggle = (id: string, now: number): void => {
    tasks = toggledTask(tasks, id, now)!.tasks;
  };
  for (const id of ['08:00', '20:00']) toggle(id, NOW);
  // Both next rounds were created at the same NOW, so only their series tells which one belongs to
  // 20:00.
  toggle('20:00', NOW + 1);
  const open = tasks.filter(({ completed }) => !completed);
  expect(open.map(({ time, dueDate }) => [time, dueDate])).toEqual([
    ['20:00', '2025-03-31'],
    ['08:00', '2025-04-01'],
  ]);

  // One that repeats no more has left no round behind.
  tasks = [...tasks, task({ id: 'once', time: '08:00', completed: true, completedAt: NOW })];
  // Its completion time matches the creation of the 08:00 round, but its series doesn't, so that
  // round stays and three are open.
  toggle('once', NOW + 2);
  expect(tasks.filter(({ completed }) => !completed)).toHaveLength(3);
});

test.each([
  ['08:00', '21:00', '2025-03-31', 'yesterday’s medicine, ticked this morning, doesn’t silence tonight’s'],
  ['00:10', '', '2025-03-31', 'what was done yesterday and is ticked after midnight is asked for today'],
  ['21:00', '21:00', '2025-04-01', 'ticked when it rings, it is done for today'],
])('ticked at %s, an overdue daily task of %s is due on %s: %s', (clock, time, next) => {
  // One day overdue. Before its time a tick covers only yesterday; without a time, 00:10 is too
  // early to count for today, though 10:00 does in the cases above.
  const medicine = task({ dueDate: '2025-03-30', time, repeat: daily });
  expect(toggledTask([medicine], medicine.id, Date.parse(`2025-03-31T${clock}`))!.next!.dueDate).toBe(next);
});

test('cups of water that are all ticked, and cleared, are as many tomorrow', () => {
  let tasks = ['1', '2', '3'].map((id) => task({ id, repeat: daily }));
  for (const day of [0, 1, 2]) {
    // The loop walks the list as it was when the day began, so rounds made today aren't ticked
    // today. The three are alike in all but their series, and each must still get its own
    // successor.
    for (const { id } of tasks) tasks = toggledTask(tasks, id, NOW + day * 86_400_000)!.tasks;
    tasks = tasks.filter(({ completed }) => !completed);
    expect(tasks.map(({ dueDate }) => dueDate)).toEqual(Array(3).fill(`2025-04-0${day + 1}`));
  }
});

test.each([
  ['that knows series', false],
  ['that doesn’t', true],
])(
  'what the desktop and a phone %s have ticked, and so doubled, is one task again with the next tick',
  (_phone, isOld) => {
    const stored = [task({ dueDate: '2025-03-31', repeat: daily })];
    const [desktop, phone] = [NOW, NOW + 60_000].map((now) => toggledTask(stored, 'task_1_1', now)!);
    // A phone that doesn't know series sends its round without one; `withoutFinished` must fill it
    // in while the finished round that tells it is still in the list.
    const { series: _, ...round } = phone!.next!;
    let tasks = withoutFinished([...desktop!.tasks, isOld ? round : phone!.next!]);
    // The first tick makes the round of 2 April; the second finds it open in the same series and
    // adds none.
    for (const { next } of [desktop!, phone!]) tasks = toggledTask(tasks, next!.id, NOW + 86_400_000)!.tasks;
    expect(tasks.filter(({ completed }) => !completed).map(({ dueDate }) => dueDate)).toEqual(['2025-04-02']);
  },
);

test('a next round that somebody has changed stays when the tick is taken back', () => {
  const { tasks, next } = toggledTask([task({ repeat: daily })], 'task_1_1', NOW)!;
  // `updatedAt` marks the round as touched, which keeps it from being removed with the tick.
  const moved = tasks.map((entry) => (entry === next ? { ...entry, dueDate: '2025-04-05', updatedAt: NOW } : entry));
  expect(toggledTask(moved, 'task_1_1', NOW + 1)!.tasks.map(({ dueDate }) => dueDate)).toEqual([null, '2025-04-05']);
});

test('missed rounds are made once, and only for days that have come', () => {
  const due = (id: string, dueDate: string | null, text = id): TaskRecord => task({ id, text, dueDate, repeat: daily });
  // The round of a is made for the 31st, and b lies ahead. The one without a day would get today,
  // but an undone "d" stands there already; that one gets 1 April.
  const tasks = [due('a', '2025-03-30'), due('b', '2025-04-02'), due('c', null, 'd'), due('d', '2025-03-31')];
  const missed = missedRounds(tasks, NOW);
  expect(missed.map(({ text, dueDate }) => [text, dueDate])).toEqual([
    ['a', '2025-03-31'],
    ['d', '2025-04-01'],
  ]);
});
