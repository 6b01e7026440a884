import { publish } from '../../../shell/modules/page/modules';
import { filterGoals, renderGoalList, renderGoalStats } from './goal-list';
import { addGoal, deleteGoal, editGoal, getGoals, updateGoalProgress, updateGoalSubtargets } from './goals';
import { bootStudy } from './study';

export function registerStudy(): void {
  publish('getGoals', getGoals);
  publish('addGoal', addGoal);
  publish('updateGoalProgress', updateGoalProgress);
  publish('updateGoalSubtargets', updateGoalSubtargets);
  publish('editGoal', editGoal);
  publish('deleteGoal', deleteGoal);
  publish('bootStudy', bootStudy);
  publish('filterGoals', filterGoals);
  publish('renderGoalList', renderGoalList);
  publish('renderGoalStats', renderGoalStats);
}
