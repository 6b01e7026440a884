import {
  addDays,
  daysBetween,
  isDay,
  localDateStr,
  localTimeStr,
  parseDay,
  tsToLocalDate,
} from '../../../base/data/shared/dates';
import { type Random, timedId } from '../../../base/data/shared/ids';
import { compareText } from '../../../base/data/shared/text';
import type { Day, Ms, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';

/** Sorts behind every time of the day. */
export const UNTIMED = '99:99';

type NewTask = Pick<TaskRecord, 'text' | 'period'> &
  Partial<Pick<TaskRecord, 'dueDate' | 'time' | 'priority' | 'repeat' | 'source'>>;

/** A time without a day means the next time that the clock shows it. */
export function withDay<T extends Pick<TaskRecord, 'dueDate' | 'time'>>(task: T, now: Ms): T {
  if (!task.time || task.dueDate) return task;
  const date = new Date(now);
  return { ...task, dueDate: localDateStr(task.time > localTimeStr(date) ? date : addDays(date, 1)) };
}

/** Adds a task; empty optional fields are stored as null. */
export function addedTask(
  tasks: readonly TaskRecord[],
  { text, period, dueDate, time, priority, repeat, source }: NewTask,
  now: number,
  random?: Random,
): TaskRecord {
  const id = timedId('task_', now, (taken) => tasks.some((task) => task.id === taken), random);
  const task: TaskRecord = {
    id,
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
    ...(repeat && { series: id }),
  };
  return withDay(task, now);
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
  return { ...instance, series: seriesOf(task, tasks) };
}

/** At most. */
const DAYS_OF = { daily: 1, weekly: 7, monthly: 31 };

/** The first round after `from` that doesn't lie before `earliest`. */
function roundAfter(from: Day, repeat: RepeatRule, earliest: Day): Day | null {
  const interval = intervalOf(repeat);
  const passed = Math.floor(daysBetween(from, earliest) / (DAYS_OF[repeat.type] * interval));
  for (let rounds = Math.max(1, passed); ; rounds++) {
    const day = calcNextDueDate(from, { ...repeat, interval: rounds * interval });
    if (!day || day >= earliest) return day;
  }
}

/**
 * The day that a finished task leaves behind: nobody catches up with what a pause has left out, and what is done early
 * isn't asked for again. What repeats by days is done for today, too, once its time has come. Without a readable due day
 * it counts from the tick.
 */
function dayLeftBy({ dueDate, time, repeat, completedAt }: TaskRecord): Day | null {
  if (!repeat || !completedAt) return null;
  const tick = new Date(completedAt);
  const isForToday = repeat.type === 'daily' && (time || '') <= localTimeStr(tick);
  return roundAfter(
    isDay(dueDate) ? dueDate : localDateStr(tick),
    repeat,
    localDateStr(isForToday ? addDays(tick, 1) : tick),
  );
}

/**
 * The day from today on for which an open task stands; of a repeating one that is overdue the next round's. Without a
 * day it repeats from the one on which it was added.
 */
export function comingDay({ completed, dueDate, repeat, createdAt }: TaskRecord, today: Day): Day | null {
  const from = dueDate ?? (repeat && tsToLocalDate(createdAt));
  if (completed || !isDay(from)) return null;
  if (from >= today) return from;
  return repeat && roundAfter(from, repeat, today);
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

const isAlike = (one: TaskRecord, other: TaskRecord): boolean =>
  one.text === other.text &&
  one.period === other.period &&
  (one.time || null) === (other.time || null) &&
  one.repeat?.type === other.repeat?.type &&
  intervalOf(one.repeat) === intervalOf(other.repeat);

/** The finished round after which another was made. Of several it is the one that was ticked just then, else the latest. */
function roundBefore(task: TaskRecord, finished: readonly TaskRecord[]): TaskRecord | undefined {
  const earlier = finished.filter(
    ({ createdAt, dueDate }) => createdAt < task.createdAt && (dueDate ?? '') < (task.dueDate ?? ''),
  );
  return earlier.find(({ completedAt }) => completedAt === task.createdAt) ?? earlier[0];
}

/** Rounds that a phone or an earlier edition has made don't name their series: it is that of the ones before. */
function seriesOf(task: TaskRecord, tasks: readonly TaskRecord[]): string {
  if (task.series) return task.series;
  const finished = tasks
    .filter((other) => other.completed && isAlike(other, task))
    .sort((a, b) => compareText(b.dueDate ?? '', a.dueDate ?? ''));
  const seriesUpTo = (round: TaskRecord): string => {
    const last = round.series ? undefined : roundBefore(round, finished);
    return last ? seriesUpTo(last) : (round.series ?? round.id);
  };
  return seriesUpTo(task);
}

/** What is still to do, when the finished rounds go that tell of the others' series. */
export const withoutFinished = (tasks: readonly TaskRecord[]): TaskRecord[] =>
  tasks
    .filter(({ completed }) => !completed)
    .map((task) => (task.repeat && !task.series ? { ...task, series: seriesOf(task, tasks) } : task));

/** The other rounds of a repeating task that are still to do. Tasks may have the same name without being one. */
function openRounds(tasks: readonly TaskRecord[], old: TaskRecord): TaskRecord[] {
  const series = seriesOf(old, tasks);
  return tasks.filter((task) => task !== old && !task.completed && task.repeat && seriesOf(task, tasks) === series);
}

/** Where two devices have ticked one task, there are two next rounds. Only one of them leaves another behind. */
function ticked(tasks: readonly TaskRecord[], old: TaskRecord, now: number, random?: Random): ToggledTask {
  const task = { ...old, completed: true, completedAt: now, updatedAt: now };
  const nextDay = dayLeftBy(task);
  const isThere = openRounds(tasks, old).some((round) => round.dueDate === nextDay && isAlike(round, old));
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
  const left = laterRounds.find(({ createdAt, updatedAt }) => createdAt === old.completedAt && !updatedAt);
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
export const byTime = (a: TaskRecord, b: TaskRecord): number => compareText(a.time || UNTIMED, b.time || UNTIMED);

export const tasksDueToday = (tasks: readonly TaskRecord[], today: Day): TaskRecord[] =>
  tasks.filter((task) => isTaskDueToday(task, today)).sort(byTime);

export function isTaskDueToday(task: TaskRecord, today: Day = localDateStr()): boolean {
  return !task.completed && task.dueDate === today;
}
