import { addDays, isDay, localDateStr, parseDay } from '../../../base/data/shared/dates';
import { type Random, timedId } from '../../../base/data/shared/ids';
import type { Day, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';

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

function monthsLater(date: Date, months: number): Date {
  const lastDay = new Date(date.getFullYear(), date.getMonth() + months + 1, 0).getDate();
  return new Date(date.getFullYear(), date.getMonth() + months, Math.min(date.getDate(), lastDay));
}

/** Synced and imported rules may hold an interval that is no number. */
export function intervalOf(repeat: RepeatRule | null): number {
  return Math.trunc(Number(repeat?.interval)) || 1;
}

function nextDate(from: Date, repeat: RepeatRule): Date | null {
  const interval = intervalOf(repeat);
  switch (repeat.type) {
    case 'daily':
      return addDays(from, interval);
    case 'weekly':
      return addDays(from, 7 * interval);
    case 'monthly':
      return monthsLater(from, interval);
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
  const { source: _, ...instance } = addedTask(tasks, { ...task, dueDate, repeat: { type, interval } }, now, random);
  return instance;
}

export interface ToggledTask {
  tasks: TaskRecord[];
  task: TaskRecord;
  /** What a finished repeating task leaves behind; without a due day the next one counts from today. */
  next: TaskRecord | null;
}

export function toggledTask(
  tasks: readonly TaskRecord[],
  id: string,
  now: number,
  random?: Random,
): ToggledTask | null {
  const old = tasks.find((task) => task.id === id);
  if (!old) return null;
  const completed = !old.completed;
  const task = { ...old, completed, completedAt: completed ? now : null, updatedAt: now };
  const nextDay = completed && calcNextDueDate(task.dueDate || localDateStr(new Date(now)), task.repeat);
  const next = nextDay ? instanceOf(task, nextDay, tasks, now, random) : null;
  const changed = tasks.map((entry) => (entry === old ? task : entry));
  return { tasks: next ? [...changed, next] : changed, task, next };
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

export function isTaskOverdue(task: TaskRecord, today: Day = localDateStr()): boolean {
  return !task.completed && !!task.dueDate && task.dueDate < today;
}

export function isTaskDueToday(task: TaskRecord, today: Day = localDateStr()): boolean {
  return !task.completed && task.dueDate === today;
}
