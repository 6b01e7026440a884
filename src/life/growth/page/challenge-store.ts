import { localDateStr } from '../../../base/data/shared/dates';
import { followUp } from '../../../shell/modules/page/modules';
import { moveToTrash } from '../../../shell/recycle/page/trash';
import { Store } from '../../../shell/store/page/store';
import type { AchievementUnlock, ChallengeEvent, ChallengeInstance, Day } from '../../../shell/store/shared/records';
import { achievementsOfChallenge } from '../shared/achievement-definitions';
import { getChallengeDef } from '../shared/challenge-definitions';
import { type InstanceStats, isDayComplete, replayDays, statsOf } from '../shared/challenge-progress';
import {
  generateId,
  getAchievements,
  getActiveInstanceId,
  getEvents,
  getInstances,
  getProgress,
  newUnlock,
  repairStoredValues,
  saveAchievements,
  saveActiveInstanceId,
  saveEvents,
  saveInstances,
  saveProgress,
  unlockedIds,
} from './challenge-records';
import { checkGlobalAchievements } from './global-achievements';
import { addEvent, removeEvent } from './growth-engine';

const SCHEMA_VERSION = 1;
const MAX_ACTIVE = 3;

export const findInstance = (id: string): ChallengeInstance | null =>
  getInstances().find((instance) => instance.id === id) ?? null;

export const getActiveInstances = (): ChallengeInstance[] => getInstances().filter(({ status }) => status === 'active');

/** The one that the chat acts on. */
export function getActiveInstance(): ChallengeInstance | null {
  const id = getActiveInstanceId();
  return getActiveInstances().find((instance) => instance.id === id) ?? null;
}

/** Throws a message for the user when it is refused. */
export function startChallenge(definitionId: string): ChallengeInstance {
  if (getActiveInstances().length >= MAX_ACTIVE) throw new Error('最多同时进行 3 个挑战');
  if (!getChallengeDef(definitionId)) throw new Error('挑战定义不存在');
  const instance: ChallengeInstance = {
    id: generateId(),
    definitionId,
    status: 'active',
    startDate: localDateStr(),
    completedAt: null,
    version: SCHEMA_VERSION,
  };
  saveInstances([...getInstances(), instance]);
  saveActiveInstanceId(instance.id);
  return instance;
}

function changeInstance(id: string, change: Partial<ChallengeInstance>): void {
  if (!findInstance(id)) return;
  saveInstances(getInstances().map((instance) => (instance.id === id ? { ...instance, ...change } : instance)));
}

function endInstance(id: string, change: Partial<ChallengeInstance>): void {
  changeInstance(id, change);
  if (getActiveInstanceId() === id) saveActiveInstanceId();
}

export const completeInstance = (id: string): void =>
  endInstance(id, { status: 'completed', completedAt: new Date().toISOString() });
export const abandonInstance = (id: string): void => endInstance(id, { status: 'abandoned' });

export function deleteInstance(id: string): void {
  const progress = getProgress();
  const days = progress[id];
  if (days) {
    const archived = Object.entries(days).map(([day, snapshot]) => [day, { ...snapshot, _archived: true }]);
    saveProgress({ ...progress, [id]: Object.fromEntries(archived) });
  }
  endInstance(id, { status: 'deleted' });
}

/** Begins a running challenge anew; its check-ins go to the recycle bin. Throws a message for the user when it is refused. */
export function resetInstance(id: string): ChallengeInstance {
  const instance = findInstance(id);
  if (!instance) throw new Error('挑战不存在');
  if (instance.status !== 'active') throw new Error('只有进行中的挑战可以重置');
  const { [id]: progress = null, ...others } = getProgress();
  const events = getEvents().filter((event) => event.instanceId === id);
  moveToTrash('challengeReset', { instanceId: id, instance, progress, events }, '挑战 的重置前进度');
  // The log first: as long as it holds the check-ins, their days come back.
  saveEvents(getEvents().filter((event) => event.instanceId !== id));
  if (progress) saveProgress(others);
  changeInstance(id, { startDate: localDateStr(), completedAt: null });
  return findInstance(id)!;
}

