import { byId, onClick, setPressed } from '../../../base/dom/page/elements';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { isFocusFree } from '../../../shell/ui/page/page-focus';
import { parseHash } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import { showToast } from '../../../shell/ui/page/toast';
import type { TaskStatus } from '../shared/task-groups';
import { periodOf } from '../shared/tasks';
import type { TaskPeriod } from './api';
import { renderItinerary } from './itinerary';
import { bindTaskForm, editTask, forgetTask } from './task-form';
import { drawTasks, revealTask } from './task-list';
import { clearCompletedTasks, deleteTask, getTasks, toggleTask } from './task-records';

type TaskTab = TaskPeriod | 'itinerary';

const DONE_LOOK_MS = 300;
const REDRAW_MS = 600;

let tab: TaskTab = 'daily';
let status: TaskStatus = 'all';
/** Items whose completion is being shown; the list is not rebuilt under them. */
let finishing = 0;

function markChosen(selector: string, isChosen: (data: DOMStringMap) => boolean): void {
  for (const button of document.querySelectorAll<HTMLElement>(selector)) setPressed(button, isChosen(button.dataset));
}

/** Shows a list, and marks the period and the filter that it belongs to. Without a filter the chosen one stays. */
export function renderTaskList(period: string = tab, filter: TaskStatus = status, stagger = true): void {
  const keep = period === tab && filter === status;
  tab = ['weekly', 'monthly', 'itinerary'].includes(period) ? (period as TaskTab) : 'daily';
  status = filter;
  markChosen('.task-tab', (data) => data.period === tab);
  markChosen('#task-filters > .chip', (data) => data.status === status);
  const isItinerary = tab === 'itinerary';
  for (const id of ['task-filters', 'task-list', 'task-list-end']) byId(id)!.hidden = isItinerary;
  byId('itinerary-view')!.hidden = !isItinerary;
  if (isItinerary) renderItinerary(stagger);
  else drawTasks(tab, status, stagger, keep);
}

/** Leads to the list that holds this task; a filter that would hide it gives way. */
function unhideTask(task: TaskRecord): void {
  const { completed, dueDate } = task;
  const isThere = tab === 'itinerary' ? dueDate && !completed : tab === periodOf(task);
  const isHidden = status !== 'all' && (status === 'completed') !== completed;
  if (!isThere || isHidden) renderTaskList(isThere ? tab : periodOf(task), isHidden ? 'all' : status);
}

/** For who looks for it: its place in the list is to be seen. */
export function showTask(id: string): void {
  const task = getTasks().find((entry) => entry.id === id);
  if (!task) return;
  unhideTask(task);
  revealTask(id);
}

/** What was ticked stands among what is to do only until then. */
export function leaveItinerary(): void {
  if (tab === 'itinerary') renderTaskList();
}

/** Follows a change of the data or the day: the list stays where it is. */
function refresh(): void {
  if (finishing === 0) renderTaskList(tab, status, false);
}

/** A ticked item moves to another group and loses the focus: the keyboard goes on with the task that followed it. */
function keepFocus(item: HTMLElement, check: HTMLInputElement, redraw: () => void): void {
  const isFocused = document.activeElement === check;
  const next = item.nextElementSibling?.querySelector<HTMLElement>('.task-check') ?? check;
  redraw();
  if (isFocused && document.activeElement !== check) next.focus();
}

function tick(item: HTMLElement, check: HTMLInputElement): void {
  const completing = check.checked;
  if (completing) {
    finishing++;
    item.classList.add('completing');
    setTimeout(() => item.classList.replace('completing', 'done'), DONE_LOOK_MS);
    setTimeout(() => {
      finishing--;
      item.classList.remove('done');
      keepFocus(item, check, refresh);
    }, REDRAW_MS);
    Motion.completeTask(item, check, null);
  }
  keepFocus(item, check, () => toggleTask(item.dataset.id!) || refresh());
}

/** The task of an item, once the user says so. */
export async function removeTask(item: HTMLElement): Promise<void> {
  if (!(await showConfirm('确定要删除这个任务吗？删除后可在回收站恢复', '删除任务'))) return;
  const items = [...item.parentElement!.querySelectorAll<HTMLElement>('.task-item')];
  const place = items.indexOf(item);
  const next = items[place + 1] ?? items[place - 1];
  const onDone = async (): Promise<void> => {
    // The item has taken the focus along, or the question would give it back to the item.
    if (isFocusFree()) next?.querySelector<HTMLElement>('.task-item-text')?.focus();
    const { answer, kept } = keeping(() => deleteTask(item.dataset.id!));
    if (!answer) {
      refresh();
      showToast('删除失败，请重试', 'error');
    } else if (await kept) {
      forgetTask(item.dataset.id!);
      tellDeleted('任务已移入回收站');
    }
  };
  Motion.flipRemove(item, { siblingSel: '.task-item', onDone: () => void onDone() });
}

async function clearCompleted(): Promise<void> {
  const count = getTasks().filter((task) => task.completed).length;
  if (count === 0) return showToast('没有已完成的任务', 'info');
  const question = `确定要清除 ${count} 个已完成任务吗？\n这些任务将移入回收站，可以恢复。`;
  if (!(await showConfirm(question, '清除已完成任务'))) return;
  const { answer, kept } = keeping(clearCompletedTasks);
  if (!answer.success) showToast(answer.message, 'error');
  else if (await kept) tellDeleted(`已清除 ${answer.count} 个已完成任务`);
}

function onListClick({ target }: MouseEvent): void {
  if (!(target instanceof Element)) return;
  const item = target.closest<HTMLElement>('.task-item');
  if (!item) return;
  if (target instanceof HTMLInputElement) tick(item, target);
  else if (target.closest('.task-delete')) void removeTask(item);
  else if (target.closest('.task-item-text')) void editTask(item.dataset.id!);
}

export function initTaskModule(): void {
  bindTaskForm(() => (tab === 'itinerary' ? 'daily' : tab), unhideTask);
  for (const list of ['task-list', 'itinerary-view']) onClick(list, onListClick);
  onClick('task-clear-btn', () => void clearCompleted());
  for (const button of document.querySelectorAll<HTMLElement>('.task-tab'))
    button.addEventListener('click', () => {
      const { period } = button.dataset;
      // The same address again would bring no visit.
      if (parseHash().thirdModule === period) renderTaskList(period);
      else Router.navigateTo('memo', `task/${period}`);
    });
  for (const chip of document.querySelectorAll<HTMLElement>('#task-filters > .chip'))
    chip.addEventListener('click', () => renderTaskList(tab, chip.dataset.status as TaskStatus));
  Store.on('tasks', refresh);
  // What was due today is overdue the next morning.
  onNewDay(refresh);
}
