/*
 * Runs the challenges: it starts, ends and resets them, records check-ins and works out what these
 * have earned. The log of events is the source; the day snapshots are replayed from it, and stats
 * and achievements are computed from the snapshots. State lives in the store, apart from a flag
 * that tells whether the last snapshots were kept. `bootstrap` has to run at the start, because it
 * rebuilds the snapshots and installs the listeners that keep them in line with a log changed
 * elsewhere.
 */
import { eveningDay } from '../../../base/data/shared/dates';
import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { AchievementUnlock, ChallengeEvent, ChallengeInstance, Day } from '../../../shell/store/shared/records';
import { achievementsOfChallenge } from '../shared/achievement-definitions';
import { getChallengeDef } from '../shared/challenge-definitions';
import { hasEnded, type InstanceStats, isDayComplete, replayDays, statsOf } from '../shared/challenge-progress';
import {
  generateId,
  getAchievements,
  getActiveInstanceId,
  getEvents,
  getInstances,
  getProgress,
  newUnlock,
  saveActiveInstanceId,
  saveInstances,
  saveProgress,
  unlockedIds,
} from './challenge-records';
import { checkGlobalAchievements } from './global-achievements';
import { addEvent, followOtherDevices, init, removeEvent } from './growth-engine';

const SCHEMA_VERSION = 1;
/**
 * The message in `refuseMoreThanMax` names this number as well, and so do the tests.
 */
const MAX_ACTIVE = 3;

export const findInstance = (id: string): ChallengeInstance | null =>
  getInstances().find((instance) => instance.id === id) ?? null;

/** Still on its way. */
export const isRunning = (instance: ChallengeInstance): boolean =>
  instance.status === 'active' && !hasEnded(instance, getChallengeDef(instance.definitionId), eveningDay());

/**
 * Leaves out runs whose days are over although their status is 'active', so they take up none of
 * the places.
 */
export const getActiveInstances = (): ChallengeInstance[] => getInstances().filter(isRunning);

/** The one that the chat acts on. */
export function getActiveInstance(): ChallengeInstance | null {
  const id = getActiveInstanceId();
  // Looks among the running ones, so a stored id whose run has ended since gives null, though the
  // id itself is still saved.
  return getActiveInstances().find((instance) => instance.id === id) ?? null;
}

function refuseMoreThanMax(): void {
  if (getActiveInstances().length >= MAX_ACTIVE) throw new Error('最多同时进行 3 个挑战');
}

/** Throws a message for the user when it is refused. */
export function startChallenge(definitionId: string): ChallengeInstance {
  // All refusals come before the first write, so a refused start changes nothing.
  refuseMoreThanMax();
  if (!getChallengeDef(definitionId)) throw new Error('挑战定义不存在');
  const instance: ChallengeInstance = {
    id: generateId(),
    definitionId,
    status: 'active',
    startDate: eveningDay(),
    completedAt: null,
    version: SCHEMA_VERSION,
  };
  // The new instance and the id that points to it are kept in one go, so that the chat doesn't
  // follow a run missing from the list. A new challenge takes over the chat from the one before.
  void keep({ challengeInstances: [...getInstances(), instance], challengeActiveInstanceId: instance.id });
  return instance;
}

/**
 * Gives a new list with a changed copy of that instance; with an unknown id the contents stay the
 * same.
 */
const withChange = (id: string, change: Partial<ChallengeInstance>): ChallengeInstance[] =>
  getInstances().map((instance) => (instance.id === id ? { ...instance, ...change } : instance));

function endInstance(id: string, change: Partial<ChallengeInstance>): void {
  if (findInstance(id)) saveInstances(withChange(id, change));
  // No other running challenge takes its place here; `bootstrap` chooses one at the next start.
  if (getActiveInstanceId() === id) saveActiveInstanceId();
}

export const completeInstance = (id: string): void =>
  endInstance(id, { status: 'completed', completedAt: new Date().toISOString() });
export const abandonInstance = (id: string): void => endInstance(id, { status: 'abandoned' });

/**
 * The instance stays in the list with the status 'deleted', and its days stay too, marked as
 * archived.
 */
