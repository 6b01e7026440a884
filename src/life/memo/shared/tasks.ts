import { addDays, localDateStr, localTimeStr, tsToLocalDate } from '../../../base/data/shared/dates';
import { type Random, timedId } from '../../../base/data/shared/ids';
import { compareText } from '../../../base/data/shared/text';
import type { Day, Ms, TaskRecord, TrashEntry } from '../../../shell/store/shared/records';

/** Sorts behind every time of the day. */
export const UNTIMED = '99:99';

type NewTask = Pick<TaskRecord, 'text' | 'period'> &
  Partial<Pick<TaskRecord, 'dueDate' | 'time' | 'priority' | 'repeat' | 'source'>> & { ownId?: string };

/** A time without a day means the next time that the clock shows it. */
export function withDay<T extends Pick<TaskRecord, 'dueDate' | 'time'>>(task: T, now: Ms): T {
  if (!task.time || task.dueDate) return task;
  const date = new Date(now);
  return { ...task, dueDate: localDateStr(task.time > localTimeStr(date) ? date : addDays(date, 1)) };
}

/** Adds a task; empty optional fields are stored as null. */
export function addedTask(
  tasks: readonly TaskRecord[],
  { text, period, dueDate, time, priority, repeat, source, ownId }: NewTask,
  now: number,
  random?: Random,
): TaskRecord {
  const id = ownId ?? timedId('task_', now, (taken) => tasks.some((task) => task.id === taken), random);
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

export const periodOf = (task: TaskRecord): string => task.period || 'daily';

/** True when nothing in the list of this task is left to do. */
export function isListDone(tasks: readonly TaskRecord[], task: TaskRecord): boolean {
  return tasks.every((entry) => entry.completed || periodOf(entry) !== periodOf(task));
}

/** "" for one that is open, and for one from before this was stored. */
export const dayDone = ({ completed, completedAt }: TaskRecord): Day | '' =>
  completed && completedAt ? tsToLocalDate(completedAt) : '';

/** Whoever clears the finished ones away has done them all the same. */
export const withCleared = (tasks: readonly TaskRecord[], trash: readonly TrashEntry[]): TaskRecord[] => [
  ...tasks,
  ...trash.flatMap((entry) => (entry.type === 'task' && entry.isCleared ? entry.item : [])),
];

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
