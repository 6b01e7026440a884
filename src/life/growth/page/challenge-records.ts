import { randomText } from '../../../base/data/shared/ids';
import { isRecord, recordsOf } from '../../../base/data/shared/objects';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { StoreKey, StoreValue } from '../../../shell/store/shared/keys';
import type { AchievementUnlock, ChallengeEvent, ChallengeInstance } from '../../../shell/store/shared/records';
import type { ChallengeProgress } from '../shared/challenge-progress';

const isText = (value: unknown): boolean => typeof value === 'string';

const SHAPES = {
  challengeInstances: Array.isArray,
  challengeEvents: Array.isArray,
  challengeProgress: isRecord,
  challengeActiveInstanceId: isText,
  userAchievements: Array.isArray,
} satisfies Partial<Record<StoreKey, (value: unknown) => boolean>>;
type ChallengeKey = keyof typeof SHAPES;

/** Earlier editions wrapped their lists together with a version. */
function unwrapped(value: unknown): unknown {
  return isRecord(value) && Array.isArray(value.data) ? value.data : value;
}

function read<K extends ChallengeKey>(key: K, fallback: StoreValue<K>): StoreValue<K> {
  const stored: unknown = Store.load(key);
  const value = SHAPES[key] === Array.isArray ? unwrapped(stored) : stored;
  return SHAPES[key](value) ? (value as StoreValue<K>) : fallback;
}

export const getInstances = (): ChallengeInstance[] => recordsOf(read('challengeInstances', []));
export const getEvents = (): ChallengeEvent[] => recordsOf(read('challengeEvents', []));
export const getProgress = (): ChallengeProgress => read('challengeProgress', {});
export const getAchievements = (): AchievementUnlock[] => recordsOf(read('userAchievements', []));
/** Of the achievements that are unlocked. */
export const unlockedIds = (): Set<string> => new Set(getAchievements().map(({ definitionId }) => definitionId));

export const getActiveInstanceId = (): string => read('challengeActiveInstanceId', '');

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
export function saveActiveInstanceId(id = ''): void {
  if (id !== getActiveInstanceId()) void keep({ challengeActiveInstanceId: id });
}

/** Of instances, events and unlocks. */
export const generateId = (): string => `c-${Date.now().toString(36)}-${randomText(5)}`;

/** `instanceId`: the challenge that earned it, none for global achievements. */
export function newUnlock(definitionId: string, instanceId = ''): AchievementUnlock {
  const unlockedAt = new Date().toISOString();
  return { id: generateId(), definitionId, instanceId, unlockedAt, equipped: false, equippedOrder: -1 };
}

/**
 * Takes values of a wrong shape out of the way, with a copy. Their keys are left without a file: the phone's sync then
 * fills them again, whereas it would read an empty value as everything deleted here.
 */
export function repairStoredValues(): void {
  for (const key of Object.keys(SHAPES) as ChallengeKey[]) {
    const stored: unknown = Store.load(key) ?? undefined;
    if (stored === undefined || SHAPES[key](stored)) continue;
    const list = unwrapped(stored);
    if (SHAPES[key] === Array.isArray && Array.isArray(list)) {
      void Store.save(key, list as StoreValue<typeof key>);
      continue;
    }
    console.warn(`[ChallengeStore] invalid data for ${key}, reset to default`);
    void Store.save('challengeSetAside', [
      ...Store.load('challengeSetAside', []),
      { key, value: stored, at: Date.now() },
    ]);
    void Store.invalidate(key);
  }
}
