import { DAY_MS, daysBetween, HOUR_MS, MINUTE_MS, tsToLocalDate } from '../../../base/data/shared/dates';
import type { Ms } from '../../../shell/store/shared/records';

const STEPS: readonly (readonly [until: number, days: number, label: string])[] = [
  [7, 1, '天前'],
  [30, 7, '周前'],
  [365, 30, '个月前'],
  [Number.POSITIVE_INFINITY, 365, '年前'],
];

/** How long ago a conversation was used; from a day on by the calendar, like the groups in which conversations stand. */
export function relativeTime(time: Ms, now: Ms): string {
  const age = now - time;
  if (Number.isNaN(age)) return '';
  if (age < MINUTE_MS) return '刚刚';
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)}分钟前`;
  if (age < DAY_MS) return `${Math.floor(age / HOUR_MS)}小时前`;
  const days = daysBetween(tsToLocalDate(time), tsToLocalDate(now));
  if (days === 1) return '昨天';
  const [, unit, label] = STEPS.find(([until]) => days < until)!;
  return `${Math.floor(days / unit)}${label}`;
}

/** How long ago a task was interrupted: "3 小时". */
export function agoText(time: Ms, now: Ms): string {
  const age = Math.max(0, now - time);
  if (age < MINUTE_MS) return '不到 1 分钟';
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)} 分钟`;
  return age < DAY_MS ? `${Math.floor(age / HOUR_MS)} 小时` : `${Math.floor(age / DAY_MS)} 天`;
}
