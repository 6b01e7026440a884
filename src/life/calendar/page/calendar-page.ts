import { registerPage } from '../../../shell/ui/page/pages';

export function registerCalendarPage(): void {
  registerPage({ route: 'calendar' });
}
