/*
 * Adds, completes, deletes and moves tasks for the chat, and writes the lines that the card shows
 * first. New tasks come from newTasksOf and go through modules.addTask; existing ones are picked
 * from the stored list and changed or removed by the helpers of the lists. Each forecast uses the
 * same selection as its handler, so a change to a finder affects both.
 */
import { addDays, localDateStr } from '../../../../base/data/shared/dates';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import type { TaskRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { Refusal } from '../../shared/fields';
import { fewFound, found, meantBy, namedBy } from '../../shared/matching';
import { type NewTask, newTasksOf, periodOf } from '../../shared/new-tasks';
import { describeTask } from '../../shared/preview';
import { affected, type ForecastsOf, type HandlersOf } from './handler';
import { changeRecords, listOf, removeRecords } from './lists';

const WHAT = '这条任务';
const MAX_NAMES = 10;
const UNITS = { daily: '天', weekly: '周', monthly: '个月' };
/** Days from today. */
const MOVES = new Map<unknown, number>([
  ['move_to_today', 0],
  ['move_to_tomorrow', 1],
  ['move_to_next_week', 7],
]);

const textOfTask = ({ text }: TaskRecord): string => text;

/** A repeating task leaves finished copies behind: the one still to do comes first. */
function taskToComplete(action: ChatAction): TaskRecord {
  const matches = found(namedBy(action, 'text', listOf('tasks'), textOfTask), WHAT);
  // When all matches are finished, the first of them is taken, and completing it again renews its
  // completedAt.
  return matches.find(({ completed }) => !completed) ?? matches[0]!;
}

const tasksToDelete = (action: ChatAction): TaskRecord[] =>
  fewFound(meantBy(action, 'text', listOf('tasks'), textOfTask), WHAT);

/** The unfinished ones: all, or those of a list of ids. */
function tasksOfBatch({ task_ids }: ChatAction): TaskRecord[] {
  const open = listOf('tasks').filter(({ completed }) => !completed);
  // A missing or empty list means all open tasks, while any other value that isn't an array is
  // refused. Ids of finished tasks drop out, because the search runs over the open ones.
  const ids = task_ids ?? [];
  if (!Array.isArray(ids)) throw new Refusal('没说清楚是哪几条任务');
  return ids.length > 0 ? open.filter(({ id }) => ids.includes(id)) : open;
}

function changesOfBatch({ action }: ChatAction): Partial<TaskRecord> {
  if (action === 'mark_all_done') return done();
  const days = MOVES.get(action);
  // Tested against undefined because move_to_today maps to 0, which a plain falsy check would
  // refuse.
  if (days === undefined) throw new Refusal('没有这种批量操作');
  // Counted from the current day, not from the task's old date: move_to_next_week on 2026-03-30
  // gives 2026-04-06 for every task of the batch.
  return { dueDate: localDateStr(addDays(new Date(), days)) };
}

/**
 * A function, so that completedAt is read at each call and not once when the module loads.
 */
const done = (): Partial<TaskRecord> => ({ completed: true, completedAt: Date.now() });

export const taskHandlers: HandlersOf<'add_task' | 'complete_task' | 'delete_task' | 'batch_move_tasks'> = {
  add_task(action) {
    // The filter does the work: each task is added as it passes through, and those with a truthy
    // answer remain. If two of three are added, the action counts as done; it is refused only when
    // none was.
    const added = newTasksOf(action).filter(({ text, period, dueDate, time, priority, repeat }) =>
      modules.addTask?.(text, period, dueDate, time, priority, repeat),
    );
    if (added.length === 0) throw new Refusal('任务没有加上');
    followUp(() => modules.renderTaskList?.(periodOf(action)));
  },
  complete_task: (action) => changeRecords('tasks', [taskToComplete(action)], done()),
  delete_task: (action) => removeRecords('tasks', tasksToDelete(action)),
  batch_move_tasks(action) {
    changeRecords('tasks', tasksOfBatch(action), changesOfBatch(action));
    followUp(() => modules.renderTaskList?.('daily'));
  },
};

function timeOf({ dueDate, time, repeat }: NewTask): string {
  // An interval of 1 is left out: weekly gives "每周重复", and with an interval of 2 "每 2 周重复".
  // Without a repeat the value is falsy and the filter below drops it.
  const rhythm = repeat && `每${repeat.interval > 1 ? ` ${repeat.interval} ` : ''}${UNITS[repeat.type]}重复`;
  return [dueDate, time, rhythm].filter(Boolean).join(' ');
}

export const taskForecasts: ForecastsOf<keyof typeof taskHandlers> = {
  add_task(action) {
    const tasks = newTasksOf(action);
    return { lines: tasks.map((task) => (action.batch ? `${describeTask(task)} ${timeOf(task)}` : timeOf(task))) };
  },
  complete_task: (action) => affected('text', [taskToComplete(action).text]),
  delete_task: (action) => affected('text', tasksToDelete(action).map(textOfTask)),
  batch_move_tasks(action) {
    const names = tasksOfBatch(action).map(textOfTask);
    // The number is the total, not the remainder: of 12 tasks the card lists ten names and adds "
    // 等 12 条".
    const rest = names.length > MAX_NAMES ? ` 等 ${names.length} 条` : '';
    return { lines: [names.slice(0, MAX_NAMES).join('、') + rest] };
  },
};
