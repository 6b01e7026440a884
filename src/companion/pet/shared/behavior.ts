import { ownValue, recordOf } from '../../../base/data/shared/objects';
import type { PetBehavior } from '../../../shell/store/shared/records';

/** Longest name of the pet and longest form of address, in characters. */
export const MAX_NAME = 12;

const DENSITIES = { quiet: true, normal: true, rich: true };
const SLEEP_TIMES = { default: true, '15m': true, '1h': true, never: true };

/** "H:mm" or "HH:mm". */
export function isClock(value: unknown): value is string {
  return typeof value === 'string' && /^([01]?\d|2[0-3]):[0-5]\d$/.test(value);
}

/** How the pet behaves, whatever part of it is stored. */
export function readBehavior(stored: unknown): PetBehavior {
  const { speech, speechDensity, address, easyMode, dnd, sleepAfter, placard } = recordOf(stored);
  const hours = recordOf(dnd);
  const signs = recordOf(placard);
  return {
    speech: speech !== false,
    speechDensity: ownValue(DENSITIES, speechDensity) ? (speechDensity as PetBehavior['speechDensity']) : 'normal',
    address: typeof address === 'string' ? address : '',
    easyMode: easyMode === true,
    dnd: {
      start: isClock(hours.start) ? hours.start : '23:00',
      end: isClock(hours.end) ? hours.end : '08:00',
    },
    sleepAfter: ownValue(SLEEP_TIMES, sleepAfter) ? (sleepAfter as PetBehavior['sleepAfter']) : 'default',
    placard: { tasks: signs.tasks !== false, calendar: signs.calendar !== false, agent: signs.agent !== false },
  };
}

/** Whether the pet says anything at this hour. Only the hours of the quiet time count: 22:30 begins at 22. */
export function mayTalk({ speech, dnd }: PetBehavior, hour: number): boolean {
  const from = Number.parseInt(dnd.start, 10);
  const to = Number.parseInt(dnd.end, 10);
  const isQuiet = from > to ? hour >= from || hour < to : hour >= from && hour < to;
  return speech && !isQuiet;
}

const minuteOf = (clock: string): number => {
  const [hours, minutes] = clock.split(':').map(Number) as [number, number];
  return hours * 60 + minutes;
};

/** Whether the companion on the desktop leaves the user alone: here the minutes count, too. */
export function inDnd({ start, end }: PetBehavior['dnd'], now: Date): boolean {
  const [from, to, minute] = [minuteOf(start), minuteOf(end), now.getHours() * 60 + now.getMinutes()];
  return from < to ? minute >= from && minute < to : from !== to && (minute >= from || minute < to);
}
