import { daysBetween, tsToLocalDate } from '../../../base/data/shared/dates';
import { shiftDay, weekdayIndex } from '../../../base/data/shared/days';
import { presentRun } from '../../../base/data/shared/days-in-a-row';
import type { Day, FocusBefore, PomodoroRound } from '../../../shell/store/shared/records';

/** Minutes. Shorter rounds are stored and count nowhere. */
export const COUNT_MIN = 15;
const BEADS_PER_STRING = 4;

export interface PomodoroStats {
  totalRounds: number;
  totalMinutes: number;
  todayCount: number;
  todayMinutes: number;
  /** Days with focus in a row, up to today, or to yesterday while today has none. */
  streakDays: number;
  /** Oldest first. weekday 0: Sunday. */
  last7: { day: Day; minutes: number; isToday: boolean; weekday: number }[];
}

/** `before`: what the oldest rounds came to, which the list may no longer hold. */
export function focusStats(
  history: readonly PomodoroRound[],
  now: number = Date.now(),
  before?: FocusBefore,
): PomodoroStats {
  const rounds = history.filter(({ minutes }) => minutes >= COUNT_MIN);
  const minutesOf = new Map<Day, number>();
  for (const { endedAt, minutes } of rounds) {
    const day = tsToLocalDate(endedAt);
    minutesOf.set(day, (minutesOf.get(day) ?? 0) + minutes);
  }
  const today = tsToLocalDate(now);
  const newer = before ? rounds.filter(({ endedAt }) => endedAt > before.until) : rounds;
  return {
    totalRounds: newer.length + (before?.rounds ?? 0),
    totalMinutes: newer.reduce((sum, { minutes }) => sum + minutes, before?.minutes ?? 0),
    todayCount: rounds.filter(({ endedAt }) => tsToLocalDate(endedAt) === today).length,
    todayMinutes: minutesOf.get(today) ?? 0,
    streakDays: streakOf(minutesOf, today, before),
    last7: [6, 5, 4, 3, 2, 1, 0].map((days) => {
      const day = shiftDay(today, -days);
      return { day, minutes: minutesOf.get(day) ?? 0, isToday: days === 0, weekday: weekdayIndex(day) };
    }),
  };
}

function streakOf(focused: ReadonlyMap<Day, unknown>, today: Day, before?: FocusBefore): number {
  const streak = presentRun(today, focused);
  const last = focused.has(today) ? today : shiftDay(today, -1);
  // The list may hold only the last of them.
  const reachesBefore = before && shiftDay(last, 1 - streak) <= tsToLocalDate(before.until);
  return streak > 0 && reachesBefore ? Math.max(streak, daysBetween(before.since, last) + 1) : streak;
}

/** What all rounds up to the newest of `old` came to. */
export function focusUpTo(old: readonly PomodoroRound[], before: FocusBefore | undefined): FocusBefore | undefined {
  const until = Math.max(...old.filter(({ minutes }) => minutes >= COUNT_MIN).map(({ endedAt }) => endedAt));
  if (!(until > (before?.until ?? 0))) return before;
  const { totalRounds, totalMinutes, streakDays } = focusStats(old, until, before);
  const since = shiftDay(tsToLocalDate(until), 1 - streakDays);
  return { until, rounds: totalRounds, minutes: totalMinutes, since };
}

/** Every fourth round of a day completes a string of beads; the next begins a new one. */
export function beadState(todayCount: number): { lit: number; full: boolean } {
  if (!(todayCount > 0)) return { lit: 0, full: false };
  const full = todayCount % BEADS_PER_STRING === 0;
  return { lit: full ? BEADS_PER_STRING : todayCount % BEADS_PER_STRING, full };
}

/** Minutes of rest after a round: none after one that doesn't count. */
export function restMinutes(roundMinutes: number): number {
  return roundMinutes >= COUNT_MIN ? Math.ceil(roundMinutes / 5) : 0;
}
