import { localTimeStr, tsToLocalDate } from '../../../base/data/shared/dates';
import type { Ms, TaskRecord } from '../../../shell/store/shared/records';
import { comingDay } from './due-days';
import { byTime } from './tasks';

/** When a task without a time is told. */
export const MORNING = '09:00';

/** The open tasks of today whose minute has come after `since`; of a repeating one each round, whatever was ticked. */
export function tasksComeDue(tasks: readonly TaskRecord[], since: Ms, now: Ms): TaskRecord[] {
  const today = tsToLocalDate(now);
  const from = tsToLocalDate(since) === today ? localTimeStr(new Date(since)) : '';
  const to = localTimeStr(new Date(now));
  return tasks
    .filter(({ time }) => (time || MORNING) > from && (time || MORNING) <= to)
    .filter((task) => comingDay(task, today) === today)
    .sort(byTime);
}
