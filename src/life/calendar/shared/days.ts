import { DAY_MS, WEEKDAYS } from '../../../base/data/shared/dates';
import { twoDigits } from '../../../base/data/shared/numbers';
import type { Day, Month } from '../../../shell/store/shared/records';
import { numberOf, shiftMonth, yearOf } from '../../accounting/shared/months';

// Days are counted without a time zone: in some zones a day has no midnight, and one was left out.
const utc = (day: Day): Date => new Date(`${day}T00:00:00Z`);

export const shiftDay = (day: Day, count: number): Day =>
  new Date(utc(day).getTime() + count * DAY_MS).toISOString().slice(0, 10);

/** 0 for Sunday. */
export const weekdayIndex = (day: Day): number => utc(day).getUTCDay();

/** "周四". */
export const weekdayName = (day: Day): string => `周${WEEKDAYS[weekdayIndex(day)]}`;

export const monthsOfYear = (year: number): Month[] =>
  Array.from({ length: 12 }, (_, index) => `${year}-${twoDigits(index + 1)}`);

export function daysOfMonth(month: Month): Day[] {
  const count = new Date(Date.UTC(yearOf(month), numberOf(month), 0)).getUTCDate();
  return Array.from({ length: count }, (_, index) => `${month}-${twoDigits(index + 1)}`);
}

/** From Sunday to Saturday. */
export function weekOf(day: Day): Day[] {
  const sunday = shiftDay(day, -weekdayIndex(day));
  return Array.from({ length: 7 }, (_, index) => shiftDay(sunday, index));
}

/** The same day of a month, or its last one when it is shorter. */
export function sameDayIn(month: Month, day: Day): Day {
  const days = daysOfMonth(month);
  return days[Number(day.slice(8)) - 1] ?? days.at(-1)!;
}

export const shiftDayByMonths = (day: Day, count: number): Day => sameDayIn(shiftMonth(day.slice(0, 7), count), day);

/** Year, month from 1 to 12, and day. */
export const partsOf = (day: Day): [year: number, month: number, day: number] =>
  day.split('-').map(Number) as [number, number, number];

/** "2026年3月5日". */
export function longDay(day: Day): string {
  const [year, month, date] = partsOf(day);
  return `${year}年${month}月${date}日`;
}
