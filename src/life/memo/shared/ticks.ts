import { localDateStr } from '../../../base/data/shared/dates';
import type { Random } from '../../../base/data/shared/ids';
import { compareText } from '../../../base/data/shared/text';
import type { Day, TaskRecord } from '../../../shell/store/shared/records';
import { calcNextDueDate, dayLeftBy, intervalOf, ruleOn } from './due-days';
import { addedTask } from './tasks';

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
  const next = nextDay && !isThere ? roundOn(nextDay, task, tasks, now, random) : null;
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

/** Another round of a repeating task. */
function roundOn(
  dueDate: Day,
  task: TaskRecord,
  tasks: readonly TaskRecord[],
  now: number,
  random?: Random,
): TaskRecord {
  const repeat = ruleOn(dueDate, task, now);
  const { source: _, ...round } = addedTask(tasks, { ...task, dueDate, repeat }, now, random);
  return { ...round, series: seriesOf(task, tasks) };
}

/**
 * The rounds that repeating tasks should have had by now, unless an undone one stands there already.
 * Never run by itself: a repeating task that nobody ticks stays one task.
 */
export function missedRounds(tasks: readonly TaskRecord[], now: number, random?: Random): TaskRecord[] {
  const today = localDateStr(new Date(now));
  const made: TaskRecord[] = [];
  for (const task of tasks) {
    if (task.completed || !task.repeat?.type || (task.dueDate && task.dueDate > today)) continue;
    const dueDate = task.dueDate ? calcNextDueDate(task.dueDate, task.repeat) : today;
    const all = [...tasks, ...made];
    const exists = all.some((entry) => !entry.completed && entry.text === task.text && entry.dueDate === dueDate);
    if (dueDate && !exists) made.push(roundOn(dueDate, task, all, now, random));
  }
  return made;
}
