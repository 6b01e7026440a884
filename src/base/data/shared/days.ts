import { DAY_MS, localDateStr, WEEKDAYS } from './dates';
import { twoDigits } from './numbers';

// Days and months as the texts that records hold: "2026-03-05", "2026-03".

/** Of a day. */
export const monthOf = (day: string): string => day.slice(0, 7);

/** Of a day or a month. */
export const yearOf = (day: string): number => Number(day.slice(0, 4));

/** From 1 to 12; of a day or a month. */
export const monthNumber = (day: string): number => Number(day.slice(5, 7));

// Days are counted without a time zone: in some zones a day has no midnight, and one was left out.
const utc = (day: string): Date => new Date(`${day}T00:00:00Z`);

export const shiftDay = (day: string, count: number): string =>
  new Date(utc(day).getTime() + count * DAY_MS).toISOString().slice(0, 10);

/** 0 for Sunday. */
export const weekdayIndex = (day: string): number => utc(day).getUTCDay();

/** "周四". */
export const weekdayName = (day: string): string => `周${WEEKDAYS[weekdayIndex(day)]}`;

export const monthsOfYear = (year: number): string[] =>
  Array.from({ length: 12 }, (_, index) => `${year}-${twoDigits(index + 1)}`);

export function daysOfMonth(month: string): string[] {
  const count = new Date(Date.UTC(yearOf(month), monthNumber(month), 0)).getUTCDate();
  return Array.from({ length: count }, (_, index) => `${month}-${twoDigits(index + 1)}`);
}

/** From Sunday to Saturday. */
export function weekOf(day: string): string[] {
  const sunday = shiftDay(day, -weekdayIndex(day));
  return Array.from({ length: 7 }, (_, index) => shiftDay(sunday, index));
}

export const shiftMonth = (month: string, by: number): string =>
  monthOf(localDateStr(new Date(yearOf(month), monthNumber(month) - 1 + by)));

/** "2026年3月". */
export const monthLabel = (month: string): string => `${yearOf(month)}年${monthNumber(month)}月`;

/** The same day of a month, or its last one when it is shorter. */
export function sameDayIn(month: string, day: string): string {
  const days = daysOfMonth(month);
  return days[Number(day.slice(8)) - 1] ?? days.at(-1)!;
}

export const shiftDayByMonths = (day: string, count: number): string => sameDayIn(shiftMonth(monthOf(day), count), day);

/** Year, month from 1 to 12, and day. */
export const partsOf = (day: string): [year: number, month: number, day: number] =>
  day.split('-').map(Number) as [number, number, number];

/** "2026年3月5日". */
export function longDay(day: string): string {
  const [year, month, date] = partsOf(day);
  return `${year}年${month}月${date}日`;
}
