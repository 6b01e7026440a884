import { addDays, localDateStr } from '../../../base/data/shared/dates';
import type { Day, GrowthEvent } from '../../../shell/store/shared/records';
import { ATTRS, expForNextLevel } from './attributes';
import { eventDay, type Growth, recentEvents } from './behaviours';

export const WEEK = 7;
/** Longer runs of active days add no more force. */
const COUNTED_RUN = 10;
const DECAY_BY_IDLE_DAYS = [0, 5, 10, 15];

export function behaviourVariety(events: GrowthEvent[], now: Date, days = WEEK): number {
  return new Set(recentEvents(events, now, days).map((event) => event.actionType)).size;
}

const activeDays = (events: GrowthEvent[]): Set<Day> => new Set(events.filter(({ valid }) => valid).map(eventDay));

/** Days with growth in a row that end today. Comparing the ISO texts spares reading every date of a long log. */
export function activeRun(events: GrowthEvent[], now: Date): number {
  const times = events.filter(({ valid }) => valid).map(({ timestamp }) => timestamp);
  times.sort();
  /** Leaves out what has happened since that day, if anything has. */
  const skipSince = (day: Date): boolean => {
    const since = day.toISOString();
    const before = times.length;
    while (times.length > 0 && times.at(-1)! >= since) times.pop();
    return times.length < before;
  };
  skipSince(addDays(now, 1));
  let run = 0;
  while (skipSince(addDays(now, -run))) run += 1;
  return run;
}

/** Grows with the idle days before today; today may still become an active one. */
export function inactivityDecay(events: GrowthEvent[], now: Date): number {
  const active = activeDays(recentEvents(events, now, DECAY_BY_IDLE_DAYS.length));
  const idle = DECAY_BY_IDLE_DAYS.findIndex((_, days) => active.has(localDateStr(addDays(now, -1 - days))));
  return DECAY_BY_IDLE_DAYS.at(idle)!;
}

/** The momentum of the last seven days: at least 35, without an upper bound, not rounded. */
export function growthForce({ stats, events }: Growth, now: Date): number {
  const recent = recentEvents(events, now, WEEK);
  const shares = ATTRS.map((attr) => {
    const gained = recent.reduce((sum, { attribute, value }) => (attribute === attr ? sum + value : sum), 0);
    return gained / expForNextLevel(stats[attr].level);
  });
  const progress = shares.reduce((sum, share) => sum + share, 0) / ATTRS.length;
  return (
    50 +
    progress * 100 +
    activeRun(recentEvents(events, now, COUNTED_RUN), now) * 2 +
    Math.min(behaviourVariety(recent, now), 5) * 3 -
    inactivityDecay(events, now)
  );
}
