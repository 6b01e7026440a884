import { localDateStr } from '../../../base/data/shared/dates';
import { publish } from '../../../shell/modules/page/modules';
import { registerWayBack } from '../../../shell/recycle/page/trash';
import { ACHIEVEMENT_DEFS, getAchievementDef } from '../shared/achievement-definitions';
import { CHALLENGE_DEFS, getChallengeDef } from '../shared/challenge-definitions';
import { LearningStreak } from '../shared/learning-streak';
import { openAchievementModal } from './achievement-album';
import { registerChallengePage, renderDetail, renderList } from './challenge-module';
import * as records from './challenge-records';
import * as store from './challenge-store';
import * as achievements from './global-achievements';
import { LifeSim } from './life-sim';
import { restoreChallenge } from './restore-challenge';

export const ChallengeDefinitions = { CHALLENGE_DEFS, ACHIEVEMENT_DEFS, getChallengeDef, getAchievementDef };
export const ChallengeStore = { ...records, ...store, ...achievements, getTodayString: () => localDateStr() };
export const ChallengeModule = { openAchievementModal, renderList, renderDetail };

export function registerGrowth(): void {
  publish('LifeSim', LifeSim);
  publish('LearningStreak', LearningStreak);
  publish('ChallengeDefinitions', ChallengeDefinitions);
  publish('ChallengeStore', ChallengeStore);
  publish('ChallengeModule', ChallengeModule);
  registerChallengePage();
  registerWayBack('challengeReset', restoreChallenge);
}
