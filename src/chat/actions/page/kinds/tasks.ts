import { addDays, localDateStr, tsToLocalDate } from '../../../../base/data/shared/dates';
import { isRecord, type JsonRecord, recordOf } from '../../../../base/data/shared/objects';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import type { RepeatRule, TaskRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { clockOf, dayOf, Refusal, trimmedText } from '../../shared/fields';
import { fewFound, found, MAX_DELETED, meantBy, namedBy } from '../../shared/matching';
import { type ActionKind, reached } from './kind';
import { changed, listOf, without } from './lists';

const WHAT = '这条任务';
const MAX_NAMES = 10;
const PERIODS = { daily: '日', weekly: '周', monthly: '月' };
const PRIORITIES = { high: '·高优先', medium: '·中优先', low: '·低优先' };
const UNITS = { daily: '天', weekly: '周', monthly: '个月' };
/** What can be done with many tasks: days from today, or null to finish them. */
const BATCHES = new Map<unknown, readonly [name: string, days: number | null]>([
  ['move_to_today', ['全部移到今天', 0]],
  ['move_to_tomorrow', ['全部移到明天', 1]],
  ['move_to_next_week', ['全部移到下周', 7]],
  ['mark_all_done', ['全部标记完成', null]],
]);

type NewTask = Pick<TaskRecord, 'text' | 'dueDate' | 'time' | 'priority' | 'repeat'> & { period: keyof typeof PERIODS };

function keyIn<Key extends string>(names: Record<Key, string>, value: unknown): Key | null {
  return (Object.keys(names) as Key[]).find((key) => key === value) ?? null;
}

/** The list to which an action adds, unless an item names its own. */
const periodOf = ({ period }: JsonRecord): NewTask['period'] => keyIn(PERIODS, period) ?? 'daily';

function repeatOf(value: unknown): RepeatRule | null {
  const rule = typeof value === 'string' ? { type: value } : recordOf(value);
  if (!rule.type || rule.type === 'none') return null;
  const type = keyIn(PERIODS, rule.type);
  if (!type) throw new Refusal('只能按天、按周或按月重复');
  return { type, interval: Math.max(1, Math.trunc(Number(rule.interval)) || 1) };
}

function newTask(fields: JsonRecord, now: Date): NewTask {
  return {
    text: trimmedText(fields.text),
    period: periodOf(fields),
    dueDate: dayOf(fields.dueDate, now, null),
    time: clockOf(fields.time),
    priority: keyIn(PRIORITIES, fields.priority),
    repeat: repeatOf(fields.repeat),
  };
}

/** One or a batch, without those that have no text. */
function newTasksOf(action: ChatAction, now: Date): NewTask[] {
  const { batch, tasks, period } = action;
  const items: JsonRecord[] =
    batch && Array.isArray(tasks)
      ? tasks.filter(isRecord).map((item) => ({ ...item, period: item.period ?? period }))
      : [action];
  const named = items.filter(({ text }) => typeof text === 'string' && text.trim());
  if (named.length === 0) throw new Refusal('没说要做什么');
  return named.map((fields) => newTask(fields, now));
}

const nameOf = ({ text, period, priority }: NewTask): string =>
  `${text}（${PERIODS[period]}清单${priority ? PRIORITIES[priority] : ''}）`;

function timeOf({ dueDate, time, repeat }: NewTask): string {
  const rhythm = repeat && `每${repeat.interval > 1 ? ` ${repeat.interval} ` : ''}${UNITS[repeat.type]}重复`;
  return [dueDate, time, rhythm].filter(Boolean).join(' ');
}

const textOfTask = ({ text }: TaskRecord): string => text;

/**
 * Of a repeating task's rounds the one that is due, then the one that was done today already: whoever tells of it doesn't
 * mean the next one.
 */
function taskToComplete(action: ChatAction, now: Date): TaskRecord {
  const matches = found(namedBy(action, 'text', listOf('tasks'), textOfTask), WHAT);
  const today = localDateStr(now);
  const isDoneToday = ({ repeat, completedAt }: TaskRecord): boolean =>
    !!repeat && !!completedAt && tsToLocalDate(completedAt) === today;
  return (
    matches.find(({ completed, dueDate }) => !completed && (dueDate || today) <= today) ??
    matches.find(isDoneToday) ??
    matches.find(({ completed }) => !completed) ??
    matches[0]!
  );
}

/** The finished rounds of a repeating task don't make it too many: then those to do are meant. */
function tasksToDelete(action: ChatAction): TaskRecord[] {
  const tasks = meantBy(action, 'text', listOf('tasks'), textOfTask);
  const open = tasks.filter(({ completed }) => !completed);
  return tasks.length > MAX_DELETED && open.length > 0 ? open : tasks;
}

/** The unfinished ones: those of a list of ids, or all but the rounds of repeating tasks that are yet to come. */
function tasksOfBatch({ task_ids }: ChatAction, now: Date): TaskRecord[] {
  const open = listOf('tasks').filter(({ completed }) => !completed);
  const ids = task_ids ?? [];
  if (!Array.isArray(ids)) throw new Refusal('没说清楚是哪几条任务');
  if (ids.length > 0) return open.filter(({ id }) => ids.includes(id));
  const today = localDateStr(now);
  return open.filter(({ repeat, dueDate }) => !repeat || (dueDate || today) <= today);
}

function finish({ id, completed }: TaskRecord): void {
  if (!completed && !modules.toggleTask?.(id)) throw new Refusal('任务没有勾上');
}

export const taskKinds = {
  add_task: {
    label: '新建任务',
    fields:
      'text、period（"daily"、"weekly"、"monthly"）、priority（"high"、"medium"、"low"，选填）、repeat（选填，如 {"type":"weekly","interval":1}，type 可选 daily、weekly、monthly，interval 是每隔几个周期）、dueDate（YYYY-MM-DD，选填）、time（HH:MM，选填）。一次加好几个，写成一个操作：{"type":"add_task","batch":true,"tasks":[{"text":"…","priority":"high","dueDate":"YYYY-MM-DD"}]}',
    plan(action, now) {
      const tasks = newTasksOf(action, now);
      const [first] = tasks as [NewTask];
      return {
        line: action.batch ? `批量创建 ${tasks.length} 个任务` : nameOf(first),
        details: action.batch ? tasks.map((task) => `${nameOf(task)} ${timeOf(task)}`) : [timeOf(first)],
        act() {
          const added = tasks.filter(({ text, period, dueDate, time, priority, repeat }) =>
            modules.addTask?.(text, period, dueDate, time, priority, repeat),
          );
          if (added.length === 0) throw new Refusal('任务没有加上');
          followUp(() => modules.renderTaskList?.(periodOf(action)));
        },
      };
    },
  },
  complete_task: {
    label: '完成任务',
    fields: 'text（任务文字里的关键词）',
    plan(action, now) {
      const task = taskToComplete(action, now);
      return { line: `${task.completed ? '已经完成了' : '完成'}「${task.text}」`, act: () => finish(task) };
    },
  },
  delete_task: {
    label: '删除任务',
    fields: 'id（优先）或 text（至少 2 个字的关键词，最多删 5 条）',
    plan(action) {
      const tasks = fewFound(tasksToDelete(action), WHAT);
      return {
        ...reached(tasks.map(textOfTask), trimmedText(action.text), (name) => `「${name}」`),
        act: () => void keep({ tasks: without('tasks', tasks) }),
      };
    },
  },
  batch_move_tasks: {
    label: '批量任务操作',
    fields:
      'action（"move_to_today"、"move_to_tomorrow"、"move_to_next_week"、"mark_all_done"）、task_ids（数组；空数组表示所有未完成的任务）',
    plan(action, now) {
      const [name, days] = BATCHES.get(action.action) ?? [];
      if (!name) throw new Refusal('没有这种批量操作');
      const tasks = tasksOfBatch(action, now);
      const names = tasks.slice(0, MAX_NAMES).map(textOfTask).join('、');
      return {
        line: `批量操作 · ${name}（${tasks.length} 条）`,
        details: [tasks.length > MAX_NAMES ? `${names} 等` : names],
        act() {
          if (typeof days !== 'number') tasks.forEach(finish);
          else void keep({ tasks: changed('tasks', tasks, { dueDate: localDateStr(addDays(now, days)) }) });
          followUp(() => modules.renderTaskList?.('daily'));
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
