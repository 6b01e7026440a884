import { twoDigits } from './numbers';

export const MINUTE_MS = 60_000;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;

/** Local "YYYY-MM-DD". Business dates are never derived from UTC. */
export function localDateStr(date: Date = new Date()): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

export function tsToLocalDate(ms: number): string {
  return localDateStr(new Date(ms));
}

/** Local "HH:MM". */
export function localTimeStr(date: Date = new Date()): string {
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** Local "YYYY-MM-DD HH:MM". */
export const localDayAndTime = (date: Date): string => `${localDateStr(date)} ${localTimeStr(date)}`;

/** Local "YYYY-MM-DD HH:MM:SS". */
export function localStamp(date: Date = new Date()): string {
  return `${localDayAndTime(date)}:${twoDigits(date.getSeconds())}`;
}

/** Local "YYYYMMDD-HHMMSS", for file names. */
export function fileStamp(date: Date): string {
  return `${localDateStr(date).replaceAll('-', '')}-${twoDigits(date.getHours())}${twoDigits(date.getMinutes())}${twoDigits(date.getSeconds())}`;
}

const DAY_FORM = /^(\d{4})-(\d{2})-(\d{2})$/;

/** Local midnight of a "YYYY-MM-DD" day; null for any other text and for days that don't exist. */
export function parseDay(text: unknown): Date | null {
  const parts = typeof text === 'string' ? DAY_FORM.exec(text) : null;
  if (!parts) return null;
  const date = new Date(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3]));
  return localDateStr(date) === text ? date : null;
}

export function isDay(text: unknown): text is string {
  return parseDay(text) !== null;
}

/** The day `count` days after a date, counted on the calendar, not in hours. */
export function addDays(date: Date, count: number): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + count);
}

/** The first day of a date's week. */
export const mondayOf = (date: Date): Date => addDays(date, -((date.getDay() + 6) % 7));

/** From Sunday, as `getDay` counts. */
export const WEEKDAYS = '日一二三四五六';

/** "周二". */
export function weekdayOf(date: Date): string {
  return `周${WEEKDAYS[date.getDay()]}`;
}

/** "6月3日". */
export function monthDay(date: Date): string {
  return `${date.getMonth() + 1}月${date.getDate()}日`;
}

const NIGHT_ENDS = '04:00';

/** The day whose evening still lasts: until four in the morning the one before. */
export function eveningDay(now: Date = new Date()): string {
  return localDateStr(localTimeStr(now) < NIGHT_ENDS ? addDays(now, -1) : now);
}

/** Whole days from one "YYYY-MM-DD" to another. */
export function daysBetween(from: string, to: string): number {
  const noon = (day: string): number => Date.parse(`${day}T12:00:00Z`);
  return Math.round((noon(to) - noon(from)) / DAY_MS);
}

/** Whether a day lies between two others, both inclusive, whichever of them was given first; "": no bound. */
export function isBetween(day: string, one: string, other: string): boolean {
  const [start, end] = other && one > other ? [other, one] : [one, other];
  return (!start || day >= start) && (!end || day <= end);
}
