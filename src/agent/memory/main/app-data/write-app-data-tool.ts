/*
 * Lets the agent add tasks to the user's list or change them. A call is first checked as a whole:
 * dataset, number of items and a readable list. Then its items run one after the other through a
 * single Changes, which works on a copy of the list and sorts them into added, updated and
 * skipped. A bad item is skipped with its reason and doesn't stop the others. If at least one
 * holds, the list is stored once, a line goes to the log and the counts are told.
 */
import { join } from 'node:path';
import { isDay } from '../../../../base/data/shared/dates';
import { errorMessage, isRecord, type JsonRecord, recordOf } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import { appendLineSync } from '../../../../base/files/main/atomic';
import { PERIODS, periodIn, repeatOf } from '../../../../chat/actions/shared/task-fields';
import { addedTask, withDay } from '../../../../life/memo/shared/tasks';
import { toggledTask } from '../../../../life/memo/shared/ticks';
import type { TaskRecord } from '../../../../shell/store/shared/records';
import type { ToolContext } from '../../../tools/main/context';
import { failure, type ToolResult, toolClass } from '../../../tools/main/tool';

/**
 * write and recordWrite name "tasks" themselves, so a second name here would pass the check and
 * still change the task list.
 */
const WRITABLE_DATASETS = ['tasks'];
const MAX_ITEMS_PER_CALL = 20;
const MAX_TEXT_LEN = 200;
const PRIORITY_VALUES = ['high', 'medium', 'low'];
/**
 * 09:05 and 23:59 fit, 9:05 and 24:00 don't.
 */
const TIME_RE = /^(?:[01]\d|2[0-3]):[0-5]\d$/;

/** What an item may say. All else is refused: who is told of success would think that it was done. */
const NEW_FIELDS = ['text', 'dueDate', 'time', 'priority', 'period', 'repeat'];
/** What `repeatOf` reads of a rule. */
const RULE = ['type', 'frequency', 'unit', 'interval'];
/**
 * id must stay first: refusalOfUpdate cuts it off with slice(1) when it tells what can be changed.
 */
const CHANGED_FIELDS = ['id', 'text', 'completed', 'dueDate', 'time', 'priority'];

const DESCRIPTION = `Write the user's data in the Lorwen client. A strict whitelist holds: only the task list (dataset "tasks").
- add_tasks creates to-dos for the user, for example tomorrow's study plan.
- update_tasks edits fields of existing tasks by id: completed, dueDate, time, priority, text.
There is no delete action. Read "tasks" with read_app_data first to see the current tasks. New tasks appear in the user's task list at once.`;

export const WriteAppDataTool = toolClass({
  name: 'write_app_data',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      dataset: { type: 'string', description: 'The dataset: tasks' },
      action: { type: 'string', enum: ['add_tasks', 'update_tasks'], description: 'What to do' },
      items: {
        type: 'array',
        items: { type: 'object' },
        description:
          'add_tasks: [{ text, dueDate?: "YYYY-MM-DD", time?: "HH:MM", priority?: "high" | "medium" | "low", period?: the list, "daily" (default) | "weekly" | "monthly", repeat?: "daily" | "weekly" | "monthly" or { type, interval } }]; update_tasks: [{ id, completed?: true | false, text?, dueDate?, time?, priority? }], where null empties dueDate, time or priority',
      },
    },
    required: ['dataset', 'action', 'items'],
  },
  implementation: ({ dataset, action, items }, context) => write(dataset, action, items, context),
});

type Action = 'add_tasks' | 'update_tasks';

/** What a call does to the list. */
class Changes {
  readonly added: TaskRecord[] = [];
  readonly updated: { id: string; text: string }[] = [];
  readonly skipped: { id?: string; text?: string; reason: string }[] = [];

  /**
   * The list is changed in place and may be replaced by toggledTask, so it has to be read from
   * here after the last item. All items of a call share the one time.
   */
  constructor(
    public tasks: TaskRecord[],
    private readonly now: number,
  ) {}

  add(item: unknown): void {
    const reason = validateTaskFields(item);
    // Falls back to {} for what is no object, so that the skipped entry can still be built.
    const { text, period, dueDate, time, priority, repeat } = (isRecord(item) ? item : {}) as Partial<TaskRecord>;
    if (reason) {
      this.skipped.push({ text: cutText(String(text ?? ''), 40), reason });
      return;
    }
    const rule = { period: period ?? 'daily', repeat: repeatOf(repeat) };
    const fields = { text: text!.trim(), dueDate, time, priority, ...rule, source: 'agent' } as const;
    const task = addedTask(this.tasks, fields, this.now);
    // Items of one call share the same time, so the count of those added so far keeps their ids
    // apart: _0, _1 and so on. Skipped items use up no number.
    task.id += `_${this.added.length}`;
    this.tasks.push(task);
    this.added.push(task);
  }

