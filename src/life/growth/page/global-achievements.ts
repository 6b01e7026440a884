/*
 * Finds the global achievements that the stored data have newly earned. `checkGlobalAchievements`
 * leaves out the unlocked definitions, tests the rules of the others against lazily read facts,
 * and appends the new unlocks to the saved list. Facts wrapped in `once` live for a single check,
 * so rules that share one don't compute it again, and the next check sees fresh data.
 */
import { Store } from '../../../shell/store/page/store';
import type { AchievementUnlock, UserData } from '../../../shell/store/shared/records';
import { focusStats } from '../../focus/shared/focus-stats';
import { ACHIEVEMENT_DEFS, type GlobalAchievement } from '../shared/achievement-definitions';
import { countCards, type Facts, isEarned } from '../shared/global-rules';
import { getAchievements, newUnlock, saveAchievements, unlockedIds } from './challenge-records';
import { getBehaviorVariety, getEvents, getGrowthForce, getStats } from './growth-engine';

/** Written once, at the first start. */
export function ensureFirstLaunchAt(): string {
  const userData: UserData = Store.load('userData', {});
  if (userData.firstLaunchAt) return userData.firstLaunchAt;
  const firstLaunchAt = new Date().toISOString();
  void Store.save('userData', { ...userData, firstLaunchAt });
  return firstLaunchAt;
}

function once<T>(read: () => T): () => T {
  // The value sits in an object so that a result of undefined also counts as known. A read that
  // throws leaves nothing behind, and the next rule tries again.
  let known: { value: T } | undefined;
  return () => {
    known ??= { value: read() };
    return known.value;
  };
}

const readFacts = (): Facts => ({
  firstLaunch: () => new Date(ensureFirstLaunchAt()),
  stats: once(getStats),
  force: once(getGrowthForce),
  variety: once(() => getBehaviorVariety()),
  growthEvents: once(() => getEvents().filter(({ valid }) => valid).length),
  focus: once(() => focusStats(Store.load('pomodoroHistory', []), Date.now(), Store.load('focusBefore'))),
  cards: once(() => countCards(Store.load('knowledgeCards', []))),
});

/** Unlocks what the data of the whole application have earned by now. Unlocked achievements stay. Gives the new ones. */
export function checkGlobalAchievements(): AchievementUnlock[] {
  const unlocked = unlockedIds();
  const facts = readFacts();
  const earns = ({ rule }: GlobalAchievement): boolean => {
    // A rule that throws counts as not earned this time. The others still get their turn, and it
    // stays locked for the next check.
    try {
      return isEarned(rule, facts);
    } catch (error) {
      console.warn('[challenge-store] 被吞掉的异常:', error);
      return false;
    }
  };
  const locked = ACHIEVEMENT_DEFS.filter(({ id }) => !unlocked.has(id));
  const fresh = locked
    .filter((definition) => definition.scope === 'global')
    .filter(earns)
    .map(({ id }) => newUnlock(id));
  if (fresh.length > 0) saveAchievements([...getAchievements(), ...fresh]);
  return fresh;
}
