/*
 * Describes the user's tasks for the digest: what is open, what has lapsed, what is coming and
 * what was done. Stored tasks are first sorted into these groups by their due and done days, then
 * worded by shared helpers, and long lists are cut with a count of what is left. The standing
 * summary picks one short list of open tasks and spreads it over headings, while questions about a
 * period or a word go through the full list again. The stored records are not changed, since
 * sorting and new due dates work on copies.
 */
import { addDays, localDateStr } from '../../../../../base/data/shared/dates';
import { compareText } from '../../../../../base/data/shared/text';
import { comingDay } from '../../../../../life/memo/shared/due-days';
import { repeatLabel } from '../../../../../life/memo/shared/task-groups';
import { byTime, dayDone, isTaskOverdue } from '../../../../../life/memo/shared/tasks';
import type { Day, TaskRecord } from '../../../../../shell/store/shared/records';
import { type Area, searchable, within } from '../area';
import { brief, dayText, fullDay, listed } from '../telling';

const NEAR_DAYS = 7;
/** That nothing is planned is told of these days alone. */
const SOON_DAYS = 30;
const SHOWN = 20;
const MANY_OVERDUE = 3;
const SHOWN_LAPSED = 5;
const SHOWN_DONE = 20;
const SHOWN_ROUNDS = 3;
const MAX_TEXT = 60; // characters

const quoted = ({ text }: TaskRecord): string => `「${brief(text, MAX_TEXT)}」`;

/** "「看牙」（15:30 每月 高优先级）". */
function withDetails(task: TaskRecord, ...details: (string | null | false)[]): string {
  const told = [...details, task.time, repeatLabel(task.repeat), task.priority === 'high' && '高优先级'].filter(
    Boolean,
  );
  return quoted(task) + (told.length > 0 ? `（${told.join(' ')}）` : '');
}

/**
 * Gives back a function of one argument, so it can go straight into map. withDetails can't,
 * because its rest parameter would take map's index and array as details.
 */
const dueBy = (today: Day) => (task: TaskRecord) => withDetails(task, task.dueDate && dayText(task.dueDate, today));

/** Neither many overdue tasks nor a full week hide the others: some of what lapsed last, what comes, then the rest. */
function nearest(open: readonly TaskRecord[], today: Day): TaskRecord[] {
  // A task without a coming day gets '~', which stands above the digits in character order and so
  // sorts behind the dated tasks.
  const dayOf = (task: TaskRecord): string => comingDay(task, today) ?? '~';
  // An overdue task that has a round still to come does not count as lapsed and is sorted by that
  // round.
  const hasLapsed = (task: TaskRecord): boolean => isTaskOverdue(task, today) && !comingDay(task, today);
  const lapsed = open.filter(hasLapsed).sort((a, b) => compareText(b.dueDate!, a.dueDate!));
  const coming = open
    .filter((task) => !hasLapsed(task))
    .sort((a, b) => compareText(dayOf(a), dayOf(b)) || byTime(a, b));
  // The caller cuts this list to 20. With 12 lapsed and 30 coming tasks it shows 5 lapsed and 15
  // coming; with 40 lapsed and none coming, the later slice fills the list up to 20.
  return [...lapsed.slice(0, SHOWN_LAPSED), ...coming, ...lapsed.slice(SHOWN_LAPSED)];
}

/** What was done once comes first, then what repeats, with its count. */
function done(tasks: readonly TaskRecord[], today: Day, isDayKnown: boolean): string {
  const byText = new Map<string, TaskRecord[]>();
  for (const task of tasks) {
    const same = byText.get(task.text);
    if (same) same.push(task);
    else byText.set(task.text, [task]);
  }
  // The sort is stable, so texts done equally often keep the order in which they were met. The
  // headline counts tasks but the list counts texts: 背单词 done twice makes 2 条 and one entry.
  const told = [...byText.values()]
    .sort((a, b) => a.length - b.length)
    .map(([first, ...more]) => {
      if (more.length > 0) return `${quoted(first!)} ${more.length + 1} 次`;
      return quoted(first!) + (isDayKnown ? '' : `（${dayText(dayDone(first!), today)}）`);
    });
  return `完成了 ${tasks.length} 条${told.length > 0 ? `：${listed(told, SHOWN_DONE, '种')}` : ''}`;
}

/**
 * With tellsToday set, the digest skips during for a period that is just today, because now
 * already tells what was done and what is due.
 */
