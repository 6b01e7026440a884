import type { Ms } from '../../../shell/store/shared/records';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const STEPS: readonly (readonly [until: Ms, unit: Ms, label: string])[] = [
  [HOUR, MINUTE, '分钟前'],
  [DAY, HOUR, '小时前'],
  [7 * DAY, DAY, '天前'],
  [30 * DAY, 7 * DAY, '周前'],
  [365 * DAY, 30 * DAY, '个月前'],
  [Number.POSITIVE_INFINITY, 365 * DAY, '年前'],
];

/** How long ago a conversation was used. */
export function relativeTime(time: Ms, now: Ms): string {
  const age = now - time;
  if (Number.isNaN(age)) return '';
  if (age < MINUTE) return '刚刚';
  if (age >= DAY && age < 2 * DAY) return '昨天';
  const [, unit, label] = STEPS.find(([until]) => age < until)!;
  return `${Math.floor(age / unit)}${label}`;
}

/** How long ago a task was interrupted: "3 小时". */
export function agoText(time: Ms, now: Ms): string {
  const age = Math.max(0, now - time);
  if (age < MINUTE) return '不到 1 分钟';
  if (age < HOUR) return `${Math.floor(age / MINUTE)} 分钟`;
  return age < DAY ? `${Math.floor(age / HOUR)} 小时` : `${Math.floor(age / DAY)} 天`;
}
