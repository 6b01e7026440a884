/*
 * Turns an `add_task` action into the tasks to store. `newTasksOf` gathers the items, drops those
 * without text and refuses when none is left, before `newTask` reads the fields. An unknown period
 * or priority falls back instead of refusing.
 */
import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import type { RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import type { ChatAction } from './actions';
import { clockOf, dayOf, Refusal, trimmedText } from './fields';

const PERIODS = ['daily', 'weekly', 'monthly'] as const;
const PRIORITIES = ['high', 'medium', 'low'] as const;

export type NewTask = Pick<TaskRecord, 'text' | 'dueDate' | 'time' | 'priority' | 'repeat'> & {
  period: (typeof PERIODS)[number];
};

function oneOf<T>(values: readonly T[], value: unknown): T | null {
  return values.includes(value as T) ? (value as T) : null;
}

/** The list to which an `add_task` action adds, unless an item names its own. */
export const periodOf = ({ period }: JsonRecord): NewTask['period'] => oneOf(PERIODS, period) ?? 'daily';

function repeatOf(value: unknown): RepeatRule | null {
  const rule = recordOf(value);
  const type = oneOf(PERIODS, rule.type);
  // A type outside PERIODS gives null. An interval that is missing, zero or no number counts as 1,
  // a fraction is cut and a negative one raised: 2.7 gives 2, -3 gives 1.
  return type && { type, interval: Math.max(1, Math.trunc(Number(rule.interval)) || 1) };
}

function newTask(fields: JsonRecord): NewTask {
  return {
    text: trimmedText(fields.text),
    period: periodOf(fields),
    dueDate: dayOf(fields.dueDate, null),
    time: clockOf(fields.time),
    priority: oneOf(PRIORITIES, fields.priority),
    repeat: repeatOf(fields.repeat),
  };
}

/** The tasks of an `add_task` action, one or a batch, without those that have no text. */
export function newTasksOf(action: ChatAction): NewTask[] {
  const { batch, tasks, period } = action;
  // A `batch` whose `tasks` is no list leaves the action itself as the only item. An item's own
  // period wins even when it is unknown, and then reads as daily.
  const items: JsonRecord[] =
    batch && Array.isArray(tasks)
      ? tasks.filter(isRecord).map((item) => ({ ...item, period: item.period ?? period }))
      : [action];
  const named = items.filter(({ text }) => typeof text === 'string' && text.trim());
  if (named.length === 0) throw new Refusal('没说要做什么');
  return named.map(newTask);
}
