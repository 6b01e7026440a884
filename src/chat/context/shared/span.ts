import { addDays, localDateStr, mondayOf } from '../../../base/data/shared/dates';
import type { Day } from '../../../shell/store/shared/records';

/** Days that people speak of as one. */
export interface Span {
  name: '今天' | '本周';
  holds(day: Day): boolean;
}

export function todayOf(now: Date): Span {
  const today = localDateStr(now);
  return { name: '今天', holds: (day) => day === today };
}

/** From Monday to Sunday, whatever month they lie in. */
export function weekOf(now: Date): Span {
  const monday = mondayOf(now);
  const [first, last] = [localDateStr(monday), localDateStr(addDays(monday, 6))];
  return { name: '本周', holds: (day) => first <= day && day <= last };
}
