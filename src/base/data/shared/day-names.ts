import { daysBetween, localDateStr, localTimeStr, monthDay, parseDay, tsToLocalDate, weekdayOf } from './dates';
import { twoDigits } from './numbers';

// How pages write days and times, as people say them. What is stored, exported or compared has its form from `dates.ts`.

/** In January nobody adds the year to "12月24日". */
const CLEAR_DAYS = 120;

/** In December "1月1日" is the coming one, so that the last one needs its year. */
function yearText(day: string, today: string): string {
  const away = Math.abs(daysBetween(today, day));
  const isOfThisYear = day.slice(0, 4) === today.slice(0, 4);
  return away < CLEAR_DAYS || (isOfThisYear && away < 365 - CLEAR_DAYS) ? '' : `${day.slice(0, 4)}年`;
}

/** "12月14日"; of a year that isn't clear "2025年12月14日". */
export function dayText(day: string, today = localDateStr()): string {
  const date = parseDay(day);
  return date ? yearText(day, today) + monthDay(date) : day;
}

/** "11月" or "2025年11月". */
export const monthText = (month: string, today: string): string =>
  `${yearText(`${month.slice(0, 7)}-15`, today)}${Number(month.slice(5, 7))}月`;

/** "12月14日 周一". */
export function weekDay(day: string, today = localDateStr()): string {
  const date = parseDay(day);
  return date ? `${dayText(day, today)} ${weekdayOf(date)}` : day;
}

const NEAR = new Map([
  [-1, '昨天'],
  [0, '今天'],
  [1, '明天'],
]);

/** "昨天", "今天", "明天", then "周五" for the days of the coming week, else "6月19日". */
export function dayName(day: string, today = localDateStr()): string {
  const date = parseDay(day);
  if (!date) return day;
  const ahead = daysBetween(today, day);
  return NEAR.get(ahead) ?? (ahead > 0 && ahead < 7 ? weekdayOf(date) : dayText(day, today));
}

/** When something was: "08:07", "昨天 08:07", "3月5日 08:07" or "2025年3月5日 08:07"; "" for a time that can't be read. */
export function timeName(ms: number, now = new Date()): string {
  if (Number.isNaN(ms)) return '';
  const time = localTimeStr(new Date(ms));
  const [day, today] = [tsToLocalDate(ms), localDateStr(now)];
  return day === today ? time : `${dayName(day, today)} ${time}`;
}

/** What a stored day holds that was looked for as pages write it: "-03-05" for "3月5日", "" for anything but a day. */
export function storedPart(text: string): string {
  const [, year = '', month, day] = /^(?:(\d{4})年)?(\d{1,2})月(\d{1,2})[日号]$/.exec(text) ?? [];
  return month && day ? `${year}-${twoDigits(Number(month))}-${twoDigits(Number(day))}` : '';
}
