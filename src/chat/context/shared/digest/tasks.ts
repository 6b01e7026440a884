/*
 * Condenses the user's tasks into lines of Chinese text for a chat message, and separately into a
 * one-line remark once enough are overdue. `tasks` counts what was completed in the spans the
 * message speaks of, then hands the open ones to `openTasks`. There `nearest` puts them in order
 * before the list is cut, and the survivors are spread over overdue, the coming days and the rest.
 * Counts in the headings are taken before that cut, so they can exceed what is listed.
 */
import { addDays, localDateStr, monthDay, weekdayOf } from '../../../../base/data/shared/dates';
import { compareText, cutText } from '../../../../base/data/shared/text';
import { comingDay } from '../../../../life/memo/shared/due-days';
import { repeatLabel } from '../../../../life/memo/shared/task-groups';
import { byTime, dayDone, isTaskOverdue } from '../../../../life/memo/shared/tasks';
import type { Day, TaskRecord } from '../../../../shell/store/shared/records';
import { withList } from '../record-texts';
import type { UserRecords } from '../user-records';
import type { UserMessage } from './message';

/** People ask for their day in a thousand ways: what is near goes along with every message. */
const NEAR_DAYS = 7;
const SHOWN = 20;
/** When the message names tasks. */
const SHOWN_IF_NAMED = 40;
const SHOWN_LAPSED = 5;
const SHOWN_URGENT = 5;
const SHOWN_DONE = 30;
const MANY_OVERDUE = 3;
const MAX_TEXT = 80; // characters

export function tasks(records: UserRecords, message: UserMessage): string {
  const all = records.list('tasks');
  const open = all.filter(({ completed }) => !completed);
  const done = message.spans.map(({ name, holds }) => {
    const texts = all.filter((task) => holds(dayDone(task))).map(quoted);
    return withList(`  ${name}完成 ${texts.length} 条`, texts.slice(0, SHOWN_DONE).join('、'));
  });
  const isNamed = message.isAbout('tasks');
  // `done` has one line per span, even for a span in which nothing was completed. So the section
  // vanishes just when there are no open tasks, no spans, and the message isn't about tasks.
  if (open.length + done.length === 0 && !isNamed) return '';
  return [`【任务】未完成 ${open.length} 条`, ...done, ...openTasks(open, records, isNamed)].join('\n');
}

function openTasks(open: readonly TaskRecord[], { today, now }: UserRecords, isNamed: boolean): string[] {
  const lastNear = localDateStr(addDays(now, NEAR_DAYS));
  const isOverdue = (task: TaskRecord): boolean => isTaskOverdue(task, today);
  // '~' sorts behind the digits of a date, so a task without a coming day is far unless overdue.
  // With today 2026-03-07, `lastNear` is 2026-03-14: the 14th is still near, the 15th is far.
  const isFar = (task: TaskRecord): boolean => !isOverdue(task) && (comingDay(task, today) ?? '~') > lastNear;
  const wanted = open.filter((task) => isNamed || !isFar(task) || !task.dueDate);
  const shown = nearest(wanted, today).slice(0, isNamed ? SHOWN_IF_NAMED : SHOWN);
  const ofDay = (day: Day): TaskRecord[] => shown.filter((task) => comingDay(task, today) === day);
  const week = Array.from({ length: NEAR_DAYS + 1 }, (_, days) => addDays(now, days));
  // Taken from `open`, not `shown`, so an urgent task is told even if the cut dropped it. It may
  // therefore appear in two groups.
  const urgent = isNamed ? open.filter(({ priority }) => priority === 'high') : [];
  return [
    line(`逾期（${open.filter(isOverdue).length} 条）`, shown.filter(isOverdue).map(withDate)),
    ...week.map((date, days) => line(dayName(date, days), ofDay(localDateStr(date)).map(withTime))),
    line('高优先级', urgent.slice(0, SHOWN_URGENT).map(quoted)),
    line(`其他（${open.filter(isFar).length} 条）`, shown.filter(isFar).map(withDate)),
  ].flat();
}

/** Neither many overdue tasks nor a full week hide the others: some of what lapsed last, what comes, then the rest. */
function nearest(open: readonly TaskRecord[], today: Day): TaskRecord[] {
  const dayOf = (task: TaskRecord): string => comingDay(task, today) ?? '~';
  const hasLapsed = (task: TaskRecord): boolean => isTaskOverdue(task, today) && !comingDay(task, today);
  const lapsed = open.filter(hasLapsed).sort((a, b) => compareText(b.dueDate!, a.dueDate!));
  const coming = open
    .filter((task) => !hasLapsed(task))
    .sort((a, b) => compareText(dayOf(a), dayOf(b)) || byTime(a, b));
  // With 12 lapsed and 30 coming tasks and room for 20, this gives 5 lapsed and 15 coming. With 12
  // and 4 all 16 fit, the other 7 lapsed at the end.
  return [...lapsed.slice(0, SHOWN_LAPSED), ...coming, ...lapsed.slice(SHOWN_LAPSED)];
}

/**
 * An empty group becomes an empty array, which `flat()` in `openTasks` removes without leaving a
 * blank line.
 */
const line = (title: string, texts: readonly string[]): string[] =>
  texts.length > 0 ? [`  ${title}：${texts.join('、')}`] : [];

/** "今日", "明天 3月8日 周日", "3月9日 周一". */
function dayName(date: Date, daysAhead: number): string {
  if (daysAhead === 0) return '今日';
  return `${daysAhead === 1 ? '明天 ' : ''}${monthDay(date)} ${weekdayOf(date)}`;
}

const quoted = ({ text }: TaskRecord): string => `「${cutText(text, MAX_TEXT, '…')}」`;

const detailed = (task: TaskRecord, details: readonly (string | null)[]): string => {
  const told = details.filter(Boolean).join(' ');
  return quoted(task) + (told && `（${told}）`);
};

const withTime = (task: TaskRecord): string => detailed(task, [task.time, repeatLabel(task.repeat)]);

const withDate = (task: TaskRecord): string =>
  detailed(task, [task.dueDate && `截止${task.dueDate}`, task.time, repeatLabel(task.repeat)]);

export function overdueInsight(records: UserRecords): string {
  const count = records.list('tasks').filter((task) => isTaskOverdue(task, records.today)).length;
  return count >= MANY_OVERDUE ? `⚡ 洞察：用户有 ${count} 条逾期任务` : '';
}
