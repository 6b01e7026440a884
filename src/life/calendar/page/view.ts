/*
 * Holds which day the calendar stands on and whether it shows a month or a week, and draws the
 * page from that. Turning the page or switching the view draws at once and then fetches what is
 * missing, whereas changes in the store are collected for a moment and drawn together. Both ways
 * end in `draw`, which reads the records afresh for the days shown.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { daysOfMonth, monthOf, shiftDay, shiftDayByMonths, weekOf, yearOf } from '../../../base/data/shared/days';
import { byId, onClick, setPressed } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import type { Day } from '../../../shell/store/shared/records';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { parseHash } from '../../../shell/ui/page/pages';
import { storeMissing } from './almanac';
import { forgetAskedHolidays, loadHolidaysAround } from './holidays';
import { drawMonth } from './month-view';
import { recordsOf } from './records';
import { setMonthTitle } from './title';
import { drawWeek } from './week-view';

type ViewMode = 'month' | 'week';

/** Several changes within that time are drawn once. */
const RENDER_PAUSE_MS = 80;

/**
 * Kept rather than asked for at each draw, so that the handler for a new day can still tell
 * whether the user was standing on the old one.
 */
let today = localDateStr();
/** The day that the page stands on: the month, or the week, around it is shown. */
let currentDate = today;
let viewMode: ViewMode = 'month';
let pending: ReturnType<typeof setTimeout> | undefined;

export const shownDay = (): Day => currentDate;

const shownDays = (): Day[] => (viewMode === 'month' ? daysOfMonth(monthOf(currentDate)) : weekOf(currentDate));

function draw(): void {
  clearTimeout(pending);
  // Has to be emptied, not just cleared: `renderCalendar` sets a timer only while this is
  // undefined, and would otherwise never draw again.
  pending = undefined;
  // Changes also arrive while another page is open. They are skipped here, as entering the
  // calendar draws it anyway.
  if (parseHash().module !== 'calendar') return;
  const days = shownDays();
  const records = recordsOf(days);
  setMonthTitle(currentDate);
  if (viewMode === 'month') drawMonth(days, records, today);
  else drawWeek(days, records, today, draw);
}

/** The page as it is entered, or turned to other days. */
export function showCalendar(): void {
  // Drawn first from what is stored, so the page doesn't wait for the holidays.
  draw();
  storeMissing(shownDays());
  void loadHolidaysAround(yearOf(currentDate));
}

/** Follows a change of the data. */
function renderCalendar(): void {
  // The first change starts the timer and later ones don't push it back: changes at 0, 50 and 70
  // ms are all drawn at 80. A steady stream of changes thus can't hold up the drawing.
  pending ??= setTimeout(draw, RENDER_PAUSE_MS);
}

export function goToDay(day: Day): void {
  currentDate = day;
  showCalendar();
}

function switchView(mode: ViewMode): void {
  // Pressing the view that is already on does nothing, which spares a redraw and another request
  // for the holidays.
  if (mode === viewMode) return;
  viewMode = mode;
  for (const button of document.querySelectorAll<HTMLElement>('.view-switch-btn'))
    setPressed(button, button.dataset.view === mode);
  byId('calendar-module')!.classList.toggle('week-view-active', mode === 'week');
  byId('calendar-month-view')!.hidden = mode !== 'month';
  byId('calendar-week-view')!.hidden = mode !== 'week';
  showCalendar();
}

export function startCalendar(): void {
  // The step starts from the day stood on, not from the first of the month: 31 January is followed
  // by 28 February, and that becomes the current day.
  onClick('prev-month', () => goToDay(shiftDayByMonths(currentDate, -1)));
  onClick('next-month', () => goToDay(shiftDayByMonths(currentDate, 1)));
  onClick('prev-week', () => goToDay(shiftDay(currentDate, -7)));
  onClick('next-week', () => goToDay(shiftDay(currentDate, 7)));
  // `today` is read at the click, so after midnight the button leads to the new day.
  onClick('week-today-btn', () => goToDay(today));
  for (const button of document.querySelectorAll<HTMLElement>('.view-switch-btn'))
    button.addEventListener('click', () => switchView(button.dataset.view as ViewMode));

  // The keys of the store whose data the month or the week shows. Something new that is drawn from
  // another key needs that key here, or it stays stale until the next draw.
  const shown = ['tasks', 'diaries', 'transactions', 'studyGoals', 'moodRecords', 'userData', 'holidayCache'] as const;
  for (const key of shown) Store.on(key, renderCalendar);
  window.addEventListener('online', forgetAskedHolidays);
  onNewDay((day) => {
    // Whoever has turned to other days stays there.
    if (currentDate === today) currentDate = day;
    // Must follow the comparison above; set earlier, `today` would no longer equal the old day,
    // and a page left on it would not move along.
    today = day;
    forgetAskedHolidays();
    renderCalendar();
  });
}
