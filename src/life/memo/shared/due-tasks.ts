import { localTimeStr, tsToLocalDate } from '../../../base/data/shared/dates';
import type { Ms, TaskRecord } from '../../../shell/store/shared/records';
import { tasksDueToday } from './tasks';

/** When a task without a time is told. */
const MORNING = '09:00';

/** Today's open tasks whose minute has come after `since`. */
export function tasksComeDue(tasks: readonly TaskRecord[], since: Ms, now: Ms): TaskRecord[] {
  const today = tsToLocalDate(now);
  const from = tsToLocalDate(since) === today ? localTimeStr(new Date(since)) : '';
  const to = localTimeStr(new Date(now));
  return tasksDueToday(tasks, today).filter(({ time }) => (time || MORNING) > from && (time || MORNING) <= to);
}