export function getNextSeq(): number {
  return getEvents().reduce((last, { seq }) => Math.max(last, seq || 0), 0) + 1;
}

type EventDetails = Pick<ChallengeEvent, 'instanceId' | 'itemId' | 'achievementId' | 'date' | 'eventType' | 'actor'>;

function appendEvent({ instanceId, ...details }: EventDetails): ChallengeEvent {
  const event: ChallengeEvent = {
    id: generateId(),
    seq: getNextSeq(),
    instanceId,
    definitionId: findInstance(instanceId)?.definitionId ?? '',
    ...details,
    recordedAt: new Date().toISOString(),
  };
  saveEvents([...getEvents(), event]);
  return event;
}

/** Checks an item of a day or takes the check back. Call `checkAchievements` once after the last one. */
export function recordItemEvent(
  instanceId: string,
  itemId: string,
  action: 'complete' | 'uncomplete',
  actor: 'manual' | 'ai' = 'manual',
  date: Day = localDateStr(),
): ChallengeEvent {
  const eventType = action === 'complete' ? 'item_complete' : 'item_uncomplete';
  const event = appendEvent({ instanceId, itemId, date, eventType, actor });
  rebuildSnapshots();
  const source = `${instanceId}-${itemId}`;
  followUp(() => {
    if (action === 'complete') addEvent('challenge-checkin', source, { instanceId, itemId, date });
    else removeEvent('challenge-checkin', source, date);
  });
  return event;
}

/** Brings the day snapshots in line with the log. */
export function rebuildSnapshots(): void {
  const before = getProgress();
  const progress = replayDays(getEvents(), before);
  if (progress !== before) saveProgress(progress);
}

/** That day's items, true when done; null for a day without check-ins. */
export function getDailyState(instanceId: string, date: Day): Record<string, boolean> | null {
  const snapshot = getProgress()[instanceId]?.[date];
  if (!snapshot) return null;
  return Object.fromEntries(Object.entries(snapshot).filter(([name]) => !name.startsWith('_')));
}

export function isDayAllCompleted(instanceId: string, date: Day): boolean {
  const definition = getChallengeDef(findInstance(instanceId)?.definitionId ?? '');
  return definition !== null && isDayComplete(definition, getProgress()[instanceId]?.[date]);
}

export function computeInstanceStats(instanceId: string): InstanceStats {
  const definition = getChallengeDef(findInstance(instanceId)?.definitionId ?? '');
  return definition ? statsOf(definition, getProgress()[instanceId]) : { totalDays: 0, maxStreak: 0 };
}

/** Unlocks what this instance has earned, each achievement once for good. Gives the new ones. */
export function checkAchievements(instanceId: string): AchievementUnlock[] {
  const instance = findInstance(instanceId);
  if (!instance) return [];
  const stats = computeInstanceStats(instanceId);
  const unlocked = unlockedIds();
  const earned = achievementsOfChallenge(instance.definitionId).filter(
    ({ id, rule }) =>
      !unlocked.has(id) && (rule.type === 'total_days' ? stats.totalDays : stats.maxStreak) >= rule.days,
  );
  const fresh = earned.map(({ id }) => {
    const event = { instanceId, achievementId: id, date: localDateStr() };
    appendEvent({ ...event, eventType: 'achievement_unlocked', actor: 'system' });
    return newUnlock(id, instanceId);
  });
  if (fresh.length > 0) saveAchievements([...getAchievements(), ...fresh]);
  return fresh;
}

/** At every start, before the pages of the challenges. */
export function bootstrap(): void {
  try {
    repairStoredValues();
    rebuildSnapshots();
    Store.on('challengeEvents', rebuildSnapshots);
    Store.on('challengeProgress', rebuildSnapshots);
    const active = getActiveInstances();
    if (!getActiveInstance()) saveActiveInstanceId(active[0]?.id);
    checkGlobalAchievements();
  } catch (error) {
    console.error('[ChallengeStore] bootstrap failed', error);
  }
}
