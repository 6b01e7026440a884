import { MINUTE_MS } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';
import type { Ms } from '../../../shell/store/shared/records';
import { showNotice } from '../../../shell/ui/page/notices';
import { tasksComeDue } from '../shared/due-tasks';
import { getTasks } from './task-records';

/** A notice is read at a glance; the list has the rest. */
const short = (text: string): string => cutText(text, 60, '…');

/** Those with a time one by one, the others of the day in one notice. */
function tellTasksDue(since: Ms, now: Ms): void {
  const due = tasksComeDue(getTasks(), since, now);
  for (const { text, time } of due) if (time) void showNotice(short(text), `说好 ${time} 做的，时间到啦`);
  const untimed = due.filter(({ time }) => !time).map(({ text }) => text);
  if (untimed.length > 0) void showNotice('今天要做的事', short(untimed.join('、')));
}

/**
 * Tells of a task when its time comes. What fell due while the application was closed stands on the home page.
 */
export function followDueTasks(): void {
  let since = Date.now();
  const look = (): void => {
    const now = Date.now();
    tellTasksDue(since, now);
    since = now;
    lookNextMinute();
  };
  const lookNextMinute = (): void => void setTimeout(look, MINUTE_MS - (Date.now() % MINUTE_MS));
  lookNextMinute();
}
