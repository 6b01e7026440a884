/*
 * Runs the clock of the top bar and binds its logo, time, avatar and bell, then checks for an
 * unread changelog. The clock goes on for as long as the page lives, as its interval is never
 * cleared.
 */
import { localStamp, monthDay, weekdayOf } from '../../../base/data/shared/dates';
import { byId, onClick } from '../../../base/dom/page/elements';
import { pageExists } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import { checkUnreadChangelog, openChangelog } from './changelog';

function initNavbarTime(): void {
  const date = byId('navbar-time-date');
  const clock = byId('navbar-time-clock');
  if (!date || !clock) return;
  const tick = (): void => {
    const now = new Date();
    const day = `${monthDay(now)} ${weekdayOf(now)}`;
    // The date is written only when it changes, the clock on each tick.
    if (date.textContent !== day) date.textContent = day;
    // Cuts 11 characters off the front, so the clock depends on the length of the stamp's date
    // part.
    clock.textContent = localStamp(now).slice(11);
  };
  // At once, or the bar would stay without a time for the first second.
  tick();
  setInterval(tick, 1000);
}

export function initTopBar(): void {
  initNavbarTime();
  document.querySelector('.navbar-logo')?.addEventListener('click', () => Router.navigateTo('welcome'));
  onClick('navbar-time', () => pageExists('calendar') && Router.navigateTo('calendar'));
  onClick('navbar-avatar', () => Router.navigateTo('settings', 'profile'));
  onClick('navbar-bell', openChangelog);
  checkUnreadChangelog();
}
