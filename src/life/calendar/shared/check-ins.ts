import { eveningDay, localDateStr } from '../../../base/data/shared/dates';
import { monthOf, shiftDay } from '../../../base/data/shared/days';
import { presentRun } from '../../../base/data/shared/days-in-a-row';
import type { Day, MoodRecord, Ms } from '../../../shell/store/shared/records';
import { moodOfDay } from './moods';

/** The days with a check-in; "repaired": made up for on the day after. */
type CheckIns = Readonly<Record<Day, true | 'repaired'>>;

type GraceState =
  | { show: true; yesterday: Day }
  | { show: false; reason: 'signed' | 'no-streak' | 'dismissed' | 'used-this-month'; usedOn?: Day };

/** Days with a check-in in a row, up to today, or to yesterday while today has none. */
export const checkinStreak = (checkIns: Readonly<Record<Day, unknown>>, today: Day): number =>
  presentRun(today, { has: (day) => !!checkIns[day] });

/** The day that a check-in is for: as long as the night lasts still the evening's, if that has neither one nor a mood. */
export function checkInDay(
  checkIns: Readonly<Record<Day, unknown>>,
  moods: readonly MoodRecord[],
  now: Date = new Date(),
): Day {
  const evening = eveningDay(now);
  return checkIns[evening] || moodOfDay(moods, evening) ? localDateStr(now) : evening;
}

/**
 * Whether a missed yesterday may be made up for: once a month, and only when it alone broke the streak. Today's own
 * check-in doesn't matter.
 */
export function graceState(checkIns: CheckIns, now: Ms = Date.now(), dismissedOn: Day | '' = ''): GraceState {
  const today = localDateStr(new Date(now));
  const yesterday = shiftDay(today, -1);
  if (checkIns[yesterday]) return { show: false, reason: 'signed' };
  if (!checkIns[shiftDay(today, -2)]) return { show: false, reason: 'no-streak' };
  if (dismissedOn === today) return { show: false, reason: 'dismissed' };
  const month = monthOf(today);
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
