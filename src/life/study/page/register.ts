import { publish } from '../../../shell/start/page/modules';
import { addGoal, deleteGoal, editGoal, getGoals, updateGoalProgress, updateGoalSubtargets } from './goals';

export function registerStudy(): void {
  publish('getGoals', getGoals);
  publish('addGoal', addGoal);
  publish('updateGoalProgress', updateGoalProgress);
  publish('updateGoalSubtargets', updateGoalSubtargets);
  publish('editGoal', editGoal);
  publish('deleteGoal', deleteGoal);
}
