/*
 * Ties the names of five life and challenge modules to the types of their code, so that a lookup
 * through the shell's `Modules` interface is typed; it only declares and runs nothing.
 */
import type { LearningStreak } from '../shared/learning-streak';
import type { ChallengeModule } from './challenge-module';
import type { LifeSim } from './life-sim';
import type { ChallengeDefinitions, ChallengeStore } from './register';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    LifeSim: typeof LifeSim;
    LearningStreak: typeof LearningStreak;
    ChallengeDefinitions: typeof ChallengeDefinitions;
    ChallengeStore: typeof ChallengeStore;
    ChallengeModule: typeof ChallengeModule;
  }
}
