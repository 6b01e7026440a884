/*
 * Lets the desktop companion hold up a placard for overdue tasks, tasks due today and the user's
 * birthday. Each check computes all three from the stored data, and holdUp decides whether one may
 * be shown now. It runs at the start, when tasks or user data change, and every minute. The last
 * shown day is kept in local storage for each placard, so the frequent checks do not repeat it,
 * not even after a restart.
 */
import { localDateStr, MINUTE_MS } from '../../../base/data/shared/dates';
import { inDnd, readBehavior } from '../../../companion/pet/shared/behavior';
import { birthdayIn } from '../../../life/calendar/shared/birthday';
import { isTaskDueToday } from '../../../life/memo/shared/tasks';
import type { PetBusDetail } from '../../../shell/bridge/shared/types';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import { overdueTasks } from '../shared/overview';

type Placard = 'task' | 'today' | 'birthday';

/** Once a day; what nobody could see now has its turn later. */
function holdUp(placard: Placard, payload?: PetBusDetail['payload']): void {
  const key = `pet-placard-${placard}-shown-on`;
  const today = localDateStr();
  const { dnd, placard: allowed } = readBehavior(Store.load('petState')?.behavior);
  // The birthday shares the calendar switch with the tasks of today.
  const isAllowed = placard === 'task' ? allowed.tasks : allowed.calendar;
  // A visibility that was never stored counts as visible.
  const isSeen = isAllowed && !inDnd(dnd, new Date()) && Store.load('floatVisible') !== false;
  // These returns come before the day is marked, so a placard held back by a switch, the quiet
  // hours or a hidden companion is tried again at the next check.
  if (!isSeen || !modules.PetBus || localStorage.getItem(key) === today) return;
  // From here on the day is used up: a count that grows from 1 to 2 in the afternoon is not told
  // until tomorrow.
  localStorage.setItem(key, today);
  modules.PetBus.emit(`placard_${placard}`, payload);
}

/** Has the companion on the desktop tell what is due. */
function checkPlacards(): void {
  const today = localDateStr();
  const tasks = Store.load('tasks', []);
  const overdue = overdueTasks(tasks, today);
  if (overdue > 0) holdUp('task', { count: overdue });
  const due = tasks.filter((task) => isTaskDueToday(task, today)).length;
  if (due > 0) holdUp('today', { count: due });
  // The birthday is placed in the current year, so that it can be compared with today as a date
  // string.
  if (birthdayIn(new Date().getFullYear(), storedUser().birthday) === today) holdUp('birthday');
}

/** Also at the end of the quiet hours, and on a new day. */
export function followDueDays(): void {
  // To be called once: neither the listeners nor the timer are ever removed.
  checkPlacards();
  Store.on('tasks', checkPlacards);
  Store.on('userData', checkPlacards);
  setInterval(checkPlacards, MINUTE_MS);
}
