import { attempt } from '../../../base/data/shared/attempt';
import { localDateStr } from '../../../base/data/shared/dates';
import { followUp, type Modules, modules } from '../../../shell/modules/page/modules';
import { moveAllToTrash } from '../../../shell/recycle/page/trash';
import { Store } from '../../../shell/store/page/store';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';
import { addedTask, isListDone, missedInstances, toggledTask } from '../shared/tasks';

const CHORD_DELAY_MS = 350;
const LIST_NAMES = new Map([
  ['weekly', '本周'],
  ['monthly', '本月'],
]);

const allTasks = (): TaskRecord[] => Store.load('tasks') ?? [];

function saveTasks(tasks: TaskRecord[]): void {
  void Store.save('tasks', tasks);
}

function refreshHome(): void {
  followUp(() => modules.updateWelcomeData?.());
}

export function getTasks(period?: string): TaskRecord[] {
  const tasks = allTasks().filter((task) => !period || task.period === period);
  return tasks.sort((a, b) => b.createdAt - a.createdAt);
}

export const addTask: Modules['addTask'] = (text, period, dueDate, time, priority, repeat, source) =>
  attempt('添加任务', () => {
    const tasks = allTasks();
    const task = addedTask(tasks, { text, period, dueDate, time, priority, repeat, source }, Date.now());
    saveTasks([...tasks, task]);
    refreshHome();
    return task;
  }) ?? null;

/** Empty details are null. */
export function changeTask(
  id: string,
  details: Pick<TaskRecord, 'text' | 'dueDate' | 'time' | 'priority' | 'repeat'>,
): boolean {
  const isChanged = attempt('修改任务', () => {
    const tasks = allTasks();
    if (!tasks.some((task) => task.id === id)) return false;
    saveTasks(tasks.map((task) => (task.id === id ? { ...task, ...details, updatedAt: Date.now() } : task)));
    refreshHome();
    return true;
  });
  return isChanged ?? false;
}

export function toggleTask(id: string): boolean {
  const isToggled = attempt('切换任务状态', () => {
    const toggled = toggledTask(allTasks(), id, Date.now());
    if (!toggled) return false;
    const { tasks, task, next } = toggled;
    saveTasks(tasks);
    if (next) showToast(`已创建下一个重复任务（${next.dueDate}）`);
    if (task.completed) {
      followUp(() => modules.LifeSim?.addEvent('task-complete', id, { title: task.text }));
      celebrate(tasks, task);
    } else followUp(() => modules.LifeSim?.removeEvent('task-complete', id, localDateStr()));
    refreshHome();
    return true;
  });
  return isToggled ?? false;
}

function celebrate(tasks: TaskRecord[], task: TaskRecord): void {
  Sfx.tick();
  if (!isListDone(tasks, task)) return;
  showToast(`${LIST_NAMES.get(task.period) ?? '今日'}清单全部完成 🎉`);
  setTimeout(Sfx.chord, CHORD_DELAY_MS);
}

export function deleteTask(id: string): boolean {
  const isDeleted = attempt('删除任务', () => {
    const tasks = allTasks();
    const task = tasks.find((entry) => entry.id === id);
    if (!task) return false;
    saveTasks(tasks.filter((entry) => entry !== task));
    moveAllToTrash([{ type: 'task', item: task, label: task.text }]);
    followUp(() => modules.LifeSim?.invalidateEventsBySource('task-complete', id));
    refreshHome();
    return true;
  });
  return isDeleted ?? false;
}

type Cleared = ReturnType<Modules['clearCompletedTasks']>;

export function clearCompletedTasks(): Cleared {
  const cleared = attempt('清除已完成任务', (): Cleared => {
    const tasks = allTasks();
    const completed = tasks.filter((task) => task.completed);
    if (completed.length === 0) return { success: false, message: '没有已完成的任务' };
    saveTasks(tasks.filter((task) => !task.completed));
    moveAllToTrash(completed.map((task) => ({ type: 'task', item: task, label: task.text })));
    refreshHome();
    return { success: true, count: completed.length };
  });
  return cleared ?? { success: false, message: '操作失败' };
}

export function generateOverdueRecurringTasks(): void {
  attempt('自动生成重复任务', () => {
    const tasks = allTasks();
    const missed = missedInstances(tasks, Date.now());
    if (missed.length === 0) return;
    saveTasks([...tasks, ...missed]);
    refreshHome();
  });
}
