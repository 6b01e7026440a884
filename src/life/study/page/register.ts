import { byId } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { focusLater } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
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
  publish('filterGoals', filterGoals);
  publish('renderGoalList', renderGoalList);
  publish('renderGoalStats', renderGoalStats);
  registerPage({
    route: 'study',
    section: 'study-module',
    start: bootStudy,
    // Deadlines and daily shares count from today.
    enter: renderGoalList,
    search: () => focusLater(() => byId('goal-sort-select'), 0),
  });
}
