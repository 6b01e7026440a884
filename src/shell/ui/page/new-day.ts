import { localDateStr } from '../../../base/data/shared/dates';
import type { Dispose } from '../../../base/data/shared/disposers';
import { Listeners } from '../../../base/data/shared/listeners';

/** Timers stand still while the computer sleeps: midnight is looked for, not waited for. */
const LOOK_EVERY_MS = 60_000;

const listeners = new Listeners<[day: string]>();
let today = '';

function look(): void {
  const day = localDateStr();
  if (day === today) return;
  today = day;
  listeners.emit(day);
}

/** Runs `act` with each day that begins while the window is open, also when it comes back from a long sleep. */
export function onNewDay(act: (day: string) => void): Dispose {
  if (!today) {
    today = localDateStr();
    setInterval(look, LOOK_EVERY_MS);
    for (const event of ['focus', 'pageshow']) window.addEventListener(event, look);
    document.addEventListener('visibilitychange', look);
  }
  return listeners.add(act);
}
