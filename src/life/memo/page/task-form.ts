/*
 * Runs the one form that both adds and edits tasks. A RecordForm holds the state: with an id it
 * edits that task, without one it takes a new task. Values travel as plain texts between the
 * fields and the form, and are turned into task details only on saving. An edit hands on just the
 * details whose fields were changed, so that changes made elsewhere meanwhile survive.
 */
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import type { RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { intervalOf } from '../shared/due-days';
import type { TaskPeriod } from './api';
import { addTask, changeTask, getTasks, type TaskDetails } from './task-records';

const FIELDS = ['text', 'due-date', 'due-time', 'priority', 'repeat', 'repeat-interval', 'repeat-unit'] as const;
type Texts = Record<(typeof FIELDS)[number], string>;

const field = (name: (typeof FIELDS)[number]): HTMLInputElement => byId<HTMLInputElement>(`task-${name}`)!;

/**
 * Spreads a rule over three fields. An interval of 1 needs only the first: a daily rule gives
 * 'daily', '1', 'daily'. An interval of 3 gives 'custom', '3', 'daily', and no rule gives 'none'
 * with the same defaults for the other two.
 */
function showRepeat(rule: RepeatRule | null): Pick<Texts, 'repeat' | 'repeat-interval' | 'repeat-unit'> {
  const interval = intervalOf(rule);
  const isPlain = !rule || interval <= 1;
  return {
    repeat: isPlain ? (rule?.type ?? 'none') : 'custom',
    'repeat-interval': isPlain ? '1' : String(interval),
    'repeat-unit': isPlain ? 'daily' : rule.type,
  };
}

/**
 * The way back from showRepeat. Interval and unit count only under 'custom'; an interval that is
 * empty or no number becomes 1.
 */
function readRepeat({ repeat, 'repeat-interval': interval, 'repeat-unit': unit }: Texts): RepeatRule | null {
  if (repeat === 'none') return null;
  if (repeat !== 'custom') return { type: repeat as RepeatRule['type'], interval: 1 };
  return { type: unit as RepeatRule['type'], interval: Number(interval) || 1 };
}

function showCustomRepeat(): void {
  byId('task-repeat-custom')!.hidden = field('repeat').value !== 'custom';
}

const form = new RecordForm<TaskRecord, Texts>({
  id: 'task-form',
  keys: ['tasks'],
  type: 'task',
  // Looked up by id each time, as the stored task may have been replaced since the form was
  // opened.
  find: (id) => getTasks().find((task) => task.id === id),
  texts: { text: 'line' },
  first: () => field('text'),
  // An empty id means a new task: the button then says add, and there is no editing to cancel.
  shown(id) {
    setText('task-add-btn', id ? '保存' : '添加');
    byId('task-cancel-btn')!.hidden = !id;
    showCustomRepeat();
  },
  // The fields know only texts, so null becomes an empty one here, and detailsOf turns it back
  // into null.
  show: (task) => ({
    text: task?.text ?? '',
    'due-date': task?.dueDate ?? '',
    'due-time': task?.time ?? '',
    priority: task?.priority ?? '',
    ...showRepeat(task?.repeat ?? null),
  }),
  ...plainFields(FIELDS, field),
});

export const editTask = (id: string): Promise<boolean> => form.open(id);

/** After its deletion by the user. */
export const forgetTask = (id: string): void => form.letGo(id);

/** For Escape. false: there is none to be seen. */
export function leaveEditedTask(): boolean {
  // offsetParent is null while the button or something around it is not displayed. Escape
  // therefore doesn't end an edit that is out of sight on another tab.
  const isSeen = byId('task-cancel-btn')!.offsetParent !== null;
  if (isSeen) void form.open('');
  return isSeen;
}

const detailsOf = (texts: Texts): TaskDetails => ({
  text: texts.text.trim(),
  dueDate: texts['due-date'] || null,
  time: texts['due-time'] || null,
  priority: (texts.priority || null) as TaskRecord['priority'],
  repeat: readRepeat(texts),
});

/** Which detail each field belongs to. */
const DETAILS: Record<keyof Texts, keyof TaskDetails> = {
  text: 'text',
  'due-date': 'dueDate',
  'due-time': 'time',
  priority: 'priority',
  repeat: 'repeat',
  'repeat-interval': 'repeat',
  'repeat-unit': 'repeat',
};

/**
 * The three repeat fields lead to the same detail, so changing two of them gives the same pair
 * twice, and fromEntries merges them. The rule is built from all current values: changing only the
 * interval still stores the complete rule.
 */
function change({ id, values, changes }: Edit<TaskRecord, Texts>): boolean {
  const details = detailsOf(values);
  const changed = (Object.keys(changes) as (keyof Texts)[]).map((name) => [DETAILS[name], details[DETAILS[name]]]);
  const isStored = changeTask(id, Object.fromEntries(changed));
  if (!isStored) showToast('修改失败，请重试', 'error');
  return isStored;
}

/** New tasks go into the list of `period`; `onAdded` hears of each. */
export function bindTaskForm(period: () => TaskPeriod, onAdded: (task: TaskRecord) => void): void {
  const add = ({ values }: Edit<TaskRecord, Texts>): boolean => {
    const { text, dueDate, time, priority, repeat } = detailsOf(values);
    // The period is asked for at this moment, so the task goes into the list chosen now and not
    // the one chosen when the form was bound.
    const task = addTask(text, period(), dueDate, time, priority, repeat);
    if (task) onAdded(task);
    else showToast('添加失败，请重试', 'error');
    // Tells the form whether the task was stored; addTask gives null when it wasn't.
    return task !== null;
  };
  const submit = async (): Promise<void> => {
    if (focusEmpty(field('text'))) return showToast('请输入任务内容', 'warning');
    await (form.id ? form.save(change, '任务已更新') : form.save(add, '任务已添加'));
  };
  onClick('task-add-btn', submit);
  onClick('task-cancel-btn', () => void form.open(''));
  for (const name of ['text', 'due-date', 'due-time', 'repeat-interval'] as const)
    onEnter(field(name), () => void submit());
  // Values set by code fire no change event, which is why `shown` calls showCustomRepeat as well.
  field('repeat').addEventListener('change', showCustomRepeat);
  form.begin();
}
