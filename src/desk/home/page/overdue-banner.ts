/*
 * Shows how many tasks are overdue in a banner that can be dismissed until the application quits.
 * Each update counts afresh from the stored tasks, and closing the banner only sets a mark and
 * runs the same update.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { Router } from '../../../shell/ui/page/router';
import { overdueTasks } from '../shared/overview';

/** Until the application quits. */
const DISMISSED = 'overdue-banner-dismissed';

export function updateOverdueBanner(): void {
  const banner = byId('overdue-banner');
  if (!banner) return;
  const count = overdueTasks(Store.load('tasks', []), localDateStr());
  // At zero the old text stays, unseen, as the banner is hidden.
  if (count > 0) setText('overdue-banner-text', `你有 ${count} 条逾期任务需要处理`);
  // The browser takes 20 ms for the first look into its session storage.
  banner.hidden = count === 0 || sessionStorage.getItem(DISMISSED) !== null;
}

export function bindOverdueBanner(): void {
  onClick('overdue-banner-view', () => Router.navigateTo('memo', 'task/itinerary'));
  onClick('overdue-banner-close', () => {
    // The mark holds no count or date, so tasks that fall overdue later in the session do not
    // bring the banner back.
    sessionStorage.setItem(DISMISSED, '1');
    updateOverdueBanner();
  });
}
