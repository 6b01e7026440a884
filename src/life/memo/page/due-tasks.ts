import { MINUTE_MS } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';
import { Store } from '../../../shell/store/page/store';
import type { Ms, TaskRecord } from '../../../shell/store/shared/records';
import { showNotice } from '../../../shell/ui/page/notices';
import { tasksComeDue } from '../shared/due-tasks';
import { giveMissingDays } from './task-records';

/** Characters of a task that is told alone, and of one among others. */
const ALONE = 60;
const AMONG_OTHERS = 20;
/** A notice is read at a glance; the list has the rest. */
const MOST = 10;

/** Of several notices at once the first would be gone before it is read: all that is due stands in one. */
function tellTasksDue(since: Ms, now: Ms): void {
  const due = tasksComeDue(Store.load('tasks', []), since, now);
  tellTimed(due.filter(({ time }) => time));
  const untimed = textsOf(due.filter(({ time }) => !time));
  if (untimed.length > 0) remind('今天要做的事', listed(untimed));
}

function tellTimed(tasks: readonly TaskRecord[]): void {
  const texts = textsOf(tasks);
  const [first, last] = [tasks[0]?.time, tasks.at(-1)?.time];
  const reason = `说好 ${first === last ? first : `${first} 到 ${last}`} 做的，时间到啦`;
  if (texts.length === 1) remind(listed(texts), reason);
  if (texts.length > 1) remind(reason, listed(texts));
}

const remind = (title: string, body: string): void => void showNotice(title, body, undefined, true);

const textsOf = (tasks: readonly TaskRecord[]): string[] => [...new Set(tasks.map(({ text }) => text))];

function listed(texts: readonly string[]): string {
  const shown = texts.slice(0, MOST).map((text) => cutText(text, texts.length > 1 ? AMONG_OTHERS : ALONE, '…'));
  return shown.join('、') + (texts.length > MOST ? ` 等 ${texts.length} 件` : '');
}

/**
 * Tells of a task when its time comes. What fell due while the application was closed stands on the home page.
 */
export function followDueTasks(): void {
  let since = Date.now();
  giveMissingDays(since);
  const look = (): void => {
    const now = Date.now();
    giveMissingDays(since);
    tellTasksDue(since, now);
    since = now;
    lookNextMinute();
  };
  const lookNextMinute = (): void => void setTimeout(look, MINUTE_MS - (Date.now() % MINUTE_MS));
  lookNextMinute();
}