  /**
   * Changes one task by its id. The reason is settled before anything is touched, so a refused
   * item leaves its task as it was.
   */
  update(item: unknown): void {
    const { id, ...given } = isRecord(item) ? item : {};
    const place = this.tasks.findIndex((task) => task.id === id);
    const fields = meantFields(given);
    // The order matters: fields are looked at once the id is known to exist, and below this check
    // place is a valid index.
    const reason = typeof id !== 'string' || !id ? '缺少 id' : place < 0 ? 'id 不存在' : refusalOfUpdate(fields);
    if (reason) {
      this.skipped.push({ id: String(id ?? ''), reason });
      return;
    }
    // These two don't go in with the others: text is trimmed first, and completed is left to
    // toggledTask.
    const { text, completed, ...others } = fields;
    const before = this.tasks[place]!;
    const said = text === undefined ? {} : { text: String(text).trim() };
    // Its time alone would give it a day again.
    if (others.dueDate === null && before.time) others.time ??= null;
    // Later parts win: what is given lies over what the task had, and fields that weren't named
    // stay.
    const task = withDay({ ...before, ...others, ...said, updatedAt: this.now } as TaskRecord, this.now);
    // Must come before the toggle, which works on this.tasks and would otherwise miss the edits
    // just made.
    this.tasks[place] = task;
    // A toggle turns the state round, so it runs only where the wish differs: completed: true on a
    // finished task changes nothing here. The text "true" counts like the value.
    if (completed !== undefined && (String(completed) === 'true') !== before.completed)
      this.tasks = toggledTask(this.tasks, task.id, this.now)!.tasks;
    this.updated.push({ id: task.id, text: task.text });
  }
}

/** null empties a field. Where it also stands in one that can't be empty, it is written for all that isn't meant. */
function meantFields(given: JsonRecord): JsonRecord {
  // { text: null, completed: true, dueDate: null } shrinks to completed, since the null in text
  // marks all nulls as filler. In { completed: true, dueDate: null } the null stays and empties
  // the day.
  const isFiller = given.text === null || given.completed === null;
  return Object.fromEntries(
    Object.entries(given).filter(([, value]) => value !== undefined && !(isFiller && value === null)),
  );
}

function refusalOfNames(item: JsonRecord, known: readonly string[]): string | null {
  const unknown = Object.keys(item).find((name) => !known.includes(name));
  return unknown === undefined ? null : `没有 ${unknown} 这个字段，可以写的有：${known.join('、')}`;
}

/**
 * Gives the first reason against a new task, or null if it may be added. Length is measured
 * without outer blanks, as add trims the text too.
 */
function validateTaskFields(item: unknown): string | null {
  if (!isRecord(item)) return '条目必须是对象';
  if (typeof item.text !== 'string') return '缺少 text 字段';
  const { length } = item.text.trim();
  if (length === 0) return 'text 不能为空';
  if (length > MAX_TEXT_LEN) return `text 过长（>${MAX_TEXT_LEN} 字）`;
  return refusalOfNames(item, NEW_FIELDS) ?? refusalOfFields(item) ?? refusalOfRhythm(item);
}

function refusalOfRhythm({ period, repeat }: JsonRecord): string | null {
  if (period != null && !periodIn(period)) return `period 只能是 ${Object.keys(PERIODS).join('/')}`;
  // Unknown names count only if they say something: weekdays: [1, 3] is refused, while null, "" or
  // [] under such a name passes.
  const [unknown] = Object.entries(recordOf(repeat)).filter(
    ([name, value]) => !RULE.includes(name) && `${value ?? ''}`,
  );
  if (unknown) return `repeat 里没有 ${unknown[0]}，只有 type 和 interval。每周一和周三要写成两条，各有自己的 dueDate`;
  try {
    // Missing, null and "none" mean no repetition. For the rest repeatOf decides: null means it
    // couldn't read the rule, and what it throws becomes the reason.
    const isRead = repeat == null || repeat === 'none' || repeatOf(repeat) !== null;
    return isRead ? null : 'repeat 要写成 daily/weekly/monthly，或 { type, interval }';
  } catch (error) {
    return `repeat：${errorMessage(error)}`;
  }
}

/**
 * Expects fields that meantFields has cleaned and that no longer hold the id.
 */
function refusalOfUpdate(fields: JsonRecord): string | null {
  const { text, completed } = fields;
  // A missing text counts as length 1, so that it passes the check below.
  const length = text === undefined ? 1 : String(text).trim().length;
  if (length === 0 || length > MAX_TEXT_LEN) return `text 为空或超过 ${MAX_TEXT_LEN} 字`;
  if (completed !== undefined && !/^(?:true|false)$/.test(String(completed))) return 'completed 只能是 true/false';
  // Reached when an item has nothing but its id, or when all else in it was filler.
  if (Object.keys(fields).length === 0) return `没有写要改什么，可以改的有：${CHANGED_FIELDS.slice(1).join('、')}`;
  return refusalOfNames(fields, CHANGED_FIELDS) ?? refusalOfFields(fields);
}

