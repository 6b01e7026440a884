/*
 * Words the time since a device's last visit, rounded down to whole minutes, hours or days.
 */
import { MINUTE_MS } from '../../../base/data/shared/dates';

/** How long ago a device was here. */
export function sinceText(time: number, now: number): string {
  if (!time) return '从未';
  const minutes = Math.floor((now - time) / MINUTE_MS);
  // A time ahead of `now` gives negative minutes and lands here too.
  if (minutes < 1) return '刚刚';
  if (minutes < 60) return `${minutes} 分钟前`;
  // 1500 minutes are 1 day.
  return minutes < 1440 ? `${Math.floor(minutes / 60)} 小时前` : `${Math.floor(minutes / 1440)} 天前`;
}
