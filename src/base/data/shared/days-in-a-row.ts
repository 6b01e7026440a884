import { isDay } from './dates';
import { shiftDay } from './days';

interface Days {
  has(day: string): boolean;
}

/** How many days in a row, up to this one, are among them. */
export function runUpTo(last: string, days: Days): number {
  let run = 0;
  while (days.has(shiftDay(last, -run))) run += 1;
  return run;
}

/** The same up to today, or to yesterday: today may still come. */
export const presentRun = (today: string, days: Days): number =>
  runUpTo(today, days) || runUpTo(shiftDay(today, -1), days);

/** The most days in a row that there ever were. */
export function longestRun(days: Iterable<string>): number {
  const known = new Set([...days].filter(isDay));
  const ends = [...known].filter((day) => !known.has(shiftDay(day, 1)));
  return Math.max(0, ...ends.map((end) => runUpTo(end, known)));
}
