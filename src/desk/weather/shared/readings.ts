import { HOUR_MS } from '../../../base/data/shared/dates';
import type { ForecastHour, Ms, Reading } from '../../../shell/store/shared/records';

const MOST_HOURS = 24;

/** A number, or a text that begins with one. 0 is a reading; null and "" are none. */
export function reading(value: unknown, round: (value: number) => number = (exact) => exact): Reading {
  const number = Number.parseFloat(String(value));
  // Without the sign of a rounded -0.4.
  return Number.isFinite(number) ? round(number) + 0 : '--';
}

export const whole = (value: unknown): Reading => reading(value, Math.round);

export interface HourReading extends Omit<ForecastHour, 'time' | 'date_label'> {
  at: Ms;
  /** On the place's own clocks: "2026-03-04T10:00". */
  local: string;
}

/** The coming hours, the running one first, by the clocks of their place. */
export function comingHours(hours: readonly HourReading[], now: Ms): ForecastHour[] {
  let isLabelled = false;
  return hours
    .filter(({ at }) => at + HOUR_MS > now)
    .slice(0, MOST_HOURS)
    .map(({ at, local, ...readings }) => {
      const today = new Date(now + Date.parse(`${local}Z`) - at).toISOString().slice(0, 10);
      const isTomorrow = !isLabelled && local.slice(0, 10) !== today;
      isLabelled ||= isTomorrow;
      return { time: `${local.slice(11, 13)}:00`, date_label: isTomorrow ? '明天' : '', ...readings };
    });
}
