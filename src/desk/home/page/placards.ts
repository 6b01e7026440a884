import { localDateStr } from '../../../base/data/shared/dates';
import { birthdayIn } from '../../../life/calendar/shared/birthday';
import { isTaskDueToday } from '../../../life/memo/shared/tasks';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import { overdueTasks } from '../shared/overview';

/** True once until the application quits. */
function isFirst(placard: 'task' | 'today' | 'birthday'): boolean {
  const flag = `pet-placard-${placard}-shown`;
  if (sessionStorage.getItem(flag)) return false;
  sessionStorage.setItem(flag, '1');
  return true;
}

/** Has the companion on the desktop hold up what is due. Whether it does is up to its own settings. */
export function checkPlacards(): void {
  const bus = modules.PetBus;
  if (!bus) return;
  const today = localDateStr();
  const tasks = Store.load('tasks', []);
  const overdue = overdueTasks(tasks, today);
  if (overdue > 0 && isFirst('task')) bus.emit('placard_task', { count: overdue });
  const due = tasks.filter((task) => isTaskDueToday(task, today)).length;
  if (due > 0 && isFirst('today')) bus.emit('placard_today', { count: due });
}

export function checkBirthdayPlacard(): void {
  const isToday = birthdayIn(new Date().getFullYear(), storedUser().birthday) === localDateStr();
  if (isToday && modules.PetBus && isFirst('birthday')) modules.PetBus.emit('placard_birthday');
}
