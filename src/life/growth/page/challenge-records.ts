/*
 * Reads and writes the stored data of the challenges and makes ids and unlock records. The getters
 * ask the store on every call and give an empty value for an absent key. The savers replace the
 * whole value, so a caller builds the new one from what the getter gives. They don't wait for the
 * disk or report its answer; code that needs the answer calls `keep` itself.
 */
import { randomText } from '../../../base/data/shared/ids';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { AchievementUnlock, ChallengeEvent, ChallengeInstance } from '../../../shell/store/shared/records';
import type { ChallengeProgress } from '../shared/challenge-progress';

export const getInstances = (): ChallengeInstance[] => Store.load('challengeInstances', []);
export const getEvents = (): ChallengeEvent[] => Store.load('challengeEvents', []);
/**
 * Keyed by instance id, then by day.
 */
export const getProgress = (): ChallengeProgress => Store.load('challengeProgress', {});
/** Two devices may each have unlocked the same one: it counts once, and is worn when one of them wears it. */
export function getAchievements(): AchievementUnlock[] {
  const all = Store.load('userAchievements', []);
  // Rank among doubles: a worn one counts by its order, one that is not worn as -1.
  const worn = (unlock: AchievementUnlock): number => (unlock.equipped ? unlock.equippedOrder : -1);
  const isDouble = (unlock: AchievementUnlock, place: number): boolean =>
    all.some((other, index) => {
      // Compares one unlock with the others of the same achievement. Of two worn with the orders 5
      // and 9 the 9 stays. At equal rank the earlier one in the list stays; without that rule the
      // two would remove each other and the seal would be lost.
      if (other.definitionId !== unlock.definitionId || other === unlock) return false;
      return worn(other) > worn(unlock) || (worn(other) === worn(unlock) && index < place);
    });
  // Without doubles the loaded array is passed on as it is.
  return all.some(isDouble) ? all.filter((unlock, place) => !isDouble(unlock, place)) : all;
}
/** Of the achievements that are unlocked. */
export const unlockedIds = (): Set<string> => new Set(getAchievements().map(({ definitionId }) => definitionId));

/**
 * Empty when the chat follows no challenge.
 */
export const getActiveInstanceId = (): string => Store.load('challengeActiveInstanceId', '');

export function saveInstances(instances: ChallengeInstance[]): void {
  void keep({ challengeInstances: instances });
}
/** The days of its check-ins follow. */
export function saveEvents(events: ChallengeEvent[]): void {
  void keep({ challengeEvents: events });
}
export function saveProgress(progress: ChallengeProgress): void {
  void keep({ challengeProgress: progress });
}
export function saveAchievements(unlocks: AchievementUnlock[]): void {
  void keep({ userAchievements: unlocks });
}
/**
 * Called without an id it clears the choice. Writing only on a change keeps an absent key absent,
 * since the getter gives '' for it too.
 */
export function saveActiveInstanceId(id = ''): void {
  if (id !== getActiveInstanceId()) void keep({ challengeActiveInstanceId: id });
}

/** Of instances, events and unlocks. */
export const generateId = (): string => `c-${Date.now().toString(36)}-${randomText(5)}`;

/** `instanceId`: the challenge that earned it, none for global achievements. */
export function newUnlock(definitionId: string, instanceId = ''): AchievementUnlock {
  const unlockedAt = new Date().toISOString();
  // A new seal is not worn, and -1 is the same rank that `getAchievements` gives to one that is
  // not worn.
  return { id: generateId(), definitionId, instanceId, unlockedAt, equipped: false, equippedOrder: -1 };
}
