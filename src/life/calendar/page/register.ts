/*
 * Makes the calendar known to the shell while its page is loaded only on demand. The moods are
 * published at once, and the check-in button is wired here as well, so neither depends on the page
 * having been entered.
 */
import { onClick } from '../../../base/dom/page/elements';
import { registerLater } from '../../../shell/modules/page/later';
import { modules, publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { registerPage } from '../../../shell/ui/page/pages';
import { checkInDay } from '../shared/check-ins';
import { CalendarMood } from './moods';

export function registerCalendar(): void {
  publish('CalendarMood', CalendarMood);
  registerLater({
    name: '日历',
    // The import has to stay dynamic: a static one would pull the whole page into the code that
    // runs at start.
    load: () => import('./calendar-page').then(({ registerCalendarPage }) => registerCalendarPage()),
    opens: ['CalendarInstance.openMoodSelectModal', 'CalendarInstance.celebrateCheckin', 'openTaskQuickModal'],
  });
  // `later` repeats the name given to `registerLater` above; the two have to stay the same.
  registerPage({ route: 'calendar', section: 'calendar-module', later: '日历' });
  onClick('mood-checkin-btn', () => {
    // Worked out at each click, since after midnight the answer can still be the evening before,
    // as long as that has neither a check-in nor a mood.
    const day = checkInDay(Store.load('checkInData', {}), Store.load('moodRecords') ?? []);
    modules.CalendarInstance?.openMoodSelectModal(day, CalendarMood.forDate(day));
  });
}
