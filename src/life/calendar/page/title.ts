/*
 * Writes the heading of the calendar: the month's name, the year with its lunar month, and the
 * number, which rolls over when the month changes. The month shown last is remembered, both to
 * skip redraws within the same month and to tell which way to roll.
 */
import { monthOf, partsOf } from '../../../base/data/shared/days';
import { byId, el, setText } from '../../../base/dom/page/elements';
import type { Day } from '../../../shell/store/shared/records';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { formatLunarMonth, solarToLunar } from '../shared/lunar';

const MONTH_NAMES = 'JANUARY FEBRUARY MARCH APRIL MAY JUNE JULY AUGUST SEPTEMBER OCTOBER NOVEMBER DECEMBER'.split(' ');

let shownMonth = '';
/**
 * The roll that was started last, kept so that the next one can stop it halfway.
 */
let roll: { kill(): void } | undefined;

/** The month's number rolls on as a page of a desk calendar does. */
function rollTo(number: string, direction: 1 | -1): void {
  const place = byId('calendar-number')!;
  // The last child is the newest number. During a roll the place holds two, and the one on its way
  // out is dropped when the children are replaced.
  const old = place.lastElementChild;
  const fresh = el('span', {}, number);
  roll?.kill();
  // The old number stays in the page only to be animated away. With reduced motion it is left out,
  // and the new one simply stands there.
  place.replaceChildren(...(old && !Motion.reduce ? [old] : []), fresh);
  if (Motion.reduce) return;
  // Forward, the old number leaves upwards and the new one comes from below; backward it is the
  // other way round.
  const away = { yPercent: -100 * direction, autoAlpha: 0 };
  const meta = document.querySelectorAll('.calendar-title-meta > span');
  roll = Motion.play([
    ...(old ? [{ target: old, to: away, duration: 0.12, ease: 'power2.in' }] : []),
    {
      target: fresh,
      from: { yPercent: 100 * direction, autoAlpha: 0 },
      to: { yPercent: 0, autoAlpha: 1 },
      duration: 0.3,
      ease: 'back.out(1.6)',
    },
    {
      target: meta,
      from: { x: 6, opacity: 0 },
      to: { x: 0, opacity: 1 },
      duration: 0.3,
      stagger: 0.05,
      ease: 'power2.out',
      at: old ? 0.12 : 0,
    },
  ]);
}

/** Of the month that holds the day. */
export function setMonthTitle(day: Day): void {
  const month = monthOf(day);
  // Every draw of the calendar comes through here, so without this the roll would replay on each
  // change of the data.
  if (month === shownMonth) return;
  const [year, number] = partsOf(day);
  setText('calendar-month-name', MONTH_NAMES[number - 1]!);
  setText('calendar-year', `${year} · 农历${formatLunarMonth(solarToLunar(year, number, 1))}`);
  // Compared as text, "2026-12" is before "2027-01". The first call compares with "" and rolls
  // forward. `shownMonth` may only be set afterwards, or each step would look like a forward one.
  rollTo(month.slice(5), month < shownMonth ? -1 : 1);
  shownMonth = month;
}
