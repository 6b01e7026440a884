import { localDateStr } from '../../../base/data/shared/dates';
import { byId, onClick } from '../../../base/dom/page/elements';
import { numericFilter } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { Store } from '../../../shell/store/page/store';
import type { Day, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { Router } from '../../../shell/ui/page/router';
import { showToast } from '../../../shell/ui/page/toast';
import type { TaskStatus } from '../shared/task-groups';
import type { TaskPeriod } from './api';
import { renderItinerary } from './itinerary';
import { drawTasks } from './task-list';
import { addTask, clearCompletedTasks, deleteTask, getTasks, toggleTask } from './task-records';

type TaskTab = TaskPeriod | 'itinerary';

const DONE_LOOK_MS = 300;
const REDRAW_MS = 600;

let tab: TaskTab = 'daily';
let status: TaskStatus = 'all';
/** Items whose completion is being shown; the list is not rebuilt under them. */
let finishing = 0;
let drawnOn: Day = '';

const field = (id: string): HTMLInputElement => byId<HTMLInputElement>(id)!;

function markActive(selector: string, isActive: (data: DOMStringMap) => boolean): void {
  for (const button of document.querySelectorAll<HTMLElement>(selector))
    button.classList.toggle('active', isActive(button.dataset));
}

/** Shows a list, and marks the period and the filter that it belongs to. Without a filter the chosen one stays. */
export function renderTaskList(period: string = tab, filter: TaskStatus = status, stagger = true): void {
  const keep = period === tab && filter === status;
  tab = ['weekly', 'monthly', 'itinerary'].includes(period) ? (period as TaskTab) : 'daily';
  status = filter;
  drawnOn = localDateStr();
  markActive('.task-tab', (data) => data.period === tab);
  markActive('#task-filters > .chip', (data) => data.status === status);
  const isItinerary = tab === 'itinerary';
  for (const id of ['task-filters', 'task-list', 'task-list-end']) byId(id)!.hidden = isItinerary;
  byId('itinerary-view')!.hidden = !isItinerary;
  if (isItinerary) renderItinerary();
  else drawTasks(tab, status, stagger, keep);
}

/** Follows a change of the data: the list stays where it is. */
function refresh(): void {
  if (finishing === 0) renderTaskList(tab, status, false);
}

/** The window may stay open for weeks: what was due today is overdue the next morning. */
function followDay(): void {
  if (drawnOn !== localDateStr()) refresh();
}

function readRepeat(): RepeatRule | null {
  const chosen = field('task-repeat').value;
  if (chosen === 'none') return null;
  if (chosen !== 'custom') return { type: chosen as RepeatRule['type'], interval: 1 };
  const interval = Math.max(1, Number.parseInt(field('task-repeat-interval').value, 10) || 1);
  return { type: field('task-repeat-unit').value as RepeatRule['type'], interval };
}

function showCustomRepeat(): void {
  byId('task-repeat-custom')!.hidden = field('task-repeat').value !== 'custom';
}

function add(): void {
  const text = field('task-text').value.trim();
  if (!text) {
    showToast('请输入任务内容', 'warning');
    return;
  }
  const priority = (field('task-priority').value || null) as TaskRecord['priority'];
  const period = tab === 'itinerary' ? 'daily' : tab;
  const { value: dueDate } = field('task-due-date');
  if (!addTask(text, period, dueDate, field('task-due-time').value, priority, readRepeat())) {
    showToast('添加失败，请重试', 'error');
    return;
  }
  for (const id of ['task-text', 'task-due-date', 'task-due-time', 'task-priority']) field(id).value = '';
  field('task-repeat').value = 'none';
  showCustomRepeat();
  field('task-text').focus();
  showToast('任务已添加');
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
      refresh();
    }, REDRAW_MS);
    Motion.completeTask(item, check, null);
  }
  if (!toggleTask(item.dataset.id!)) refresh();
}

async function remove(item: HTMLElement): Promise<void> {
  if (!(await showConfirm('确定要删除这个任务吗？删除后可在回收站恢复', '删除任务'))) return;
  const onDone = (): void => {
    if (deleteTask(item.dataset.id!)) showToast('任务已移入回收站', 'info');
    else {
      refresh();
      showToast('删除失败，请重试', 'error');
    }
  };
  Motion.flipRemove(item, { siblingSel: '.task-item', onDone });
}

async function clearCompleted(): Promise<void> {
  const count = getTasks().filter((task) => task.completed).length;
  if (count === 0) return showToast('没有已完成的任务', 'info');
  const question = `确定要清除 ${count} 个已完成任务吗？\n这些任务将移入回收站，可以恢复。`;
  if (!(await showConfirm(question, '清除已完成任务'))) return;
  const answer = clearCompletedTasks();
  if (answer.success) showToast(`已清除 ${answer.count} 个已完成任务`);
  else showToast(answer.message, 'error');
}

function onListClick({ target }: MouseEvent): void {
  if (!(target instanceof Element)) return;
  const item = target.closest<HTMLElement>('.task-item');
  if (!item) return;
  if (target instanceof HTMLInputElement) tick(item, target);
  else if (target.closest('.task-delete')) void remove(item);
}

export function initTaskModule(): void {
  onClick('task-add-btn', add);
  onEnter(field('task-text'), add);
  numericFilter(field('task-repeat-interval'), false);
  field('task-repeat').addEventListener('change', showCustomRepeat);
  onClick('task-list', onListClick);
  onClick('task-clear-btn', () => void clearCompleted());
  for (const button of document.querySelectorAll<HTMLElement>('.task-tab'))
    button.addEventListener('click', () => {
      renderTaskList(button.dataset.period);
      Router.navigateTo('memo', `task/${button.dataset.period}`);
    });
  for (const chip of document.querySelectorAll<HTMLElement>('#task-filters > .chip'))
    chip.addEventListener('click', () => renderTaskList(tab, chip.dataset.status as TaskStatus));
  Store.on('tasks', refresh);
  window.addEventListener('focus', followDay);
  renderTaskList();
}
