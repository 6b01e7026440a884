import type { Changes } from '../../../shell/store/page/keep';
import type { TrashEntry } from '../../../shell/store/shared/records';
import { replayDays } from '../shared/challenge-progress';
import { getEvents, getInstances, getProgress } from './challenge-records';

type Snapshot = Extract<TrashEntry, { type: 'challengeReset' }>['item'];

/** What a challenge held before it was restarted, with what has happened since. */
export function restoredChallenge({ instanceId, instance, progress, events }: Snapshot): Changes | null {
  if (!instanceId) return null;
  const current = getProgress();
  const days = progress && !current[instanceId] ? { ...current, [instanceId]: progress } : current;
  const known = new Set(getEvents().map(({ id }) => id));
  const challengeEvents = [...getEvents(), ...(events ?? []).filter(({ id }) => !known.has(id))];
  const { startDate, completedAt = null } = instance ?? {};
  return {
    challengeEvents,
    challengeProgress: replayDays(challengeEvents, days),
    challengeInstances: getInstances().map((other) =>
      startDate && other.id === instance.id ? { ...other, startDate, completedAt } : other,
    ),
  };
}
