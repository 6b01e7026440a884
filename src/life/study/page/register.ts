/*
 * Publishes the goal functions right away, while the page is loaded on demand: the import leads to
 * registerStudyPage, which registers the route with its real handlers. The name 规划 links
 * registerLater with registerPage, so both must use the same.
 */
import { registerLater } from '../../../shell/modules/page/later';
import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import { addGoal, deleteGoal, editGoal, getGoals, updateGoalProgress, updateGoalSubtargets } from './goals';

export function registerStudy(): void {
  publish('getGoals', getGoals);
  publish('addGoal', addGoal);
  publish('updateGoalProgress', updateGoalProgress);
  publish('updateGoalSubtargets', updateGoalSubtargets);
  publish('editGoal', editGoal);
  publish('deleteGoal', deleteGoal);
  registerLater({
    name: '规划',
    load: () => import('./study').then(({ registerStudyPage }) => registerStudyPage()),
    opens: ['showGoal'],
  });
  registerPage({ route: 'study', section: 'study-module', later: '规划' });
}
