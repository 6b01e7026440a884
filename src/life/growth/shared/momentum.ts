import { addDays, localDateStr } from '../../../base/data/shared/dates';
import type { Day, GrowthEvent } from '../../../shell/store/shared/records';
import { ATTRS, expForNextLevel } from './attributes';
import { eventDay, type Growth } from './behaviours';

const WEEK = 7;
const DECAY_BY_IDLE_DAYS = [0, 5, 10, 15];

/** The valid events of the last `days` local days, today included. */
export function recentEvents(events: GrowthEvent[], now: Date, days = WEEK): GrowthEvent[] {
  const since = addDays(now, 1 - days).toISOString();
  return events.filter((event) => event.valid && event.timestamp >= since);
}

export function behaviourVariety(events: GrowthEvent[], now: Date, days = WEEK): number {
  return new Set(recentEvents(events, now, days).map((event) => event.actionType)).size;
}

export function activeDays(events: GrowthEvent[]): Set<Day> {
  return new Set(events.filter((event) => event.valid).map(eventDay));
}

/** Days with growth in a row that end today. */
export function activeRun(active: Set<Day>, now: Date): number {
  let run = 0;
  while (active.has(localDateStr(addDays(now, -run)))) run += 1;
  return run;
}

/** Grows with the idle days before today; today may still become an active one. */
export function inactivityDecay(active: Set<Day>, now: Date): number {
  const idle = DECAY_BY_IDLE_DAYS.findIndex((_, days) => active.has(localDateStr(addDays(now, -1 - days))));
  return DECAY_BY_IDLE_DAYS.at(idle)!;
}

/** The momentum of the last seven days: at least 35, without an upper bound, not rounded. */
export function growthForce({ stats, events }: Growth, now: Date): number {
  const recent = recentEvents(events, now);
  const shares = ATTRS.map((attr) => {
    const gained = recent.reduce((sum, { attribute, value }) => (attribute === attr ? sum + value : sum), 0);
    return gained / expForNextLevel(stats[attr].level);
  });
  const progress = shares.reduce((sum, share) => sum + share, 0) / ATTRS.length;
  const active = activeDays(events);
  const variety = new Set(recent.map((event) => event.actionType)).size;
  return (
    50 +
    progress * 100 +
    Math.min(activeRun(active, now), 10) * 2 +
    Math.min(variety, 5) * 3 -
    inactivityDecay(active, now)
  );
}
