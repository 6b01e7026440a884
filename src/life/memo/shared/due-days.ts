import {
  addDays,
  daysBetween,
  eveningDay,
  isDay,
  localDateStr,
  localTimeStr,
  parseDay,
  tsToLocalDate,
} from '../../../base/data/shared/dates';
import type { Day, Ms, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';

function monthsLater(date: Date, months: number, day: number): Date {
  const lastDay = new Date(date.getFullYear(), date.getMonth() + months + 1, 0).getDate();
  return new Date(date.getFullYear(), date.getMonth() + months, Math.min(day, lastDay));
}

/** The day of the month that a monthly task is meant for: on the last one of a short month it may be a later one. */
function dayMeant(due: Date, { day = 0 }: RepeatRule): number {
  const isLast = addDays(due, 1).getDate() === 1;
  return Math.max(due.getDate(), isLast ? day : 0);
}

/** At least 1. Synced and imported rules may hold an interval that is none. */
export function intervalOf(repeat: RepeatRule | null): number {
  return Math.max(1, Math.trunc(Number(repeat?.interval)) || 1);
}

function nextDate(from: Date, repeat: RepeatRule): Date | null {
  const interval = intervalOf(repeat);
  switch (repeat.type) {
    case 'daily':
      return addDays(from, interval);
    case 'weekly':
      return addDays(from, 7 * interval);
    case 'monthly':
      return monthsLater(from, interval, dayMeant(from, repeat));
    default:
      return null;
  }
}

/**
 * The due day after `dueDate`; null without a readable day or a known rule, and after the last day that the calendar
 * has. The 31st falls back to a month's last day.
 */
export function calcNextDueDate(dueDate: Day | null, repeat: RepeatRule | null): Day | null {
  const from = parseDay(dueDate);
  const next = from && repeat && nextDate(from, repeat);
  const day = next && localDateStr(next);
  return isDay(day) ? day : null;
}

/** The rule for the round on `dueDate`: in a short month it keeps the day that the task is meant for. */
export function ruleOn(dueDate: Day, task: TaskRecord, now: Ms): RepeatRule {
  const { type, interval } = task.repeat!;
  const day = dayMeant(parseDay(task.dueDate) ?? new Date(now), task.repeat!);
  const isCut = type === 'monthly' && day > parseDay(dueDate)!.getDate();
  return { type, interval, ...(isCut && { day }) };
}

/** Between two rounds, at most. */
const DAYS_BETWEEN = { daily: 1, weekly: 7, monthly: 31 };

/** The first round after `from` that doesn't lie before `earliest`. */
function roundAfter(from: Day, repeat: RepeatRule, earliest: Day): Day | null {
  const interval = intervalOf(repeat);
  const passed = Math.floor(daysBetween(from, earliest) / (DAYS_BETWEEN[repeat.type] * interval));
  for (let rounds = Math.max(1, passed); ; rounds++) {
    const day = calcNextDueDate(from, { ...repeat, interval: rounds * interval });
    if (!day || day >= earliest) return day;
  }
}

/**
 * The day that a finished task leaves behind: nobody catches up with what a pause has left out, and what is done early
 * isn't asked for again. What repeats by days is done for today, too, once its time has come. Without a readable due day
 * it counts from the tick.
 */
export function dayLeftBy({ dueDate, time, repeat, completedAt }: TaskRecord): Day | null {
  if (!repeat || !completedAt) return null;
  const tick = new Date(completedAt);
  const clock = localTimeStr(tick);
  const due = isDay(dueDate) ? dueDate : localDateStr(tick);
  // Whoever ticks what was due yesterday while the night still lasts has done it then.
  const isYesterdays = eveningDay(tick) < localDateStr(tick) && due < localDateStr(tick);
  const isForToday = repeat.type === 'daily' && (time || '') <= clock && !isYesterdays;
  return roundAfter(due, repeat, localDateStr(isForToday ? addDays(tick, 1) : tick));
}

/**
 * The day from today on for which an open task stands; of a repeating one that is overdue the next round's. Without a
 * day it repeats from the one on which it was added.
 */
export function comingDay({ completed, dueDate, repeat, createdAt }: TaskRecord, today: Day): Day | null {
  const from = dueDate ?? (repeat && tsToLocalDate(createdAt));
  if (completed || !isDay(from)) return null;
  if (from >= today) return from;
  return repeat && roundAfter(from, repeat, today);
}
