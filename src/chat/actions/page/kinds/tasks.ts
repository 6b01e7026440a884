/*
 * Turns chat actions about tasks into plans. Each plan first finds or builds the tasks it
 * concerns, throwing when the request is unclear or fits none, and returns the lines to show
 * together with an `act` that writes. `act` works on the tasks chosen while planning, so what was
 * shown is what gets changed. Adding and finishing look at the current list again before they
 * write, so a task that is already there or already ticked is passed over and counts as success.
 * What could be read only in part goes on, with a note in `leftOut`.
 */
import { addDays, localDateStr, localTimeStr, tsToLocalDate } from '../../../../base/data/shared/dates';
import { dayText } from '../../../../base/data/shared/day-names';
import { errorMessage, isRecord, type JsonRecord } from '../../../../base/data/shared/objects';
import { calcNextDueDate, comingDay } from '../../../../life/memo/shared/due-days';
import { isTaskOverdue } from '../../../../life/memo/shared/tasks';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import type { Day, TaskRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import {
  CLEAR,
  clockOf,
  dueDayOf,
  keyNamed,
  NotFound,
  newText,
  Refusal,
  textUnder,
  trimmedText,
  Unclear,
} from '../../shared/fields';
import { fewFound, identified, MAX_DELETED, meantBy, namedBy, oneFound, someFound } from '../../shared/matching';
import { forEachDay, PERIODS, type Period, periodIn, repeatOf } from '../../shared/task-fields';
import { type ActionKind, before, type IdOf, type Plan, reached, spoken, targetsOf } from './kind';
import { changed, isMade, listOf, realChanges } from './lists';

const WHAT = '这条任务';
const FIELDS = ['period', 'priority', 'repeat', 'dueDate', 'date', 'time'];
const PRIORITIES = { high: '·高优先', medium: '·中优先', low: '·低优先' };
const UNITS = { daily: '天', weekly: '周', monthly: '个月' };
/** What can be done with many tasks: days from today, or null to finish them. */
const BATCHES = new Map<unknown, readonly [name: string, days: number | null]>([
  ['move_to_today', ['全部移到今天', 0]],
  ['move_to_tomorrow', ['全部移到明天', 1]],
  ['move_to_next_week', ['全部移到下周', 7]],
  ['mark_all_done', ['全部标记完成', null]],
]);

/**
 * `leftOut` holds notes for the card on what couldn't be read; `add` doesn't pass it on to the
 * stored task.
 */
type NewTask = Pick<TaskRecord, 'text' | 'dueDate' | 'time' | 'priority' | 'repeat'> & {
  period: Period;
  leftOut: string[];
};

/** What repeats begins with its next round, once its time of today has passed. */
function firstDay(day: Day | null, time: string | null, repeat: TaskRecord['repeat'], now: Date): Day | null {
  // Times are compared as text, which needs both to be zero-padded HH:MM. A task for today at
  // 08:00, told at 09:30, is over; so is one for this very minute.
  const isOver = repeat && time && day === localDateStr(now) && time <= localTimeStr(now);
  // The interval is set to 1 so that something repeating every 2 weeks begins one week on, not
  // two.
  return isOver ? calcNextDueDate(day, { ...repeat, interval: 1 }) : day;
}

/** The list to which an action adds, unless an item names its own. */
const periodOf = ({ period }: JsonRecord): Period => periodIn(period) ?? 'daily';

function newTask(fields: JsonRecord, now: Date): NewTask {
  const text = textUnder(fields, 'text', FIELDS).trim();
  if (!text) throw new Unclear('没说要做什么');
  // `dueDate` goes before `date`, which is read only where the first is null or undefined.
  const day = fields.dueDate ?? fields.date;
  // Undefined stands for a time that was given but couldn't be understood: the task is still made,
  // without a time, and `leftOut` says so.
  const time = clockOf(fields.time, day);
  const repeat = repeatOf(fields.repeat);
  return {
    text,
    period: periodOf(fields),
    dueDate: firstDay(dueDayOf(day, now), time ?? null, repeat, now),
    time: time ?? null,
    priority: keyNamed(PRIORITIES, fields.priority) ?? null,
    repeat,
    leftOut: time === undefined ? [`「${trimmedText(fields.time)}」没说清是几点，时间先空着`] : [],
  };
}

/** Those that a batch adds, and those that it can't, each with the reason. */
function newTasksOf(items: readonly unknown[], now: Date, period: unknown): { tasks: NewTask[]; leftOut: string[] } {
  const tasks: NewTask[] = [];
  const leftOut: string[] = [];
  for (const item of items) {
    // A batch may list plain texts instead of records; each is then read as a task with nothing
    // but its text.
    const fields = isRecord(item) ? item : { text: item };
    const text = textUnder(fields, 'text', FIELDS).trim();
    // An item without text is skipped silently, as a note couldn't say which one it was.
    if (!text) continue;
    try {
      // An item's own period wins over the one of the whole batch. Whatever `newTask` throws costs
      // this item alone, and the others go on.
      tasks.push(newTask({ ...fields, period: fields.period ?? period }, now));
    } catch (error) {
      leftOut.push(`「${text}」${errorMessage(error)}，先不加`);
    }
  }
  // With no task left the whole plan fails, and this one message replaces the notes gathered so
  // far.
  if (tasks.length === 0) throw new Unclear('没有一条看得懂');
  return { tasks, leftOut };
}

const nameOf = ({ text, period, priority }: NewTask): string =>
  `${text}（${PERIODS[period]}清单${priority ? PRIORITIES[priority] : ''}）`;

/**
 * Joins the parts that are there, and gives "" when there are none. An interval of 1 is left
 * unsaid: weekly gives "每周重复", and with interval 2 "每 2 周重复". Planned times are told relative to
 * `now`; without it the day is written by `dayText`.
 */
function timeOf({ dueDate, time, repeat }: Pick<NewTask, 'dueDate' | 'time' | 'repeat'>, now?: Date): string {
  const rhythm = repeat && `每${repeat.interval > 1 ? ` ${repeat.interval} ` : ''}${UNITS[repeat.type]}重复`;
  const day = dueDate && (now ? spoken(dueDate, now) : dayText(dueDate));
  return [day, time, rhythm].filter(Boolean).join(' ');
}

function add(tasks: readonly NewTask[], idOf: IdOf): void {
  // The filter does the adding as it goes, and has to visit each task; `some` would stop after the
  // first one added.
  const added = tasks.filter(({ text, period, dueDate, time, priority, repeat }, place) => {
    // The place in the batch goes into the id request, so that the tasks of one batch can be told
    // apart. A task already made under its id counts as added.
    const id = idOf('task_', place);
    return isMade('tasks', id) || modules.addTask?.(text, period, dueDate, time, priority, repeat, null, id);
  });
  // Fails only if not one was added; a batch that succeeded in part passes.
  if (added.length === 0) throw new Refusal('任务没有加上');
}

const textOfTask = ({ text }: TaskRecord): string => text;
/** With what tells it from others of the same name. */
const fullName = (task: TaskRecord): string =>
  [task.text, task.completed ? '（已完成）' : '', timeOf(task)].filter(Boolean).join(' ');

/** Whoever changes or ticks a task may say more than its text: "周五的体检". */
function tasksMeant(action: ChatAction, tasks: readonly TaskRecord[]): TaskRecord[] {
  // Matching by `meantBy` comes first. Only when it finds nothing, and the action gave no id, is a
  // task taken whose text lies inside what was said. Texts of one character are left out there,
  // since they turn up in too many sentences.
  const named = meantBy(action, 'text', tasks, textOfTask);
  const said = trimmedText(action.text);
  return named.length > 0 || action.id ? named : tasks.filter(({ text }) => text.length > 1 && said.includes(text));
}

/**
 * Of a repeating task's rounds the one that is due; not the next one, where whoever tells of it has ticked today's
 * already.
 */
function taskToComplete(action: ChatAction, now: Date): TaskRecord {
  // Looks through finished tasks as well, so that one already ticked gets its own answer and not
  // "not found".
  const matches = someFound(tasksMeant(action, listOf('tasks')), WHAT);
  const today = localDateStr(now);
  const open = matches.filter(({ completed }) => !completed);
  // A task without a date counts as due today.
  const due = open.filter(({ dueDate }) => (dueDate || today) <= today);
  const isDoneToday = matches.some(
    ({ repeat, completedAt }) => !!repeat && !!completedAt && tsToLocalDate(completedAt) === today,
  );
  // Say today's round of a daily task is ticked and tomorrow's is open: nothing is due and
  // `isDoneToday` holds, so this refuses instead of ticking tomorrow's. Without a round done
  // today, an open task of a later day may still be finished early.
  if (due.length === 0 && (isDoneToday || open.length === 0)) throw new Refusal('这条已经完成了');
  // Never empty: with nothing due, the check above has made sure that something is open.
  const meant = due.length > 0 ? due : open;
  // Among tasks with the same text the first is taken without asking; different texts go to
  // `oneFound`.
  const isOne = meant.every(({ text }) => text === meant[0]!.text);
  return isOne ? meant[0]! : oneFound(meant, WHAT, fullName);
}

/**
 * Finished tasks are left out before matching, so they can neither be changed nor make a name
 * ambiguous.
 */
function taskToChange(action: ChatAction): TaskRecord {
  const open = listOf('tasks').filter(({ completed }) => !completed);
  return oneFound(tasksMeant(action, open), WHAT, fullName);
}

function changesOf(task: TaskRecord, { new_text, new_dueDate, date, new_time }: ChatAction, now: Date) {
  const isCleared = (value: unknown): boolean => trimmedText(value) === CLEAR;
  const day = new_dueDate ?? date;
  // Null covers both "cleared" and "not given" here, and undefined means unreadable. Unlike for a
  // new task, an unreadable time stops the change, as the task may have a time that would be lost.
  const time = isCleared(new_time) ? null : clockOf(new_time, day);
  if (time === undefined) throw new Unclear('没说清是几点');
  // In what is handed over, null means to clear the field and undefined that nothing was said
  // about it. That is why `isCleared` is asked again and other nulls become undefined.
  return realChanges<Pick<NewTask, 'text' | 'dueDate' | 'time'>>(task, {
    text: newText(new_text)?.trim() || undefined,
    dueDate: isCleared(day) ? null : (dueDayOf(day, now) ?? undefined),
    time: isCleared(new_time) ? null : (time ?? undefined),
  });
}

/** The finished rounds of a repeating task don't make it too many: then those to do are meant. */
function tasksToDelete(action: ChatAction): TaskRecord[] {
  const tasks = meantBy(action, 'text', listOf('tasks'), textOfTask);
  const open = tasks.filter(({ completed }) => !completed);
  // Up to `MAX_DELETED` matches, finished ones are included. Beyond that the open ones are taken
  // if there are any; otherwise `fewFound` gets them all.
  return fewFound(tasks.length > MAX_DELETED && open.length > 0 ? open : tasks, WHAT);
}

/** What "all" means without a name: the tasks of today, and for those that come to today the ones that were left. */
const isMeant = (task: TaskRecord, today: Day, days: number | null): boolean =>
  days === 0
    ? isTaskOverdue(task, today)
    : comingDay(task, today) === today || (!task.dueDate && !task.repeat && (task.period || 'daily') === 'daily');

/** The unfinished ones that the action names; "all" leaves out the rounds that are yet to come. */
function tasksOfBatch(action: ChatAction, now: Date, days: number | null): { tasks: TaskRecord[]; leftOut: string[] } {
  const open = listOf('tasks').filter(({ completed }) => !completed);
  const today = localDateStr(now);
  // Tasks that `identified` returns settle the matter, and names are not read.
  const known = identified(action, open);
  if (known) return { tasks: known, leftOut: [] };
  // Names may come under three fields, each a single value or an array, and an item may be a
  // record with a text or an id.
  const names = [action.tasks, action.task_ids, action.text]
    .flat()
    .map((item) => trimmedText(isRecord(item) ? (item.text ?? item.id) : item))
    .filter(Boolean);
  if (names.length === 0) return { tasks: open.filter((task) => isMeant(task, today, days)), leftOut: [] };
  // One "all" among the names outweighs the others.
  if (names.includes('all'))
    return { tasks: open.filter(({ repeat, dueDate }) => !repeat || (dueDate || today) <= today), leftOut: [] };
  const named = names.map((name) => {
    // An exact id or text goes first. Looser matching is tried only without one, and for names of
    // at least 2 characters: "买" alone would fit too much.
    const known = open.filter(({ id, text }) => id === name || text === name);
    return known.length > 0 || name.length < 2 ? known : namedBy(name, open, textOfTask);
  });
  // `named` runs parallel to `names`, so the index leads from a name to its matches.
  const leftOut = names.filter((_, index) => named[index]!.length === 0).map((name) => `没有找到「${name}」`);
  // Filtering the open tasks keeps their order and takes a task once, even if two names lead to
  // it.
  return { tasks: open.filter((task) => named.flat().includes(task)), leftOut };
}

/** On the day on which the user told of it, also when the card is confirmed after midnight. */
function finish({ id }: TaskRecord, at: Date): void {
  // A task already ticked is left alone, because toggling is no way to finish it twice.
  const isDone = listOf('tasks').some((task) => task.id === id && task.completed);
  if (!isDone && !modules.toggleTask?.(id, at.getTime())) throw new Refusal('任务没有勾上');
}

export const taskKinds = {
  add_task: {
    label: '新建任务',
    fields:
      'text、period（放进哪张清单，不是重复："daily"、"weekly"、"monthly"）、priority（"high"、"medium"、"low"，选填）、repeat（选填，如 {"type":"weekly","interval":1}，type 可选 daily、weekly、monthly，interval 是每隔几个周期；每周好几天，就加上 "days":["周一","周三"]）、dueDate（YYYY-MM-DD，选填）、time（HH:MM，选填，到点会提醒）。一次加好几个，写成一个操作：{"type":"add_task","batch":true,"tasks":[{"text":"…","priority":"high","dueDate":"YYYY-MM-DD"}]}',
    plan(action, now) {
      // An empty `tasks` array counts as no batch; the action itself is then the one item.
      const batch = Array.isArray(action.tasks) && action.tasks.length > 0 ? (action.tasks as unknown[]) : null;
      // One item can become several here, when it repeats on more than one weekday.
      const items = (batch ?? [action]).flatMap((item) => (isRecord(item) ? forEachDay(item) : item));
      // A single task goes straight to `newTask`, so its own reason for failing reaches the user.
      // In `newTasksOf` the reason would give way to a general one.
      const { tasks, leftOut } =
        batch || items.length > 1
          ? newTasksOf(items, now, action.period)
          : { tasks: [newTask(items[0] as JsonRecord, now)], leftOut: [] };
      // The cast holds because `newTasksOf` throws rather than return an empty list.
      const [first, ...others] = tasks as [NewTask, ...NewTask[]];
      const said =
        others.length > 0
          ? {
              line: `批量创建 ${tasks.length} 个任务`,
              details: tasks.map((task) => `${nameOf(task)} ${timeOf(task, now)}`),
            }
          : { line: nameOf(first), details: [timeOf(first, now)] };
      return {
        ...said,
        leftOut: [...tasks.flatMap((task) => task.leftOut), ...leftOut],
        act: (idOf) => add(tasks, idOf),
      };
    },
  },
  update_task: {
    label: '修改任务',
    fields:
      'text（现在的文字，或者至少 2 个字的关键词）、new_text、new_dueDate（YYYY-MM-DD）、new_time（HH:MM）。后三项改哪项写哪项。清单上已经有的事换个日子或时间，就用这个，不要再加一条',
    follows: true,
    plan(action, now): Plan {
      const task = taskToChange(action);
      const changes = changesOf(task, action, now);
      const whenOf = (details: TaskRecord): string => timeOf(details, now) || '不定时间';
      // Asks for the key and not the value: a cleared date or time is null, yet still a change to
      // show.
      const isMoved = 'dueDate' in changes || 'time' in changes;
      return {
        line: [task.text, changes.text, isMoved && whenOf({ ...task, ...changes })].filter(Boolean).join(' → '),
        details: [isMoved && before(whenOf(task))],
        targets: targetsOf([task], fullName),
        act() {
          if (!modules.changeTask?.(task.id, changes)) throw new Refusal('任务没有改好');
        },
      };
    },
  },
  complete_task: {
    label: '完成任务',
    fields: 'text（任务文字里的关键词）',
    follows: true,
    plan(action, now): Plan {
      const task = taskToComplete(action, now);
      return { line: `完成「${task.text}」`, targets: targetsOf([task], textOfTask), act: () => finish(task, now) };
    },
  },
  delete_task: {
    label: '删除任务',
    fields: 'text（任务的原文，或者至少 2 个字的关键词，最多删 5 条）',
    plan(action): Plan {
      const tasks = tasksToDelete(action);
      return {
        ...reached(targetsOf(tasks, fullName), trimmedText(action.text), (name) => `「${name}」`),
        act() {
          // Every task is tried before the results are looked at, and one that reports true is
          // enough.
          if (!tasks.map(({ id }) => modules.deleteTask?.(id)).includes(true)) throw new Refusal('任务没有删掉');
        },
      };
    },
  },
  batch_move_tasks: {
    label: '批量任务操作',
    fields:
      'action（"move_to_today"、"move_to_tomorrow"、"move_to_next_week"、"mark_all_done"）、tasks（数组，写任务的原文，如 ["买菜"]；空数组是今天没做完的全部（移到今天时，是以前没做完的全部），["all"] 是所有日子没做完的）。一批任务一起改到这几天，或者一起勾掉，才用这个',
    plan(action, now): Plan {
      // An unknown action gives no name. The default replaces only undefined, so 0, which means
      // today, stays 0.
      const [name, days = null] = BATCHES.get(action.action) ?? [];
      if (!name) throw new Unclear('没有这种批量操作');
      const { tasks: meant, leftOut } = tasksOfBatch(action, now, days);
      // Compared with null because 0 is a valid number of days.
      const dueDate = days === null ? null : localDateStr(addDays(now, days));
      // Tasks already on the target day drop out; when finishing there is no target day and all
      // stay.
      const tasks = meant.filter((task) => !dueDate || task.dueDate !== dueDate);
      // Tells "nothing found" from "nothing left to change", so it has to look at `meant` before
      // `tasks` is checked.
      if (meant.length === 0) throw new NotFound('没有找到要动的任务');
      if (tasks.length === 0) throw new Refusal('已经是这样了');
      return {
        line: `批量操作 · ${name}（${tasks.length} 条）`,
        details: tasks.length === 1 ? tasks.map(fullName) : [],
        targets: targetsOf(tasks, fullName),
        leftOut,
        act() {
          if (dueDate) void keep({ tasks: changed('tasks', tasks, { dueDate }) });
          else for (const task of tasks) finish(task, now);
          followUp(() => modules.renderTaskList?.('daily'));
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
