import { changesSince } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import { clearedWhen, focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { holdsUnread, numberOf } from '../../../base/dom/page/read-fields';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { showToast } from '../../../shell/ui/page/toast';
import { intervalOf } from '../shared/due-days';
import type { TaskPeriod } from './api';
import { addTask, changeTask, getTasks, type TaskDetails } from './task-records';

/** The task that the form changes; null: it adds a new one. */
let edited: string | null = null;
let filledWith: TaskDetails;

const FIELDS = ['text', 'due-date', 'due-time', 'priority', 'repeat', 'repeat-interval', 'repeat-unit'];
const field = (name: string): HTMLInputElement => byId<HTMLInputElement>(`task-${name}`)!;

function readRepeat(): RepeatRule | null {
  const chosen = field('repeat').value;
  if (chosen === 'none') return null;
  if (chosen !== 'custom') return { type: chosen as RepeatRule['type'], interval: 1 };
  return { type: field('repeat-unit').value as RepeatRule['type'], interval: numberOf(field('repeat-interval')) ?? 1 };
}

const readForm = (): TaskDetails => ({
  text: field('text').value.trim(),
  dueDate: field('due-date').value || null,
  time: field('due-time').value || null,
  priority: (field('priority').value || null) as TaskRecord['priority'],
  repeat: readRepeat(),
});

function showRepeat(rule: RepeatRule | null): void {
  const interval = intervalOf(rule);
  if (rule && interval > 1) {
    field('repeat-interval').value = String(interval);
    field('repeat-unit').value = rule.type;
  }
  field('repeat').value = interval > 1 ? 'custom' : (rule?.type ?? 'none');
}

function showCustomRepeat(): void {
  byId('task-repeat-custom')!.hidden = field('repeat').value !== 'custom';
}

function showEdited(id: string | null): void {
  edited = id;
  byId('task-add-btn')!.textContent = id ? '保存' : '添加';
  byId('task-cancel-btn')!.hidden = !id;
  showCustomRepeat();
}

/** Null empties the form for a new task. */
function show(task: TaskRecord | null): void {
  field('text').value = task?.text ?? '';
  field('due-date').value = task?.dueDate ?? '';
  field('due-time').value = task?.time ?? '';
  field('priority').value = task?.priority ?? '';
  showRepeat(task?.repeat ?? null);
  filledWith = readForm();
  showEdited(task?.id ?? null);
  field('text').focus();
}

/** What was typed for a task that has been deleted meanwhile can still be added as a new one. */
function followDeletion(): void {
  if (edited && !getTasks().some(({ id }) => id === edited)) showEdited(null);
}

export function editTask(id: string): void {
  const task = getTasks().find((entry) => entry.id === id);
  if (task) show(task);
}

/** For Escape. false: there is none to be seen. */
export function leaveEditedTask(): boolean {
  const isSeen = byId('task-cancel-btn')!.offsetParent !== null;
  if (isSeen) show(null);
  return isSeen;
}

async function submit(period: TaskPeriod): Promise<void> {
  if (focusEmpty(field('text'))) {
    showToast('请输入任务内容', 'warning');
    return;
  }
  if (holdsUnread(...FIELDS.map(field))) return;
  const details = readForm();
  const { text, dueDate, time, priority, repeat } = details;
  const id = edited;
  const { answer, kept } = keeping(() =>
    id ? changeTask(id, changesSince(filledWith, details)) : addTask(text, period, dueDate, time, priority, repeat),
  );
  if (!answer) {
    showToast(id ? '修改失败，这个任务已经不在了' : '添加失败，请重试', 'error');
    return;
  }
  if (await clearedWhen(kept, FIELDS.map(field), () => show(null))) showToast(id ? '任务已更新' : '任务已添加');
  else showEdited(id);
}

/** New tasks go into the list of `period`. */
export function bindTaskForm(period: () => TaskPeriod): void {
  onClick('task-add-btn', () => submit(period()));
  onClick('task-cancel-btn', () => show(null));
  for (const name of ['text', 'due-date', 'due-time', 'repeat-interval'])
    onEnter(field(name), () => void submit(period()));
  field('repeat').addEventListener('change', showCustomRepeat);
  Store.on('tasks', followDeletion);
}