export const tasks: Area = {
  title: '任务',
  permission: 'tasks',
  tellsToday: true,
  nudge(records) {
    const overdue = records.list('tasks').filter((task) => !task.completed && isTaskOverdue(task, records.today));
    return overdue.length >= MANY_OVERDUE && '逾期的任务有好几条，可以提议一起重新排一下先后。';
  },

  now(records) {
    const { today, now } = records;
    const all = records.list('tasks');
    if (all.length === 0) return [];
    const open = all.filter(({ completed }) => !completed);
    // The headings below draw on this cut list, but the overdue heading counts all open tasks.
    // With 40 overdue it says 40 and lists 20.
    const shown = nearest(open, today).slice(0, SHOWN);
    const isOverdue = (task: TaskRecord): boolean => isTaskOverdue(task, today);
    // Eight days, today and the seven after it, hence the + 1.
    const week = Array.from({ length: NEAR_DAYS + 1 }, (_, days) => localDateStr(addDays(now, days)));
    // A task without a coming day falls back to '', which is not in week, so it lands among the
    // later or undated ones.
    const isFar = (task: TaskRecord): boolean => !isOverdue(task) && !week.includes(comingDay(task, today) ?? '');
    const line = (title: string, texts: string[]): string => (texts.length > 0 ? `${title}：${texts.join('、')}` : '');
    const left = open.length - shown.length;
    return [
      `没做完的 ${open.length} 条${left > 0 ? `，这里是最近的 ${shown.length} 条` : ''}；今天${done(
        all.filter((task) => dayDone(task) === today),
        today,
        true,
      )}`,
      line(`逾期 ${open.filter(isOverdue).length} 条`, shown.filter(isOverdue).map(dueBy(today))),
      ...week.map((day) =>
        line(
          `${fullDay(day, today)}要做`,
          shown.filter((task) => comingDay(task, today) === day).map((task) => withDetails(task)),
        ),
      ),
      line('更晚或没定日子', shown.filter(isFar).map(dueBy(today))),
    ];
  },

  during(records, period) {
    const { today, now } = records;
    const soon = localDateStr(addDays(now, SOON_DAYS));
    const all = records.list('tasks');
    const finished = all.filter((task) => within(period, dayDone(task)));
    const lapsed = all.filter((task) => !task.completed && within(period, task.dueDate) && isTaskOverdue(task, today));
    // Of what repeats, the open round may lie before these days, and the next ones in them.
    const start = [period.from, today].sort().at(-1)!;
    // Each copy carries its next day from start on as its due date, so the text shows the round
    // that was asked for. A task due 20 June that repeats every 3 months is told as 20 September
    // when September is asked about.
    const due = all
      .map((task) => ({ ...task, dueDate: comingDay(task, start) }))
      .filter(({ dueDate }) => within(period, dueDate));
    // A period that contains today gets both what was done and what is to do. That nothing is
    // planned is said for a start within 30 days: on 18 June, an empty period from 18 July on gets
    // no such line.
    return [
      period.from <= today && `${period.name}${done(finished, today, period.from === period.to)}`,
      lapsed.length > 0 &&
        `${period.name}到期、还没做的 ${lapsed.length} 条：${listed(lapsed.map(dueBy(today)), SHOWN)}`,
      period.to >= today &&
        (due.length > 0 || period.from < soon) &&
        `${period.name}要做的 ${due.length} 条${due.length > 0 ? `：${listed(due.map(period.from === period.to ? (task) => withDetails(task) : dueBy(today)), SHOWN)}` : ''}`,
    ];
  },

  byWords(records) {
    const { today } = records;
    return searchable(
      records.list('tasks'),
      ({ text }) => text,
      (same) => {
        // One text may stand for many tasks. If some are open, those are told with their due days;
        // otherwise the text is told once, with the latest three days it was done.
        const open = same.filter(({ completed }) => !completed);
        const days = same.map(dayDone).filter(Boolean).sort().reverse();
        const rounds = listed(
          days.map((day) => dayText(day, today)),
          SHOWN_ROUNDS,
          '次',
        );
        return [
          `任务${open.length > 0 ? open.map(dueBy(today)).join('、') : quoted(same[0]!)}`,
          open.length > 0 ? '还没做' : '',
          days.length > 0 ? `完成于 ${rounds}` : '',
        ]
          .filter(Boolean)
          .join('，');
      },
    );
  },
};
