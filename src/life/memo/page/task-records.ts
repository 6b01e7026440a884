/*
 * Reads and changes the stored task list, always as a whole: a change loads the list, builds a new
 * one and hands it to `keep`, or to `discard` when tasks go into the recycle bin. Adding,
 * changing, ticking, deleting and clearing run inside `attempt`, and a missing result becomes
 * null, false or a failure message. They answer without waiting for the write. What a tick or a
 * deletion means for other features is therefore passed along as a callback, and a tick also
 * leaves a step for undoing it.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { localDateStr } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { rememberChange } from '../../../shell/recycle/page/restore-latest';
import { type Discarded, discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Clock, Day, Ms, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';
import { addedTask, isListDone, periodOf, withDay } from '../shared/tasks';
import { missedRounds, type ToggledTask, toggledTask, withoutFinished } from '../shared/ticks';
import type { TaskPeriod } from './api';

/**
 * Milliseconds between the tick sound of a task and the chord for a finished list.
 */
const CHORD_DELAY_MS = 350;
/**
 * The daily list has no entry: `celebrate` falls back to 今日 for it, as for any period that isn't
 * named here.
 */
const LIST_NAMES = new Map([
  ['weekly', '本周'],
  ['monthly', '本月'],
]);

/**
 * A list that was never stored reads as empty, so callers can search and spread it without a
 * check.
 */
const allTasks = (): TaskRecord[] => Store.load('tasks') ?? [];

/** Newest first. */
export function getTasks(period?: string): TaskRecord[] {
  // `filter` makes a new array even without a period, so the sorting below doesn't reorder the
  // array that the store gave out.
  const tasks = allTasks().filter((task) => !period || periodOf(task) === period);
  return tasks.sort((a, b) => b.createdAt - a.createdAt);
}

/** Doesn't check the text. Null: it failed. */
export function addTask(
  text: string,
  period: TaskPeriod,
  dueDate?: Day | null,
  time?: Clock | null,
  priority?: TaskRecord['priority'],
  repeat?: RepeatRule | null,
  source?: TaskRecord['source'],
  ownId?: string,
): TaskRecord | null {
  const added = attempt('添加任务', () => {
    const tasks = allTasks();
    const task = addedTask(tasks, { text, period, dueDate, time, priority, repeat, source, ownId }, Date.now());
    // The place at the end carries no meaning for `getTasks`, which sorts by creation time.
    void keep({ tasks: [...tasks, task] });
    return task;
  });
  return added ?? null;
}

export type TaskDetails = Pick<TaskRecord, 'text' | 'dueDate' | 'time' | 'priority' | 'repeat'>;

/** Empty details are null. */
export function changeTask(id: string, details: Partial<TaskDetails>): boolean {
  const isChanged = attempt('修改任务', () => {
    const tasks = allTasks();
    const old = tasks.find((task) => task.id === id);
    if (!old) return false;
    const now = Date.now();
    // `withDay` comes last so that it sees the merged task: a time given to a task without a day
    // needs a day as well. Fields missing from `details` keep their old values.
    const changed = withDay({ ...old, ...details, updatedAt: now }, now);
    // The comparison is by object, so if two tasks shared an id, only the first would change.
    void keep({ tasks: tasks.map((task) => (task === old ? changed : task)) });
    return true;
  });
  return isChanged ?? false;
}

/** False: nothing changed. `at`: when it was done, for who tells of it later. */
export function toggleTask(id: string, at = Date.now()): boolean {
  // An unknown id or a failure ends here, before an undo step is remembered for a change that
  // never happened.
  const toggled = toggle(id, at);
  if (!toggled) return false;
  const { completed, text } = toggled;
  // The undo step holds only while the task exists in the state this tick gave it; otherwise it
  // answers false and changes nothing. It calls `toggle` rather than `toggleTask`, or undoing
  // would itself leave a new step to undo. It also takes the current time, not `at`, because the
  // undoing happens now.
  rememberChange(() => {
    const isStillSo = allTasks().some((task) => task.id === id && task.completed === completed);
    const isBack = isStillSo && !!toggle(id, Date.now());
    if (isBack) showToast(`「${text}」${completed ? '重新放回待办' : '还是算完成'}`, 'info');
    return isBack;
  });
  return true;
}

