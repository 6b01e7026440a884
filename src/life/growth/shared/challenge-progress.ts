import { addDays, daysBetween, localDateStr, parseDay } from '../../../base/data/shared/dates';
import { longestRun } from '../../../base/data/shared/days-in-a-row';
import { compareText } from '../../../base/data/shared/text';
import type { ChallengeDaySnapshot, ChallengeEvent, ChallengeInstance, Day } from '../../../shell/store/shared/records';
import type { ChallengeDefinition } from './challenge-definitions';

/** Day snapshots by instance id and date. */
export type ChallengeProgress = Record<string, Record<Day, ChallengeDaySnapshot>>;

/** A log merged with the phone's is not in the order in which things happened. */
function inOrderOfRecording(events: readonly ChallengeEvent[]): ChallengeEvent[] {
  return [...events].sort((a, b) => compareText(a.recordedAt, b.recordedAt) || a.seq - b.seq);
}

/**
 * Every day that has check-ins in the log, replayed; other days stay as they are. The same object when nothing differs.
 * The log merges record by record with the phone and the snapshots as one value, so either may bring days the other lacks.
 */
export function replayDays(events: readonly ChallengeEvent[], progress: ChallengeProgress): ChallengeProgress {
  const replayed = new Map<string, Map<Day, ChallengeDaySnapshot>>();
  for (const { instanceId, date, itemId, eventType } of inOrderOfRecording(events)) {
    if (!itemId || eventType === 'achievement_unlocked') continue;
    const days = replayed.get(instanceId) ?? new Map<Day, ChallengeDaySnapshot>();
    replayed.set(instanceId, days);
    const archived = progress[instanceId]?.[date]?._archived ?? false;
    days.set(date, { ...(days.get(date) ?? { _archived: archived }), [itemId]: eventType === 'item_complete' });
  }
  let differs = false;
  const result = { ...progress };
  for (const [instanceId, days] of replayed) {
    for (const [date, snapshot] of days) {
      if (isSame(snapshot, progress[instanceId]?.[date])) continue;
      differs = true;
      result[instanceId] = { ...result[instanceId], [date]: snapshot };
    }
  }
  return differs ? result : progress;
}

function isSame(a: ChallengeDaySnapshot, b: ChallengeDaySnapshot | undefined): boolean {
  if (!b) return false;
  const names = Object.keys(a);
  return names.length === Object.keys(b).length && names.every((name) => a[name] === b[name]);
}

export function isDayComplete({ items }: ChallengeDefinition, snapshot: ChallengeDaySnapshot | undefined): boolean {
  return snapshot !== undefined && items.every(({ id }) => snapshot[id] === true);
}

export interface InstanceStats {
  totalDays: number;
  maxStreak: number;
}

/** Counts complete days from the start to the challenge's last one: a phone may bring others back after a restart. */
export function statsOf(
  definition: ChallengeDefinition,
  { startDate }: ChallengeInstance,
  days: Record<Day, ChallengeDaySnapshot> = {},
): InstanceStats {
  const end = offsetDate(startDate, definition.durationDays);
  const complete = Object.keys(days).filter(
    (day) => day >= startDate && day < end && isDayComplete(definition, days[day]),
  );
  return { totalDays: complete.length, maxStreak: longestRun(complete) };
}

/** 1 on the day of the start; goes on counting after the last day. */
export function getDayIndex(instance: ChallengeInstance | null, date: Day): number {
  return instance?.startDate && date ? Math.max(1, daysBetween(instance.startDate, date) + 1) : 1;
}

/** After its last day a challenge has ended, though its stored status stays "active", which 重置挑战 asks for. */
export const hasEnded = (instance: ChallengeInstance, definition: ChallengeDefinition | null, today: Day): boolean =>
  definition !== null && getDayIndex(instance, today) > definition.durationDays;

export function offsetDate(startDate: Day, days: number): Day {
  return localDateStr(addDays(parseDay(startDate) ?? new Date(), days));
}
