/*
 * Adds the goal functions and `showGoal` to the type of `modules`; nothing here runs.
 */
import type { showGoal } from './goal-list';
import type * as goals from './goals';

declare module '../../../shell/modules/page/modules' {
  interface Modules
    extends Pick<
      typeof goals,
      'getGoals' | 'addGoal' | 'updateGoalProgress' | 'updateGoalSubtargets' | 'editGoal' | 'deleteGoal'
    > {
    showGoal: typeof showGoal;
  }
}
