import { daysBetween, monthDay, parseDay, weekdayOf } from '../../../../base/data/shared/dates';
import { cutText } from '../../../../base/data/shared/text';
import { yuan } from '../../../../life/accounting/shared/transactions';
import type { Day, Month } from '../../../../shell/store/shared/records';

/** In January nobody adds the year to "12月24日". */
const CLEAR_DAYS = 120;

/** In December "1月1日" is the coming one, so that the last one needs its year. */
function yearText(day: Day, today: Day): string {
  const away = Math.abs(daysBetween(today, day));
  const isOfThisYear = day.slice(0, 4) === today.slice(0, 4);
  return away < CLEAR_DAYS || (isOfThisYear && away < 365 - CLEAR_DAYS) ? '' : `${day.slice(0, 4)}年`;
}

/** "12月14日"; of a year that isn't clear "2025年12月14日". */
export function dayText(day: Day, today: Day): string {
  const date = parseDay(day);
  return date ? yearText(day, today) + monthDay(date) : day;
}

/** "11月" or "2025年11月". */
export const monthText = (month: Month, today: Day): string =>
  `${yearText(`${month.slice(0, 7)}-15`, today)}${Number(month.slice(5, 7))}月`;

const NEAR = new Map([
  [-2, '前天'],
  [-1, '昨天'],
  [0, '今天'],
  [1, '明天'],
  [2, '后天'],
]);

export const nearName = (day: Day, today: Day): string => NEAR.get(daysBetween(today, day)) ?? '';

/** "12月14日 周一". */
export function weekDay(day: Day, today: Day): string {
  const date = parseDay(day);
  return date ? `${dayText(day, today)} ${weekdayOf(date)}` : day;
}

/** "昨天 12月14日 周一". */
export const fullDay = (day: Day, today: Day): string => `${nearName(day, today)} ${weekDay(day, today)}`.trim();

/** The first of a list; what is cut off is said. */
export function listed(texts: readonly string[], most: number, unit = '条'): string {
  // One more is as short as saying so.
  const left = texts.length - most === 1 ? 0 : texts.length - most;
  return texts.slice(0, left > 0 ? most : texts.length).join('、') + (left > 0 ? `，还有 ${left} ${unit}` : '');
}

/** "¥12.50", "¥2300". */
export const sumText = (amount: number): string => yuan(amount).replace(/\.00$/, '');

export const brief = (text: string, most: number): string => cutText(text.replace(/\s+/g, ' ').trim(), most, '…');
