/*
 * Small wording helpers for digests: names for days near today, lists that admit what they leave
 * out, sums without idle decimals, and texts squeezed onto one line.
 */
import { daysBetween } from '../../../../base/data/shared/dates';
import { weekDay } from '../../../../base/data/shared/day-names';
import { cutText } from '../../../../base/data/shared/text';
import { plainYuan } from '../../../../life/accounting/shared/transactions';
import type { Day } from '../../../../shell/store/shared/records';

export { dayText, monthText, weekDay } from '../../../../base/data/shared/day-names';

const NEAR = new Map([
  [-2, '前天'],
  [-1, '昨天'],
  [0, '今天'],
  [1, '明天'],
  [2, '后天'],
]);

/**
 * Days before today count negative. Beyond two days either way the name is "", which is why
 * `fullDay` trims.
 */
export const nearName = (day: Day, today: Day): string => NEAR.get(daysBetween(today, day)) ?? '';

/** "昨天 12月14日 周一". */
export const fullDay = (day: Day, today: Day): string => `${nearName(day, today)} ${weekDay(day, today)}`.trim();

/** The first of a list; what is cut off is said. */
export function listed(texts: readonly string[], most: number, unit = '条'): string {
  // One more is as short as saying so.
  const left = texts.length - most === 1 ? 0 : texts.length - most;
  // With `most` 5, six texts are all shown, while seven give five and "还有 2 条". A shorter list
  // makes `left` negative and stays whole.
  return texts.slice(0, left > 0 ? most : texts.length).join('、') + (left > 0 ? `，还有 ${left} ${unit}` : '');
}

/** "¥12.50", "¥2300". */
export const sumText = (amount: number): string => plainYuan(amount).replace(/\.00$/, '');

export const brief = (text: string, most: number): string => cutText(text.replace(/\s+/g, ' ').trim(), most, '…');
