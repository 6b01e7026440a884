import { addDays, isDay, localDateStr, tsToLocalDate } from '../../../base/data/shared/dates';
import { dayText } from '../../../base/data/shared/day-names';
import { compareText } from '../../../base/data/shared/text';
import type { Day, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { intervalOf } from './due-days';
import { UNTIMED } from './tasks';

export type TaskStatus = 'all' | 'active' | 'completed';

interface TaskGroup {
  title: string;
  tasks: TaskRecord[];
}

const PRIORITY_ORDER = new Map([
  ['high', 0],
  ['medium', 1],
  ['low', 2],
]);
const rank = (task: TaskRecord): number => PRIORITY_ORDER.get(task.priority ?? '') ?? 3;

function dayTitle(day: Day | '', now: Date): string {
  if (!isDay(day)) return '更早';
  if (day === localDateStr(now)) return '今天';
  if (day === localDateStr(addDays(now, -1))) return '昨天';
  return dayText(day, localDateStr(now));
}

/** What is to be done, by priority, then what was done, latest day first. `tasks` come newest first. */
export function groupTasks(tasks: readonly TaskRecord[], status: TaskStatus, now: Date): TaskGroup[] {
  const undone = tasks.filter((task) => !task.completed).sort((a, b) => rank(a) - rank(b));
  const byDay = new Map<Day, TaskRecord[]>();
  for (const task of tasks) {
    if (!task.completed) continue;
    const day = task.completedAt ? tsToLocalDate(task.completedAt) : '';
    byDay.set(day, byDay.get(day) ?? []);
    byDay.get(day)!.push(task);
  }
  const days = [...byDay.keys()].sort(compareText).reverse();
  const groups = [
    ...(status === 'completed' ? [] : [{ title: '未完成', tasks: undone }]),
    ...(status === 'active' ? [] : days.map((day) => ({ title: dayTitle(day, now), tasks: byDay.get(day)! }))),
  ];
  return groups.filter((group) => group.tasks.length > 0);
}

const UNITS = new Map([
  ['daily', '天'],
  ['weekly', '周'],
  ['monthly', '月'],
]);

/** "每天", "每2周"; empty without a known rule. */
export function repeatLabel(repeat: RepeatRule | null): string {
  const unit = UNITS.get(repeat?.type ?? '');
  const interval = intervalOf(repeat);
  return unit ? `每${interval > 1 ? interval : ''}${unit}` : '';
}

export interface ItineraryGroup {
  title: string;
  parts: TaskGroup[];
}

const PARTS: readonly [title: string, before: string][] = [
  ['上午', '12:00'],
  ['下午', '18:00'],
  ['晚上', UNTIMED],
];

/** First, without a title, what has no time that can be read: below a part of the day it would seem to belong to it. */
function byPartOfDay(tasks: TaskRecord[]): TaskGroup[] {
  const partOf = ({ time }: TaskRecord): string => PARTS.find(([, before]) => (time || UNTIMED) < before)?.[0] ?? '';
  return ['', ...PARTS.map(([title]) => title)]
    .map((title) => ({ title, tasks: tasks.filter((task) => partOf(task) === title) }))
    .filter((part) => part.tasks.length > 0);
}

const OVERDUE = '已过期';

/**
 * The dated tasks that are still to be done, day by day; first what is overdue, of all lists. Those in `staying` keep their
 * place when they are done.
 */
export function itineraryOf(
  tasks: readonly TaskRecord[],
  now: Date,
  staying: ReadonlySet<string> = new Set(),
): ItineraryGroup[] {
  const when = (task: TaskRecord): string => `${task.dueDate} ${task.time || UNTIMED}`;
  const isShown = ({ id, dueDate, completed }: TaskRecord): boolean => !!dueDate && (!completed || staying.has(id));
  const dated = tasks.filter(isShown).sort((a, b) => compareText(when(a), when(b)));
  const today = localDateStr(now);
  const tomorrow = localDateStr(addDays(now, 1));
  const sunday = localDateStr(addDays(now, 7 - now.getDay()));
  const titleOf = ({ dueDate }: TaskRecord): string => {
    if (dueDate! < today) return OVERDUE;
    if (dueDate === today) return '今天';
    if (dueDate === tomorrow) return '明天';
    return dueDate! <= sunday ? '本周内' : '之后';
  };
  return [OVERDUE, '今天', '明天', '本周内', '之后']
    .map((title) => ({ title, tasks: dated.filter((task) => titleOf(task) === title) }))
    .filter(({ tasks }) => tasks.length > 0)
    .map(({ title, tasks }) => ({ title, parts: title === OVERDUE ? [{ title: '', tasks }] : byPartOfDay(tasks) }));
}