/** Gives the task as it is now. */
function toggle(id: string, at: Ms): TaskRecord | undefined {
  return attempt('切换任务状态', () => {
    const toggled = toggledTask(allTasks(), id, at);
    // The report is a callback of the write, not a step after it, so sounds, toasts and growth
    // follow a stored tick.
    if (toggled) void keep({ tasks: toggled.tasks }, () => reportToggle(toggled));
    return toggled?.task;
  });
}

/**
 * `next` is there only when the tick brought a new round of a repeating task; its due day is taken
 * for granted.
 */
function reportToggle({ tasks, task, next }: ToggledTask): void {
  if (next) showToast(`已创建下一个重复任务（${dayName(next.dueDate!)}）`);
  if (task.completed) {
    followUp(() => modules.LifeSim?.addEvent('task-complete', task.id, { title: task.text }));
    celebrate(tasks, task);
  } else modules.LifeSim?.removeEvent('task-complete', task.id, localDateStr());
}

function celebrate(tasks: TaskRecord[], task: TaskRecord): void {
  Sfx.tick();
  // The tick sounds for each finished task, the toast and the chord only when the changed list
  // leaves nothing open beside it.
  if (!isListDone(tasks, task)) return;
  showToast(`${LIST_NAMES.get(task.period) ?? '今日'}清单全部完成 🎉`);
  setTimeout(Sfx.chord, CHORD_DELAY_MS);
}

const trashed = (task: TaskRecord): Discarded => ({ type: 'task', item: task, label: task.text });

/** Into the recycle bin. False: nothing changed. */
export function deleteTask(id: string): boolean {
  const isDeleted = attempt('删除任务', () => {
    const tasks = allTasks();
    const task = tasks.find((entry) => entry.id === id);
    if (!task) return false;
    // Takes back the growth of this task whatever the day, whereas unticking removes the event of
    // today only.
    const forgetGrowth = (): void => modules.LifeSim?.invalidateEventsBySource('task-complete', id);
    // The trash entry and the shortened list go into one call, so that the task isn't taken from
    // the list separately from its entry.
    void discard([trashed(task)], { tasks: tasks.filter((entry) => entry !== task) }, forgetGrowth);
    return true;
  });
  return isDeleted ?? false;
}

type Cleared = { success: true; count: number } | { success: false; message: string };

/** Of all periods. */
export function clearCompletedTasks(): Cleared {
  const cleared = attempt('清除已完成任务', (): Cleared => {
    const tasks = allTasks();
    const completed = tasks.filter((task) => task.completed);
    // Nothing is written when no task is done; the caller gets a message to show instead.
    if (completed.length === 0) return { success: false, message: '没有已完成的任务' };
    // `isCleared` sets these apart from deleted tasks: `withCleared` still counts them as done.
    // All go in a single `discard`, and one undo brings them back together.
    const cleared = completed.map(
      (task): Discarded => ({ type: 'task', item: task, label: task.text, isCleared: true }),
    );
    void discard(cleared, { tasks: withoutFinished(tasks) });
    return { success: true, count: completed.length };
  });
  return cleared ?? { success: false, message: '操作失败' };
}

/** Phones, earlier editions and the recycle bin bring tasks that have a time and no day. */
export function giveMissingDays(now: Ms): void {
  const tasks = allTasks();
  // `withDay` has to return the same object when there is nothing to add, since the next line
  // compares by identity to avoid a needless write. Finished tasks stay as they are.
  const dated = tasks.map((task) => (task.completed ? task : withDay(task, now)));
  if (dated.some((task, place) => task !== tasks[place])) void keep({ tasks: dated });
}

export function generateOverdueRecurringTasks(): void {
  attempt('自动生成重复任务', () => {
    const tasks = allTasks();
    const missed = missedRounds(tasks, Date.now());
    // Without missed rounds the store isn't touched; otherwise they are appended and the older
    // tasks stay.
    if (missed.length === 0) return;
    void keep({ tasks: [...tasks, ...missed] });
  });
}
