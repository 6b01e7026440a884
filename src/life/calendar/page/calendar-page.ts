/*
 * Wires the calendar into the app: a single call publishes the functions that other modules use,
 * sets up the pickers and registers the route with its handlers. The date, time, task and mood
 * parts are set up at registration and not in `start`, so they don't wait for the calendar page:
 * the date picker, for one, serves fields on other pages too.
 */
import { byId } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import { MOOD_QUOTES, randomQuote } from '../shared/quotes';
import { initDatePicker } from './date-picker';
import { closeDayDetail, initDayDetailPopup } from './day-detail';
import { initMonthPicker } from './month-picker';
import { celebrateCheckin, initMoodPicker, openMoodSelectModal } from './mood-picker';
import { initTaskQuickModal, openTaskQuickModal } from './quick-task';
import { initTimePicker } from './time-picker';
import { showCalendar, shownDay, startCalendar } from './view';
import { initYearSync } from './year-sync';

export function registerCalendarPage(): void {
  publish('CalendarInstance', { openMoodSelectModal, celebrateCheckin });
  publish('CalendarMood', { quotes: MOOD_QUOTES, randomQuote });
  publish('openTaskQuickModal', openTaskQuickModal);
  initDatePicker();
  initTimePicker();
  initTaskQuickModal();
  initMoodPicker();
  registerPage({
    route: 'calendar',
    start() {
      startCalendar();
      initDayDetailPopup();
      initMonthPicker();
      initYearSync();
    },
    enter: showCalendar,
    leave: closeDayDetail,
    newRecord: () => openTaskQuickModal(shownDay()),
    // Goes by way of the month heading, whose click handler opens the month picker.
    search: () => byId('current-month')?.click(),
  });
}
