import { DAY_MS } from '../../../base/data/shared/dates';
import type { CronJob } from '../../../shell/store/shared/records';
import { dueAfter } from '../shared/job-check';

/** What is due at a time of day and for longer than this isn't made up for any more. */
export const CATCH_UP_MS = 2 * 3_600_000;

/**
 * Like `dueAfter`, but nothing is done a second time. A clock since put right may show the last run up to a day ahead: then
 * the time that it was for is done, and those before it aren't.
 */
function nextDue(job: CronJob, from: number, now = from): number | null {
  const { type, lastRunAt } = job;
  if (type !== 'cron' || lastRunAt === null || lastRunAt > now + DAY_MS) return dueAfter(job, from);
  if (lastRunAt <= now) return dueAfter(job, Math.max(from, lastRunAt));
  const next = dueAfter(job, from);
  if (next === null || next > lastRunAt) return next;
  const later = dueAfter(job, next);
  const isDone = later === null || later > lastRunAt;
  return isDone ? later : next;
}

/** A one-time job that was given another time during its run keeps that. */
export const dueAfterRun = (job: CronJob, finishedAt: number): number | null =>
  job.type === 'at' ? job.nextRunAt : nextDue(job, finishedAt);

/** Too late for a job with times of its own. One that comes at intervals is made up for whenever the computer is on again. */
export const isMissed = ({ type, nextRunAt }: CronJob, now: number): boolean =>
  type !== 'every' && now - nextRunAt! > CATCH_UP_MS;

/** A time of a `cron` job that has passed within the last two hours still counts: the newest of them. */
export function dueAfterMissed(job: CronJob, now: number): number | null {
  if (job.type === 'at') return null;
  let due = nextDue(job, now - CATCH_UP_MS, now);
  while (due !== null && due <= now) {
    const later = dueAfter(job, due);
    if (later === null || later > now) break;
    due = later;
  }
  return due;
}

/** The due time as it should be, whatever clock and time zone the stored one was counted with. */
export function correctedDue(job: CronJob, now: number, isNewZone: boolean): number | null {
  const { type, nextRunAt, lastRunAt, createdAt } = job;
  if (type === 'at') {
    const moment = dueAfter(job, now);
    // Recorded as missed, unless the clock was wrong then. One that has run and failed isn't done again.
    const isAhead = moment !== null && moment > now - CATCH_UP_MS && !(lastRunAt !== null && lastRunAt >= moment);
    return nextRunAt === null && !isAhead ? null : moment;
  }
  const latest = nextDue(job, now);
  if (latest === null) return null;
  if (!Number.isFinite(nextRunAt))
    return type === 'cron' ? latest : Math.min(latest, dueAfter(job, lastRunAt ?? createdAt ?? now)!);
  return isNewZone && type === 'cron' && nextRunAt! > now ? latest : Math.min(latest, nextRunAt!);
}
