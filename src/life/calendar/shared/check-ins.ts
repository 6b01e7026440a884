import { addDays, localDateStr } from '../../../base/data/shared/dates';
import type { Day } from '../../../shell/store/shared/records';

/** The days with a check-in; "repaired": made up for on the day after. */
export type CheckIns = Readonly<Record<Day, true | 'repaired'>>;

export type GraceState =
  | { show: true; yesterday: Day }
  | { show: false; reason: 'signed' | 'no-streak' | 'dismissed' | 'used-this-month'; usedOn?: Day };

/** Days with a check-in in a row, up to today, or to yesterday while today has none. */
export function checkinStreak(checkIns: CheckIns, now: Date): number {
  const isChecked = (daysAgo: number): boolean => !!checkIns[localDateStr(addDays(now, -daysAgo))];
  const last = isChecked(0) ? 0 : 1;
  let streak = 0;
  while (isChecked(last + streak)) streak += 1;
  return streak;
}

/** Whether a missed yesterday may be made up for: once a month, and only when it alone broke the streak. */
export function graceState(checkIns: CheckIns, now?: number, dismissedOn: Day | '' = ''): GraceState {
  const date = typeof now === 'number' ? new Date(now) : new Date();
  const [today, yesterday, before] = [0, -1, -2].map((days) => localDateStr(addDays(date, days))) as [Day, Day, Day];
  if (checkIns[today] || checkIns[yesterday]) return { show: false, reason: 'signed' };
  if (!checkIns[before]) return { show: false, reason: 'no-streak' };
  if (dismissedOn === today) return { show: false, reason: 'dismissed' };
  const month = today.slice(0, 7);
  const usedOn = Object.keys(checkIns).find((day) => checkIns[day] === 'repaired' && day.startsWith(month));
  return usedOn ? { show: false, reason: 'used-this-month', usedOn } : { show: true, yesterday };
}

const MILESTONES: Readonly<Record<number, string>> = {
  7: '一周达成',
  21: '习惯初成',
  30: '一月之约',
  100: '百日坚持',
  365: '全年相伴',
};

/** What a streak of exactly so many days is called. */
export const checkinMilestone = (days: number): string | undefined => MILESTONES[days];

/** A birthday ("M-D") as a date of a year, "" when it is none. 29 February is one in every year: others lack the day. */
export function birthdayIn(year: number, birthday: unknown): string {
  const [month = 0, day = 0] = String(birthday ?? '')
    .split('-')
    .map((part) => Number.parseInt(part, 10) || 0);
  const longest = month === 2 ? 29 : [4, 6, 9, 11].includes(month) ? 30 : 31;
  if (month < 1 || month > 12 || day < 1 || day > longest) return '';
  return [year, month, day].map((part) => String(part).padStart(2, '0')).join('-');
}
