import { addDays, isDay, localDateStr, parseDay, tsToLocalDate } from '../../../base/data/shared/dates';
import { type Random, timedId } from '../../../base/data/shared/ids';
import { compareText } from '../../../base/data/shared/text';
import type { Day, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';

/** Sorts behind every time of the day. */
export const UNTIMED = '99:99';

type NewTask = Pick<TaskRecord, 'text' | 'period'> &
  Partial<Pick<TaskRecord, 'dueDate' | 'time' | 'priority' | 'repeat' | 'source'>>;

/** Adds a task; empty optional fields are stored as null. */
export function addedTask(
  tasks: readonly TaskRecord[],
  { text, period, dueDate, time, priority, repeat, source }: NewTask,
  now: number,
  random?: Random,
): TaskRecord {
  return {
    id: timedId('task_', now, (id) => tasks.some((task) => task.id === id), random),
    text,
    completed: false,
    period,
    dueDate: dueDate || null,
    time: time || null,
    createdAt: now,
    completedAt: null,
    priority: priority || null,
    repeat: repeat || null,
    source: source || null,
  };
}

function monthsLater(date: Date, months: number, day: number): Date {
  const lastDay = new Date(date.getFullYear(), date.getMonth() + months + 1, 0).getDate();
  return new Date(date.getFullYear(), date.getMonth() + months, Math.min(day, lastDay));
}

/** The day of the month that a monthly task is meant for: on the last one of a short month it may be a later one. */
function dayMeant(due: Date, { day = 0 }: RepeatRule): number {
  const isLast = addDays(due, 1).getDate() === 1;
  return Math.max(due.getDate(), isLast ? day : 0);
}

/** At least 1. Synced and imported rules may hold an interval that is none. */
export function intervalOf(repeat: RepeatRule | null): number {
  return Math.max(1, Math.trunc(Number(repeat?.interval)) || 1);
}

function nextDate(from: Date, repeat: RepeatRule): Date | null {
  const interval = intervalOf(repeat);
  switch (repeat.type) {
    case 'daily':
      return addDays(from, interval);
    case 'weekly':
      return addDays(from, 7 * interval);
    case 'monthly':
      return monthsLater(from, interval, dayMeant(from, repeat));
    default:
      return null;
  }
}

/**
 * The due day after `dueDate`; null without a readable day or a known rule, and after the last day that the calendar
 * has. The 31st falls back to a month's last day.
 */
export function calcNextDueDate(dueDate: Day | null, repeat: RepeatRule | null): Day | null {
  const from = parseDay(dueDate);
  const next = from && repeat && nextDate(from, repeat);
  const day = next && localDateStr(next);
  return isDay(day) ? day : null;
}

/** Another instance of a repeating task, due on `dueDate`. */
function instanceOf(task: TaskRecord, dueDate: Day, tasks: readonly TaskRecord[], now: number, random?: Random) {
  const { type, interval } = task.repeat!;
  const day = dayMeant(parseDay(task.dueDate) ?? new Date(now), task.repeat!);
  const isCut = type === 'monthly' && day > parseDay(dueDate)!.getDate();
  const repeat = { type, interval, ...(isCut && { day }) };
  const { source: _, ...instance } = addedTask(tasks, { ...task, dueDate, repeat }, now, random);
  return instance;
}

/**
 * The first round after the task's own day that doesn't lie before today: nobody catches up with what a pause has left
 * out, and what is done early isn't asked for again. Without a readable due day it counts from today.
 */
function nextRound({ dueDate, repeat }: TaskRecord, today: Day): Day | null {
  if (!repeat) return null;
  const from = isDay(dueDate) ? dueDate : today;
  for (let rounds = 1; ; rounds++) {
    const day = calcNextDueDate(from, { ...repeat, interval: rounds * intervalOf(repeat) });
    if (!day || day >= today) return day;
  }
}

export interface ToggledTask {
  tasks: TaskRecord[];
  task: TaskRecord;
  /** What a finished repeating task leaves behind. */
  next: TaskRecord | null;
}

/** The one way to finish a task, and to take that back. */
export function toggledTask(
  tasks: readonly TaskRecord[],
  id: string,
  now: number,
  random?: Random,
): ToggledTask | null {
  const task = tasks.find((entry) => entry.id === id);
  if (!task) return null;
  return task.completed ? unticked(tasks, task, now) : ticked(tasks, task, now, random);
}

/** The rounds of a repeating task that are still to do. */
const openRounds = (tasks: readonly TaskRecord[], { repeat, text, period }: TaskRecord): TaskRecord[] =>
  tasks.filter((task) => repeat && !task.completed && task.repeat && task.text === text && task.period === period);

/** Tasks with one name may have their own time of the day, such as the medicine of the morning and that of the evening. */
const isAtTimeOf =
  (other: TaskRecord) =>
  ({ time }: TaskRecord): boolean =>
    (time || null) === (other.time || null);

/** Where two devices have ticked one task, there are two next rounds. Only one of them leaves another behind. */
function ticked(tasks: readonly TaskRecord[], old: TaskRecord, now: number, random?: Random): ToggledTask {
  const task = { ...old, completed: true, completedAt: now, updatedAt: now };
  const nextDay = nextRound(task, localDateStr(new Date(now)));
  const hasSameRule = ({ repeat }: TaskRecord): boolean =>
    repeat?.type === old.repeat?.type && intervalOf(repeat) === intervalOf(old.repeat);
  const isThere = openRounds(tasks, old)
    .filter(isAtTimeOf(old))
    .some((task) => task.dueDate === nextDay && hasSameRule(task));
  const next = nextDay && !isThere ? instanceOf(task, nextDay, tasks, now, random) : null;
  const changed = tasks.map((entry) => (entry === old ? task : entry));
  return { tasks: next ? [...changed, next] : changed, task, next };
}

/**
 * The round that the tick has left behind goes with it, as long as nobody has touched it. A task whose later rounds have
 * gone on without it repeats no more: its next tick would begin them a second time.
 */
function unticked(tasks: readonly TaskRecord[], old: TaskRecord, now: number): ToggledTask {
  const laterRounds = openRounds(tasks, old);
  const left = laterRounds
    .filter(isAtTimeOf(old))
    .find(({ createdAt, updatedAt }) => createdAt === old.completedAt && !updatedAt);
  const repeat = left || laterRounds.length === 0 ? old.repeat : null;
  const task = { ...old, completed: false, completedAt: null, repeat, updatedAt: now };
  const changed = tasks.filter((entry) => entry !== left).map((entry) => (entry === old ? task : entry));
  return { tasks: changed, task, next: null };
}

const periodOf = (task: TaskRecord): string => task.period || 'daily';

/** True when nothing in the list of this task is left to do. */
export function isListDone(tasks: readonly TaskRecord[], task: TaskRecord): boolean {
  return tasks.every((entry) => entry.completed || periodOf(entry) !== periodOf(task));
}

/**
 * The instances that repeating tasks should have had by now, unless an undone one stands there already.
 * Never run by itself: a repeating task that nobody ticks stays one task.
 */
export function missedInstances(tasks: readonly TaskRecord[], now: number, random?: Random): TaskRecord[] {
  const today = localDateStr(new Date(now));
  const made: TaskRecord[] = [];
  for (const task of tasks) {
    if (task.completed || !task.repeat?.type || (task.dueDate && task.dueDate > today)) continue;
    const dueDate = task.dueDate ? calcNextDueDate(task.dueDate, task.repeat) : today;
    const all = [...tasks, ...made];
    const exists = all.some((entry) => !entry.completed && entry.text === task.text && entry.dueDate === dueDate);
    if (dueDate && !exists) made.push(instanceOf(task, dueDate, all, now, random));
  }
  return made;
}

/** "" for one that is open, and for one from before this was stored. */
export const dayDone = ({ completed, completedAt }: TaskRecord): Day | '' =>
  completed && completedAt ? tsToLocalDate(completedAt) : '';

export function isTaskOverdue(task: TaskRecord, today: Day = localDateStr()): boolean {
  return !task.completed && !!task.dueDate && task.dueDate < today;
}

/** The earliest first; what has no time comes last. */
export const tasksDueToday = (tasks: readonly TaskRecord[], today: Day): TaskRecord[] =>
  tasks.filter((task) => isTaskDueToday(task, today)).sort((a, b) => compareText(a.time || UNTIMED, b.time || UNTIMED));

export function isTaskDueToday(task: TaskRecord, today: Day = localDateStr()): boolean {
  return !task.completed && task.dueDate === today;
}
