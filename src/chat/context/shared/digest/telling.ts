import { daysBetween, monthDay, parseDay, weekdayOf } from '../../../../base/data/shared/dates';
import { cutText } from '../../../../base/data/shared/text';
import { yuan } from '../../../../life/accounting/shared/transactions';
import type { Day, Month } from '../../../../shell/store/shared/records';

/** "12月14日"; of another year "2025年12月14日". */
export function dayText(day: Day, today: Day): string {
  const date = parseDay(day);
  if (!date) return day;
  return `${day.slice(0, 4) === today.slice(0, 4) ? '' : `${date.getFullYear()}年`}${monthDay(date)}`;
}

/** "11月"; of another year "2025年11月". */
export const monthText = (month: Month, today: Day): string =>
  `${month.slice(0, 4) === today.slice(0, 4) ? '' : `${month.slice(0, 4)}年`}${Number(month.slice(5, 7))}月`;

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
  const left = texts.length - most;
  return texts.slice(0, most).join('、') + (left > 0 ? `，还有 ${left} ${unit}` : '');
}

/** "¥12.50", "¥2300". */
export const sumText = (amount: number): string => yuan(amount).replace(/\.00$/, '');

export const brief = (text: string, most: number): string => cutText(text.replace(/\s+/g, ' ').trim(), most, '…');
