import { eveningDay, localDateStr } from '../../../base/data/shared/dates';
import type { Dispose } from '../../../base/data/shared/disposers';
import { Listeners } from '../../../base/data/shared/listeners';

/** Timers stand still while the computer sleeps: besides waiting for midnight, the day is looked at so often. */
const LOOK_EVERY_MS = 60_000;

/** Days that change at their own hour, and who is told. */
const watch = (dayOf: () => string) => ({ dayOf, today: '', listeners: new Listeners<[day: string]>() });
const days = watch(localDateStr);
const evenings = watch(eveningDay);

function look(): void {
  for (const watched of [days, evenings]) {
    const day = watched.dayOf();
    if (day === watched.today) continue;
    watched.today = day;
    watched.listeners.emit(day);
  }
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

function follow({ listeners }: typeof days, act: (day: string) => void): Dispose {
  if (!days.today) {
    for (const watched of [days, evenings]) watched.today = watched.dayOf();
    goOnLooking();
    for (const event of ['focus', 'pageshow']) window.addEventListener(event, look);
    document.addEventListener('visibilitychange', look);
  }
  return listeners.add(act);
}

/** Runs `act` with each day that begins while the window is open, also when it comes back from a long sleep. */
export const onNewDay = (act: (day: string) => void): Dispose => follow(days, act);

/** The same for what counts for the evening as long as its night lasts. */
export const onNightOver = (act: (day: string) => void): Dispose => follow(evenings, act);
