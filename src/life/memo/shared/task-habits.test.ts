/*
 * Lives through a hundred days of repeating tasks under seeded random ticks and compares the
 * stored list with a plain model of what its user expects. The model finds a habit's next round by
 * walking the calendar day by day, without the repeat code under test. A tick goes to both sides:
 * it replaces the list and moves on the habit's done day and open id. At each clock time the rings
 * are compared before anything is ticked, and the open rounds when the day ends. A second test
 * follows only the series.
 */
import { expect, test } from 'vitest';
import { addDays, localDateStr, parseDay } from '../../../base/data/shared/dates';
import { oneOf, rng } from '../../../base/data/shared/random';
import type { Day, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { tasksComeDue } from './due-tasks';
import { addedTask } from './tasks';
import { toggledTask, withoutFinished } from './ticks';

/**
 * 29 November 2026, as months count from 0. The hundred days reach 8 March, so a monthly round
 * begun on the 30th has to get past 28 February.
 */
const START = new Date(2026, 10, 29);
const DAYS = 100;
const RULES: RepeatRule[] = [
  { type: 'daily', interval: 1 },
  { type: 'daily', interval: 3 },
  { type: 'weekly', interval: 1 },
  { type: 'monthly', interval: 1 },
];

const dayAt = (count: number): Day => localDateStr(addDays(START, count));
const momentOf = (day: Day, time: string): number => Date.parse(`${day}T${time}`);

/** Whether a round that began on `first` falls on a day, as a calendar on the wall says it. */
function falls(first: Day, { type, interval }: RepeatRule, day: Day): boolean {
  const [from, date] = [parseDay(first)!, parseDay(day)!];
  if (type === 'monthly') {
    // Day 0 of the next month is the last of this one: a round of the 30th falls on 28 February,
    // as min(30, 28) is 28.
    const last = new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate();
    return date.getDate() === Math.min(from.getDate(), last);
  }
  // Rounded, because a change of the clocks leaves the span an hour off whole days.
  const days = Math.round((date.getTime() - from.getTime()) / 86_400_000);
  return days % (type === 'weekly' ? 7 * interval : interval) === 0;
}

/** One repeating task as its user sees it: the rounds after `done` are still to do. */
interface Habit {
  text: string;
  time: string | null;
  rule: RepeatRule;
  first: Day;
  done: Day;
  /** Its open round. */
  id: string;
}

function nextOpen({ first, rule, done }: Habit): Day {
  // An empty `done` sorts before every day, so the first day itself can still be open.
  for (let date = parseDay(done > first ? done : first)!; ; date = addDays(date, 1)) {
    const day = localDateStr(date);
    if (day > done && falls(first, rule, day)) return day;
  }
}

/** What a tick at a moment is for, besides the open round itself. */
function doneBy(habit: Habit, today: Day, clock: string): Day {
  // A daily habit of 21:00 that is ticked at 08:30 is done up to yesterday, at 21:30 up to today.
  const isForToday = habit.rule.type === 'daily' && clock >= (habit.time ?? '');
  const past = isForToday ? today : localDateStr(addDays(parseDay(today)!, -1));
  // Ticked ahead of its day, the open round is the later of the two; day strings sort as dates do.
  return [past, nextOpen(habit)].sort().at(-1)!;
}

const named = (tasks: readonly { text: string; time: string | null }[]): string[] =>
  tasks.map(({ text, time }) => `${text} ${time ?? ''}`).sort();

test.each(Array.from({ length: 15 }, (_, seed) => seed))(
  'each round rings once, whatever its user does (%i)',
  (seed) => {
    const random = rng(seed);
    const pick = <T>(from: readonly T[]): T => oneOf(from, random);
    let tasks: TaskRecord[] = [];

    // Some have the same name, time and rhythm, such as three cups of water.
    const habits = Array.from({ length: 3 }, () => {
      const first = dayAt(pick([0, 1, 2, 3]));
      return { text: pick(['喝水', '吃药']), time: pick([null, '08:00', '21:00']), rule: pick(RULES), first, done: '' };
    })
      .flatMap((habit) => Array.from({ length: pick([1, 1, 3]) }, () => habit))
      .map((habit): Habit => {
        const { text, time, rule: repeat, first: dueDate } = habit;
        const task = addedTask(tasks, { text, period: 'daily', time, repeat, dueDate }, START.getTime(), random);
        tasks = [...tasks, task];
        // Cups from the `flatMap` share one object; each needs its own copy, because a tick
        // changes it in place.
        return { ...habit, id: task.id };
      });

    const tick = (habit: Habit, today: Day, clock: string): void => {
      const now = momentOf(today, clock);
      const toggled = toggledTask(tasks, habit.id, now, random)!;
      const isMistake = random() < 0.3;
      // A mistake is taken back a second later and must leave no trace, so the model stays as it
      // is.
      tasks = isMistake ? toggledTask(toggled.tasks, habit.id, now + 1000)!.tasks : toggled.tasks;
      if (!isMistake) Object.assign(habit, { done: doneBy(habit, today, clock), id: toggled.next!.id });
    };

    for (const today of Array.from({ length: DAYS }, (_, count) => dayAt(count))) {
      let since = '00:00';
      for (const clock of ['07:30', '08:30', '12:00', '20:30', '21:30', '23:59']) {
        // A window leaves out its beginning and includes its end, so no time rings twice. Without
        // a time, 09:00 is expected. An overdue habit rings again on each day of its rhythm.
        const due = habits
          .filter(({ time }) => (time ?? '09:00') > since && (time ?? '09:00') <= clock)
          .filter((habit) => today >= nextOpen(habit) && falls(habit.first, habit.rule, today));
        const told = tasksComeDue(tasks, momentOf(today, since), momentOf(today, clock));
        expect(named(told), `${today} ${clock}`).toEqual(named(due));
        since = clock;
        for (const habit of habits) if (random() < 0.15) tick(habit, today, clock);
        if (random() < 0.05) tasks = withoutFinished(tasks);
      }
      const open = tasks.filter(({ completed }) => !completed).map(({ id, dueDate }) => `${id} ${dueDate}`);
      expect(open.sort()).toEqual(habits.map((habit) => `${habit.id} ${nextOpen(habit)}`).sort());
    }
  },
);

test('however rounds are ticked, and unticked weeks later, each of three cups goes on once', () => {
  const random = rng(1);
  const fields = { text: '喝水', period: 'daily', dueDate: dayAt(0), repeat: RULES[0] };
  let tasks: TaskRecord[] = [];
  for (let cup = 0; cup < 3; cup++) tasks.push(addedTask(tasks, fields, START.getTime(), random));
  const cups = tasks.map(({ id }) => id).sort();
  for (let step = 1; step < 1000; step++) {
    tasks = toggledTask(tasks, oneOf(tasks, random).id, START.getTime() + step * 5 * 3_600_000, random)!.tasks;
    if (random() < 0.03) tasks = withoutFinished(tasks);
    // An old round that is unticked after later ones went on loses its repeat, so it doesn't count
    // here.
    const goingOn = tasks.filter(({ completed, repeat }) => !completed && repeat).map(({ series }) => series);
    expect(goingOn.sort()).toEqual(cups);
  }
});