/**
 * Shared by adding and updating. null passes, because an update empties a field with it.
 */
function refusalOfFields({ dueDate, time, priority }: JsonRecord): string | null {
  if (dueDate != null && !isDay(dueDate)) return `dueDate 格式应为 YYYY-MM-DD：${dueDate}`;
  if (time != null && !TIME_RE.test(String(time))) return `time 格式应为 HH:MM：${time}`;
  if (priority != null && !PRIORITY_VALUES.includes(priority as string))
    return `priority 只能是 ${PRIORITY_VALUES.join('/')}`;
  return null;
}

function write(dataset: string, action: Action, items: unknown[], { store, appDataDir, now }: ToolContext): ToolResult {
  const refusal = refusalOfCall(dataset, items) ?? refusalOfList(store);
  if (refusal) return failure(refusal);
  // A copy, since add and update change the array in place: if nothing holds or storing fails, the
  // array read from the store is as before. No list yet counts as an empty one.
  const changes = new Changes([...(store.read('tasks') ?? [])], now().getTime());
  // In the given order, so a second item for the same id builds on the first.
  for (const item of items) changes[action === 'add_tasks' ? 'add' : 'update'](item);
  const { tasks, added, updated, skipped } = changes;
  if (added.length + updated.length === 0) return failure('没有任何一条通过校验，未写入', { data: { skipped } });
  try {
    // Replaces the whole list with one computed from the earlier read. That holds because nothing
    // is awaited in between; with an await, a change made meanwhile would be overwritten.
    store.update('tasks', () => tasks);
  } catch (error) {
    return failure(`写入磁盘失败：${errorMessage(error)}`);
  }
  // Comes after the store has taken the list, so the log has no line for a write that failed.
  recordWrite(appDataDir, action, changes, now());
  return answerOf(changes);
}

function refusalOfCall(dataset: string, items: readonly unknown[]): string | null {
  if (!WRITABLE_DATASETS.includes(dataset))
    return `数据集 "${dataset}" 不可写入。当前白名单：${WRITABLE_DATASETS.join('、')}（其余数据集一律只读）`;
  if (items.length === 0) return 'items 必须是非空数组';
  const isTooMany = items.length > MAX_ITEMS_PER_CALL;
  return isTooMany ? `单次最多 ${MAX_ITEMS_PER_CALL} 条（当前 ${items.length} 条），请分批或精简` : null;
}

/** A damaged list, or what is none, has been set aside: the next one must not hide that from the user. */
function refusalOfList(store: ToolContext['store']): string | null {
  // Stands when the read returns but isLost reports damage; if the read throws, its own message
  // takes this place.
  let reason = '原文件已隔离保留';
  try {
    store.read('tasks');
    if (!store.isLost('tasks')) return null;
  } catch (error) {
    reason = errorMessage(error);
  }
  return `读取现有任务失败（文件损坏？）：${reason}`;
}

function answerOf({ added, updated, skipped }: Changes): ToolResult {
  // Zero counts become false and drop out: 2 added, 0 updated and 1 skipped name just the first
  // and the last.
  const parts = [
    added.length > 0 && `新增 ${added.length} 条待办`,
    updated.length > 0 && `更新 ${updated.length} 条`,
    skipped.length > 0 && `跳过 ${skipped.length} 条（校验未过）`,
  ];
  const done = parts.filter(Boolean).join('，');
  return {
    success: true,
    message: `已写入任务清单：${done}。新任务会立即出现在用户的任务列表里（来源标记为 agent）。`,
    data: {
      added: added.map(({ id, text, dueDate, priority }) => ({ id, text, dueDate, priority })),
      updatedIds: updated.map(({ id }) => id),
      skipped,
    },
  };
}

/** One line for each call, beside the data. */
function recordWrite(appDataDir: string | null, action: Action, { added, updated, skipped }: Changes, now: Date): void {
  const line = {
    ts: now.toISOString(),
    actor: 'agent',
    dataset: 'tasks',
    action,
    added: added.map(({ id, text, dueDate }) => ({ id, text: cutText(text, 60), dueDate })),
    updated: updated.map(({ id }) => id),
    skippedCount: skipped.length,
  };
  // The tasks are already stored, so a failure here is a warning and doesn't turn the answer into
  // an error. Without a folder, join throws and ends up here as well.
  try {
    appendLineSync(join(appDataDir!, 'agent-write-audit.jsonl'), JSON.stringify(line));
  } catch (error) {
    console.warn('[WriteAppData] 审计写入失败:', errorMessage(error));
  }
}