export function deleteInstance(id: string): void {
  const progress = getProgress();
  const days = progress[id];
  if (days) {
    // The underscore sets the mark apart from the items: `getDailyState` leaves such names out.
    const archived = Object.entries(days).map(([day, snapshot]) => [day, { ...snapshot, _archived: true }]);
    saveProgress({ ...progress, [id]: Object.fromEntries(archived) });
  }
  endInstance(id, { status: 'deleted' });
}

/** Begins a running challenge, or one that has ended, anew; its check-ins go to the recycle bin. Throws a message for the user when it is refused. */
export function resetInstance(id: string): ChallengeInstance {
  const instance = findInstance(id);
  if (!instance) throw new Error('挑战不存在');
  if (instance.status !== 'active') throw new Error('只有进行中的挑战可以重置');
  // A running challenge already has its place, but an ended one takes a new one. With three others
  // running, the ended one is therefore refused.
  if (!isRunning(instance)) refuseMoreThanMax();
  // Splits off the days of this run; null when it has none.
  const { [id]: progress = null, ...others } = getProgress();
  const isOwn = ({ instanceId }: ChallengeEvent): boolean => instanceId === id;
  // `instance` is the record from before the change, so the bin also keeps the old start date.
  const item = { instanceId: id, instance, progress, events: getEvents().filter(isOwn) };
  // Removal and new start date go together. Events left behind from the day of the reset would be
  // replayed and count for the new run.
  void discard([{ type: 'challengeReset', item, label: '挑战 的重置前进度' }], {
    challengeEvents: getEvents().filter((event) => !isOwn(event)),
    challengeProgress: others,
    challengeInstances: withChange(id, { startDate: eveningDay(), completedAt: null }),
  });
  // Another running challenge that the chat follows keeps its place; this one steps in only when
  // there is none.
  if (!getActiveInstance()) saveActiveInstanceId(id);
  // Read again, because `instance` still has the old start date.
  return findInstance(id)!;
}

/**
 * One above the highest number in the log, not its length, as a reset takes events out. An empty
 * log gives 1, and an event without a number counts as 0.
 */
export function getNextSeq(): number {
  return getEvents().reduce((last, { seq }) => Math.max(last, seq || 0), 0) + 1;
}

type EventDetails = Pick<ChallengeEvent, 'instanceId' | 'itemId' | 'achievementId' | 'date' | 'eventType' | 'actor'>;

/**
 * The number comes from the saved log, so several events made before a save would all get the same
 * one; `checkAchievements` spreads them itself. An unknown instance gives an empty `definitionId`.
 */
function newEvent({ instanceId, ...details }: EventDetails): ChallengeEvent {
  return {
    id: generateId(),
    seq: getNextSeq(),
    instanceId,
    definitionId: findInstance(instanceId)?.definitionId ?? '',
    ...details,
    recordedAt: new Date().toISOString(),
  };
}

/** Checks an item of a day or takes the check back. What that earns follows by itself. */
export function recordItemEvent(
  instanceId: string,
  itemId: string,
  action: 'complete' | 'uncomplete',
  actor: 'manual' | 'ai' = 'manual',
  date: Day = eveningDay(),
): ChallengeEvent {
  // Taking a check back adds an event of its own; the earlier one stays in the log.
  const eventType = action === 'complete' ? 'item_complete' : 'item_uncomplete';
  const event = newEvent({ instanceId, itemId, date, eventType, actor });
  const challengeEvents = [...getEvents(), event];
  // The same text for checking and taking back, so that the second finds what the first has added.
  // The day is passed separately, since an item can be checked on many days.
  const source = `${instanceId}-${itemId}`;
  // The log and the snapshots replayed from it are kept together. What follows is handed over as a
  // callback, because `checkAchievements` reads its stats from the store and needs the new day
  // there.
  void keep({ challengeEvents, challengeProgress: replayDays(challengeEvents, getProgress()) }, () => {
    if (action === 'complete') addEvent('challenge-checkin', source, { instanceId, itemId, date });
    else removeEvent('challenge-checkin', source, date);
    checkAchievements(instanceId);
  });
  return event;
}

/** Whether the disk took the last snapshots. */
let isKept = true;

