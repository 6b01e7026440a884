/*
 * Connects growth to the rest of the application at start-up. It publishes the shared objects by
 * name, announces the challenge page so that its code is fetched later, and tells the trash how to
 * bring back a restarted challenge. Restored tasks, transactions and sticky notes also get their
 * growth events back by source id.
 */
import { eveningDay } from '../../../base/data/shared/dates';
import { registerLater } from '../../../shell/modules/page/later';
import { publish } from '../../../shell/modules/page/modules';
import { registerWayBack, whenRestored } from '../../../shell/recycle/page/trash';
import { registerPage } from '../../../shell/ui/page/pages';
import { ACHIEVEMENT_DEFS, getAchievementDef } from '../shared/achievement-definitions';
import { CHALLENGE_DEFS, getChallengeDef } from '../shared/challenge-definitions';
import { LearningStreak } from '../shared/learning-streak';
import * as records from './challenge-records';
import * as store from './challenge-store';
import * as achievements from './global-achievements';
import { restoreEventsBySource } from './growth-engine';
import { LifeSim } from './life-sim';
import { restoredChallenge } from './restore-challenge';

export const ChallengeDefinitions = { CHALLENGE_DEFS, ACHIEVEMENT_DEFS, getChallengeDef, getAchievementDef };
/**
 * On equal names the later spread wins, and the last key settles `getTodayString`. Its day comes
 * from `eveningDay`, whereas `LifeSim` uses the plain local date.
 */
export const ChallengeStore = { ...records, ...store, ...achievements, getTodayString: () => eveningDay() };

export function registerGrowth(): void {
  publish('LifeSim', LifeSim);
  publish('LearningStreak', LearningStreak);
  publish('ChallengeDefinitions', ChallengeDefinitions);
  publish('ChallengeStore', ChallengeStore);
  registerLater({
    name: '成长',
    // The dynamic import keeps the challenge page's code out of the first load; its own
    // registration runs once it has arrived.
    load: () => import('./challenge-module').then(({ registerChallengePage }) => registerChallengePage()),
    entries: ['ChallengeModule.renderDetail'],
    opens: ['ChallengeModule.openAchievementModal'],
  });
  // `later` must repeat the name given to `registerLater` above, as that text is what links the
  // two.
  registerPage({ route: 'challenge', section: 'challenge-module', start: store.bootstrap, later: '成长' });
  registerWayBack('challengeReset', restoredChallenge);
  // The trash and the growth events use different words for the same thing: "task" here is
  // "task-complete" there, and "stickynote" is "sticky-note".
  whenRestored('task', ({ id }) => restoreEventsBySource('task-complete', id));
  whenRestored('transaction', ({ id }) => restoreEventsBySource('transaction', id));
  whenRestored('stickynote', ({ id }) => restoreEventsBySource('sticky-note', id));
}
