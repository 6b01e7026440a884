import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../base/data/shared/dates';
import type { Ms } from '../../../shell/store/shared/records';

const STEPS: readonly (readonly [until: Ms, unit: Ms, label: string])[] = [
  [HOUR_MS, MINUTE_MS, '分钟前'],
  [DAY_MS, HOUR_MS, '小时前'],
  [7 * DAY_MS, DAY_MS, '天前'],
  [30 * DAY_MS, 7 * DAY_MS, '周前'],
  [365 * DAY_MS, 30 * DAY_MS, '个月前'],
  [Number.POSITIVE_INFINITY, 365 * DAY_MS, '年前'],
];

/** How long ago a conversation was used. */
export function relativeTime(time: Ms, now: Ms): string {
  const age = now - time;
  if (Number.isNaN(age)) return '';
  if (age < MINUTE_MS) return '刚刚';
  if (age >= DAY_MS && age < 2 * DAY_MS) return '昨天';
  const [, unit, label] = STEPS.find(([until]) => age < until)!;
  return `${Math.floor(age / unit)}${label}`;
}

/** How long ago a task was interrupted: "3 小时". */
export function agoText(time: Ms, now: Ms): string {
  const age = Math.max(0, now - time);
  if (age < MINUTE_MS) return '不到 1 分钟';
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)} 分钟`;
  return age < DAY_MS ? `${Math.floor(age / HOUR_MS)} 小时` : `${Math.floor(age / DAY_MS)} 天`;
}
