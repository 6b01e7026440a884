import type { TrashEntry } from '../../../shell/store/shared/records';
import { getEvents, getInstances, getProgress, saveEvents, saveInstances, saveProgress } from './challenge-records';

type Snapshot = Extract<TrashEntry, { type: 'challengeReset' }>['item'];

/** Brings back what a challenge held before it was restarted, and keeps what has happened since. */
export function restoreChallenge({ instanceId, instance, progress, events }: Snapshot): boolean {
  if (!instanceId) return false;

  const current = getProgress();
  if (progress && !current[instanceId]) saveProgress({ ...current, [instanceId]: progress });

  const log = getEvents();
  const known = new Set(log.map(({ id }) => id));
  const missing = (events ?? []).filter(({ id }) => !known.has(id));
  if (missing.length > 0) saveEvents([...log, ...missing]);

  if (instance?.id) {
    const { startDate, completedAt = null } = instance;
    saveInstances(
      getInstances().map((other) => (other.id === instance.id ? { ...other, startDate, completedAt } : other)),
    );
  }
  return true;
}
