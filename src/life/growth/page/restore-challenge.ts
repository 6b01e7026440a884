import { eveningDay } from '../../../base/data/shared/dates';
import type { Changes } from '../../../shell/store/page/keep';
import type { ChallengeInstance, TrashEntry } from '../../../shell/store/shared/records';
import { getChallengeDef } from '../shared/challenge-definitions';
import { hasEnded, replayDays } from '../shared/challenge-progress';
import { generateId, getEvents, getInstances, getProgress } from './challenge-records';

type Snapshot = Extract<TrashEntry, { type: 'challengeReset' }>['item'];

/**
 * What a challenge held before it was restarted. While that still runs, what has happened since belongs to it; when it has
 * ended, it stands beside the one that has begun since.
 */
export function restoredChallenge(snapshot: Snapshot): Changes | null {
  const { instanceId, instance, events } = snapshot;
  if (!instanceId) return null;
  const definition = getChallengeDef(instance?.definitionId ?? '');
  const isPast = definition !== null && hasEnded(instance, definition, eveningDay());
  return isPast && getInstances().some(({ id }) => id === instanceId)
    ? besideTheNext({ ...snapshot, events: events ?? [] })
    : inPlaceOfTheNext(snapshot);
}

function besideTheNext({ instanceId, instance, progress, events }: Snapshot): Changes {
  const id = generateId();
  const own = events.map((event) => ({ ...event, id: generateId(), instanceId: id }));
  const challengeEvents = [...getEvents(), ...own];
  return {
    challengeEvents,
    challengeProgress: replayDays(challengeEvents, { ...getProgress(), ...(progress && { [id]: progress }) }),
    // The last one is the present one.
    challengeInstances: getInstances().flatMap((other) =>
      other.id === instanceId ? [{ ...instance, id }, other] : [other],
    ),
  };
}

function inPlaceOfTheNext({ instanceId, instance, progress, events }: Snapshot): Changes {
  const current = getProgress();
  const days = progress && !current[instanceId] ? { ...current, [instanceId]: progress } : current;
  const known = new Set(getEvents().map(({ id }) => id));
  const challengeEvents = [...getEvents(), ...(events ?? []).filter(({ id }) => !known.has(id))];
  const { startDate, completedAt = null } = instance ?? {};
  // Whoever takes back several restarts may begin with the first.
  const isLater = (other: ChallengeInstance): boolean => !!startDate && !(other.startDate <= startDate);
  return {
    challengeEvents,
    challengeProgress: replayDays(challengeEvents, days),
    challengeInstances: getInstances().map((other) =>
      other.id === instanceId && isLater(other) ? { ...other, startDate, completedAt } : other,
    ),
  };
}
