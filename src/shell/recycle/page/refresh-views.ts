/*
 * Calls the redraw functions that features have published, one after the other, and skips those
 * that are missing.
 */
import { modules } from '../../modules/page/modules';
import { parseHash } from '../../ui/page/router';

/** Redraws the pages that can show a record that came back. */
export function refreshModuleViews(): void {
  // The task list is drawn for the tab that is active now, or for 'daily' where there is none.
  const period = document.querySelector<HTMLElement>('.task-tab.active')?.dataset.period ?? 'daily';
  const redraws = [
    () => modules.renderDiaryList?.(),
    () => modules.renderTaskList?.(period as 'daily'),
    () => modules.refreshCurrentView?.(),
    () => modules.renderBoard?.(),
    () => modules.renderGoalList?.(),
    () => modules.ExerciseModule?.renderBodyStatsView(),
    () => modules.ChallengeModule?.onRouteChange(parseHash()),
    () => modules.updateWelcomeData?.(),
  ];
  for (const redraw of redraws) {
    // Caught one by one, so a view that throws does not keep the later ones from being redrawn.
    try {
      redraw();
    } catch (error) {
      console.warn('[app] 被吞掉的异常:', error);
    }
  }
}
