import { localDateStr } from '../../../base/data/shared/dates';
import { ownValue } from '../../../base/data/shared/objects';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Attr, Day, GrowthEvent, GrowthProfile, LifeSimMilestone } from '../../../shell/store/shared/records';
import { ACTION_RULES, type ActionType, type GrowthActions } from '../shared/action-rules';
import { completeStats, type GrowthStats } from '../shared/attributes';
import { type EarlierRecords, earlierGrowth, hasNotGrown } from '../shared/back-fill';
import {
  addEvents,
  type Growth,
  giveBack,
  type Moment,
  recentEvents,
  report,
  withdraw,
  withWholeLog,
} from '../shared/behaviours';
import { reachedMilestones } from '../shared/milestones';
import { activeRun, behaviourVariety, growthForce, inactivityDecay, WEEK } from '../shared/momentum';
import { checkAchievementsSoon } from './achievement-check';

/** What one report earned: an event for each attribute, the bonus last. */
export interface Gain {
  id: string;
  attribute: Attr;
  value: number;
  isBonus?: true;
  reason?: string;
}

const EMPTY_PROFILE: GrowthProfile = {
  learning: '',
  identity: '',
  goal: '',
  health: { height: null, weight: null, bmi: null },
};

const moment = (): Moment => ({ now: new Date(), random: Math.random });

export const getStats = (): GrowthStats => completeStats(Store.load('lifeSimStats'));
/** In order of writing, the withdrawn ones too. */
export const getEvents = (): GrowthEvent[] => Store.load('lifeSimEvents', []);
export const getMilestones = (): LifeSimMilestone[] => Store.load('lifeSimMilestones', []);
/** Other editions leave out what was never filled in, or write null. */
export function getProfile(): GrowthProfile {
  const stored = Store.load('lifeSimProfile');
  return { ...EMPTY_PROFILE, ...stored, health: { ...EMPTY_PROFILE.health, ...stored?.health } };
}

export function setProfile(profile: GrowthProfile): void {
  void keep({ lifeSimProfile: profile });
}

const loadGrowth = (): Growth => ({ stats: getStats(), events: getEvents() });

/** What comes back from the store now is what is being saved here. */
let isSaving = false;
/** Whether the disk took what was saved last. */
let isKept = true;

function saveGrowth({ stats, events }: Growth): void {
  isSaving = true;
  const kept = keep({ lifeSimEvents: events, lifeSimStats: stats }, () => {
    checkMilestones();
    checkAchievementsSoon();
  });
  isSaving = false;
  void kept.then((answer) => {
    isKept = answer;
  });
}

/** After a phone has brought events: whatever it says of the levels, what was done here and there counts together. */
function countWholeLog(): void {
  if (isSaving || !isKept) return;
  const growth = loadGrowth();
  const stats = withWholeLog(growth);
  if (stats !== growth.stats) saveGrowth({ ...growth, stats });
}

export function followOtherDevices(): void {
  Store.on('lifeSimEvents', countWholeLog);
  Store.on('lifeSimStats', countWholeLog);
}

/**
 * Books a finished action in the place of today's from the same source. Gives nothing when the day's cap of its type is
 * reached.
 */
export function addEvent<Action extends ActionType>(
  action: Action,
  sourceId: string,
  metadata: GrowthActions[Action],
): Gain[] {
  if (!ownValue(ACTION_RULES, action)) {
    console.warn('[LifeSim] unknown actionType:', action);
    return [];
  }
  const source = sourceId || `${action}-${localDateStr()}`;
  const before = loadGrowth();
  const { growth, written } = report(before, { action, sourceId: source, metadata: { ...metadata } }, moment());
  if (growth !== before) saveGrowth(growth);
  return written.map(({ id, attribute, value, bonusReason }) => ({
    id,
    attribute,
    value,
    ...(bonusReason && { isBonus: true, reason: bonusReason }),
  }));
}

/** That day's, or without a day those of every day. */
export function removeEvent(action: ActionType, sourceId: string, day?: Day): void {
  const before = loadGrowth();
  const growth = withdraw(before, action, sourceId, day);
  if (growth !== before) saveGrowth(growth);
}

/** With their deleted record; it brings them back. */
export function invalidateEventsBySource(action: ActionType, sourceId: string): void {
  const before = loadGrowth();
  const growth = withdraw(before, action, sourceId, undefined, true);
  if (growth !== before) saveGrowth(growth);
}

export function restoreEventsBySource(action: ActionType, sourceId: string): void {
  const before = loadGrowth();
  const growth = giveBack(before, action, sourceId, moment());
  if (growth !== before) saveGrowth(growth);
}

/** Unlocked milestones stay, also when the behaviour that earned them is withdrawn. Gives the new ones. */
export function checkMilestones(): LifeSimMilestone[] {
  const now = new Date();
  const unlocked = getMilestones();
  const known = new Set(unlocked.map(({ key }) => key));
  const checkIns = Object.keys(Store.load('checkInData', {})).length;
  const fresh = reachedMilestones(loadGrowth(), checkIns, now)
    .filter(({ key }) => !known.has(key))
    .map((milestone) => ({ ...milestone, unlockedAt: now.toISOString() }));
  if (fresh.length > 0) void keep({ lifeSimMilestones: [...unlocked, ...fresh] });
  return fresh;
}

/**
 * Turns records from before the first growth into starting experience. Does nothing once anything has grown. Only for the
 * start: later the lists hold what is being saved, and earns by itself.
 */
export function init(): void {
  const growth = loadGrowth();
  if (!hasNotGrown(growth.stats)) return;
  const records: EarlierRecords = {
    diaries: Store.load('diaries', []),
    tasks: Store.load('tasks', []),
    goals: Store.load('studyGoals', []),
    challengeEvents: Store.load('challengeEvents', []),
    transactions: Store.load('transactions', []),
  };
  const events = earlierGrowth(records, moment());
  if (events.length === 0) return;
  saveGrowth(addEvents(growth, events));
  console.info(`[LifeSim] 历史数据迁移完成，共 ${events.length} 条事件`);
}

export const getGrowthForce = (): number => growthForce(loadGrowth(), new Date());
export const getConsecutiveActiveDays = (): number => activeRun(getEvents(), new Date());
export const getBehaviorVariety = (days?: number): number => behaviourVariety(getEvents(), new Date(), days);
export const getInactivityDecay = (): number => inactivityDecay(getEvents(), new Date());
export const getRecentEvents = (days?: number): GrowthEvent[] => recentEvents(getEvents(), new Date(), days || WEEK);
