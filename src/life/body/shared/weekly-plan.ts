import { isRecord } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { PlanItem, WeeklyPlan } from '../../../shell/store/shared/records';

/** In the order in which plans are stored. */
export const PLAN_DAYS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];
export const MAX_PLAN_TEXT = 50;

export function planText(text: unknown): string {
  return cutText(String(text ?? '').trim(), MAX_PLAN_TEXT);
}

/** Seven days, whatever was stored; items without a text are left out. */
export function readPlan(stored: unknown): WeeklyPlan {
  const days = isRecord(stored) && Array.isArray(stored.days) ? stored.days : [];
  return { days: PLAN_DAYS.map((_, day) => readItems(days[day], day)) };
}

/** An item without an id gets the same one at every reading: it is deleted by it. */
function readItems(stored: unknown, day: number): PlanItem[] {
  const items = Array.isArray(stored) ? stored.filter(isRecord) : [];
  return items
    .map(({ id, text }, index) => ({
      id: typeof id === 'string' && id ? id : `tp-0-${1000 * (day + 1) + index}`,
      text: planText(text),
    }))
    .filter((item) => item.text);
}

/** The place of a date's day in a plan. */
export function planDayOf(date: Date): number {
  return (date.getDay() + 6) % 7;
}
