import { registerLater } from '../../../shell/modules/page/later';
import { registerPage } from '../../../shell/ui/page/pages';

export function registerCalendar(): void {
  registerLater({
    name: '日历',
    load: () => import('./calendar-page').then(({ registerCalendarPage }) => registerCalendarPage()),
  });
  registerPage({ route: 'calendar', section: 'calendar-module', later: '日历' });
}
