import { localDateStr } from '../../../base/data/shared/dates';
import type { Dispose } from '../../../base/data/shared/disposers';
import { Listeners } from '../../../base/data/shared/listeners';

/** Timers stand still while the computer sleeps: besides waiting for midnight, the day is looked at so often. */
const LOOK_EVERY_MS = 60_000;

const listeners = new Listeners<[day: string]>();
let today = '';

function look(): void {
  const day = localDateStr();
  if (day === today) return;
  today = day;
  listeners.emit(day);
}

function goOnLooking(): void {
  const toMidnight = new Date().setHours(24, 0, 0, 0) - Date.now();
  setTimeout(
    () => {
      look();
      goOnLooking();
    },
    Math.min(toMidnight, LOOK_EVERY_MS),
  );
}

/** Runs `act` with each day that begins while the window is open, also when it comes back from a long sleep. */
export function onNewDay(act: (day: string) => void): Dispose {
  if (!today) {
    today = localDateStr();
    goOnLooking();
    for (const event of ['focus', 'pageshow']) window.addEventListener(event, look);
    document.addEventListener('visibilitychange', look);
  }
  return listeners.add(act);
}