/** Brings the day snapshots in line with the log. */
function rebuildSnapshots(): void {
  const before = getProgress();
  const challengeProgress = replayDays(getEvents(), before);
  // The same object back means that nothing was out of line. This also ends the circle: saving the
  // snapshots calls this function again through the listener, and that second pass writes nothing.
  if (challengeProgress === before) return;
  void keep({ challengeProgress }).then((answer) => {
    // After a refusal the listener on the snapshots stands still. A change of the log still leads
    // to a new try, and a success sets the flag again.
    isKept = answer;
  });
}

/** That day's items, true when done; null for a day without check-ins. */
export function getDailyState(instanceId: string, date: Day): Record<string, boolean> | null {
  const snapshot = getProgress()[instanceId]?.[date];
  if (!snapshot) return null;
  return Object.fromEntries(Object.entries(snapshot).filter(([name]) => !name.startsWith('_')));
}

export function isDayAllCompleted(instanceId: string, date: Day): boolean {
  const definition = getChallengeDef(findInstance(instanceId)?.definitionId ?? '');
  // The definition decides which items a day needs. An instance or definition that is gone gives
  // false.
  return definition !== null && isDayComplete(definition, getProgress()[instanceId]?.[date]);
}

export function computeInstanceStats(instanceId: string): InstanceStats {
  const instance = findInstance(instanceId);
  const definition = getChallengeDef(instance?.definitionId ?? '');
  // With the instance or its definition gone, the figures are zero and the pages can draw without
  // a check of their own.
  return instance && definition
    ? statsOf(definition, instance, getProgress()[instanceId])
    : { totalDays: 0, maxStreak: 0 };
}

/** Unlocks what this instance has earned, each achievement once for good. Gives the new ones. */
export function checkAchievements(instanceId: string): AchievementUnlock[] {
  const instance = findInstance(instanceId);
  if (!instance) return [];
  const stats = computeInstanceStats(instanceId);
  const unlocked = unlockedIds();
  // A 'total_days' rule looks at all complete days, any other rule at the longest run. With a
  // total of 7 and a run of 6, a total rule of 7 days is met and a run rule of 7 is not.
  const earned = achievementsOfChallenge(instance.definitionId).filter(
    ({ id, rule }) =>
      !unlocked.has(id) && (rule.type === 'total_days' ? stats.totalDays : stats.maxStreak) >= rule.days,
  );
  const fresh = earned.map(({ id }) => newUnlock(id, instanceId));
  // None of these events is saved yet, so `getNextSeq` gives the same number for each, and the
  // index sets them apart: after a last number of 41, two seals get 42 and 43.
  const events = earned.map(({ id: achievementId }, index) => {
    const details = { instanceId, achievementId, date: eveningDay() };
    return {
      ...newEvent({ ...details, eventType: 'achievement_unlocked', actor: 'system' }),
      seq: getNextSeq() + index,
    };
  });
  // Unlocks and their events are kept together. When nothing was earned nothing is written, which
  // keeps an absent key absent.
  if (fresh.length > 0)
    void keep({ challengeEvents: [...getEvents(), ...events], userAchievements: [...getAchievements(), ...fresh] });
  return fresh;
}

/** At every start, before the pages of the challenges. */
export function bootstrap(): void {
  // An error is logged and goes no further, so the start of the app can continue; the steps after
  // the failed one are then skipped.
  try {
    init();
    followOtherDevices();
    rebuildSnapshots();
    // Subscribed after the first rebuild. Events that arrive without `recordItemEvent`, such as
    // those of another device, reach the snapshots this way.
    Store.on('challengeEvents', rebuildSnapshots);
    // What a full disk had taken back would be made and taken back without end.
    Store.on('challengeProgress', () => isKept && rebuildSnapshots());
    const active = getActiveInstances();
    // A choice that is still running stays. Otherwise the first running challenge is taken, and
    // with none the stored id is cleared.
    if (!getActiveInstance()) saveActiveInstanceId(active[0]?.id);
    checkGlobalAchievements();
  } catch (error) {
    console.error('[ChallengeStore] bootstrap failed', error);
  }
}
