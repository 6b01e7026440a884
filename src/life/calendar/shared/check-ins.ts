import { addDays, DAY_MS, localDateStr } from '../../../base/data/shared/dates';
import type { Day, Ms } from '../../../shell/store/shared/records';

/** The days with a check-in; "repaired": made up for on the day after. */
type CheckIns = Readonly<Record<Day, true | 'repaired'>>;

type GraceState =
  | { show: true; yesterday: Day }
  | { show: false; reason: 'signed' | 'no-streak' | 'dismissed' | 'used-this-month'; usedOn?: Day };

/** Days with a check-in in a row, up to today, or to yesterday while today has none. */
export function checkinStreak(checkIns: Readonly<Record<Day, unknown>>, now: Date): number {
  const isChecked = (daysAgo: number): boolean => !!checkIns[localDateStr(addDays(now, -daysAgo))];
  const last = isChecked(0) ? 0 : 1;
  let streak = 0;
  while (isChecked(last + streak)) streak += 1;
  return streak;
}

/** The most days in a row that there ever were. */
export function longestStreak(checkIns: Readonly<Record<Day, unknown>>): number {
  const days = Object.keys(checkIns)
    .filter((day) => checkIns[day])
    .sort();
  let [run, longest] = [0, 0];
  days.forEach((day, place) => {
    run = Date.parse(day) - Date.parse(days[place - 1] ?? '') === DAY_MS ? run + 1 : 1;
    longest = Math.max(longest, run);
  });
  return longest;
}

/**
 * Whether a missed yesterday may be made up for: once a month, and only when it alone broke the streak. Today's own
 * check-in doesn't matter.
 */
export function graceState(checkIns: CheckIns, now: Ms = Date.now(), dismissedOn: Day | '' = ''): GraceState {
  const date = new Date(now);
  const [today, yesterday, before] = [0, -1, -2].map((days) => localDateStr(addDays(date, days))) as [Day, Day, Day];
  if (checkIns[yesterday]) return { show: false, reason: 'signed' };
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
