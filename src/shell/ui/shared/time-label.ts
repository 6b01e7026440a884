/*
 * Names a moment by its local calendar day as seen from now, with the year only where it differs.
 */
import { addDays, localDateStr, localTimeStr, monthDay } from '../../../base/data/shared/dates';

/** "08:07", "昨天 08:07", "3月5日 08:07" or "2025年3月5日 08:07". */
export function formatTime(ts: number, now = new Date()): string {
  const date = new Date(ts);
  const time = localTimeStr(date);
  const day = localDateStr(date);
  if (day === localDateStr(now)) return time;
  // Asked before the year: at 00:30 on 1 January the evening before reads 昨天 23:59, without its
  // year.
  if (day === localDateStr(addDays(now, -1))) return `昨天 ${time}`;
  const year = date.getFullYear() === now.getFullYear() ? '' : `${date.getFullYear()}年`;
  return `${year}${monthDay(date)} ${time}`;
}
