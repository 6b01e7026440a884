/*
 * Refreshes the holidays and then the almanac of the year that is shown, month by month, with the
 * progress written on the button. The button's `loading` class is at the same time the lock that
 * keeps a second run from starting.
 */
import { daysOfMonth, monthsOfYear, yearOf } from '../../../base/data/shared/days';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import { storeAlmanac } from './almanac';
import { forgetAskedHolidays, loadHolidaysAround } from './holidays';
import { shownDay } from './view';

const LABEL = '黄历同步';

/** Holidays and the whole year's almanac anew. */
async function syncFullYear(button: HTMLElement): Promise<void> {
  button.classList.add('loading');
  button.textContent = '📅';
  try {
    forgetAskedHolidays();
    await loadHolidaysAround(yearOf(shownDay()));
    // Read again after the wait, since the user may have turned to another year meanwhile.
    const year = yearOf(shownDay());
    for (const [index, month] of monthsOfYear(year).entries()) {
      void storeAlmanac(daysOfMonth(month), year);
      // January gives 8%, June 50%, December 100%.
      button.textContent = `${Math.round(((index + 1) / 12) * 100)}%`;
      // Gives the browser a turn between two months. Without it the loop would hold the thread,
      // and the percentages in between would hardly be seen.
      await new Promise((painted) => setTimeout(painted));
    }
  } catch (error) {
    console.error('同步黄历数据失败:', errorMessage(error));
  }
  // Reached after a failure as well, because the error is caught above; otherwise the button would
  // stay locked.
  button.classList.remove('loading');
  button.textContent = LABEL;
}

export function initYearSync(): void {
  const button = byId('sync-calendar-btn')!;
  onClick('sync-calendar-btn', () => !button.classList.contains('loading') && void syncFullYear(button));
}
