/*
 * Merges a snapshot into the challenge store, each part by its own rule, and returns false without
 * touching anything if the store or the instance's id is missing.
 */
import { modules } from '../../modules/page/modules';
import type { TrashEntry } from '../../store/shared/records';

type Snapshot = Extract<TrashEntry, { type: 'challengeReset' }>['item'];

/** Brings back what a challenge held before it was restarted, and keeps what has happened since. */
export function restoreChallenge({ instanceId, instance, progress, events }: Snapshot): boolean {
  const store = modules.ChallengeStore;
  if (!store || !instanceId) return false;

  const current = store.getProgress();
  // Only fills a gap: progress made since the restart wins over the old one.
  if (progress && !current[instanceId]) store.saveProgress({ ...current, [instanceId]: progress });

  const log = store.getEvents();
  // With b and c in the log and a and b in the snapshot, only a is added, at the end.
  const known = new Set(log.map(({ id }) => id));
  const missing = (events ?? []).filter(({ id }) => !known.has(id));
  if (missing.length > 0) store.saveEvents([...log, ...missing]);

  if (instance?.id) {
    // A snapshot without `completedAt` sets it to null; the other fields of the instance stay as
    // they are now.
    const { startDate, completedAt = null } = instance;
    store.saveInstances(
      store.getInstances().map((other) => (other.id === instance.id ? { ...other, startDate, completedAt } : other)),
    );
  }
  return true;
}
