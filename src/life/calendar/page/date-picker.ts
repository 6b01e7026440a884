/*
 * Draws a month of days to choose from for a date field and moves through it by button or key.
 * `FieldPicker` decides when the layer opens and closes and writes the choice into the field; this
 * code supplies the drawing and the meaning of the keys. Every move ends in `goTo`, which sets the
 * marked day and redraws from it. `initDatePicker` has to run first, since it creates the picker.
 */
import { html, render } from 'lit-html';
import { isDay, localDateStr, WEEKDAYS } from '../../../base/data/shared/dates';
import {
  daysOfMonth,
  longDay,
  monthOf,
  shiftDay,
  shiftDayByMonths,
  weekdayIndex,
  yearOf,
} from '../../../base/data/shared/days';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import type { Day } from '../../../shell/store/shared/records';
import { FieldPicker } from './field-picker';
import { monthButtons } from './month-buttons';

let picker: FieldPicker;
/** The day that is marked, and whose month is shown. */
let day: Day;

/**
 * Both bounds are inclusive, and an empty one sets no limit. Comparing strings works because days
 * are written year first with padded numbers.
 */
function isAllowed(date: Day): boolean {
  const { min = '', max = '' } = picker.field ?? {};
  return (!min || date >= min) && (!max || date <= max);
}

function goTo(date: Day): void {
  day = date;
  setText('dp-year', `${yearOf(day)}年`);
  const today = localDateStr();
  const days = daysOfMonth(monthOf(day));
  const cells = days.map((date) => {
    const kinds = [date === today && 'today', date === day && 'active'].filter(Boolean).join(' ');
    return html`<button
      class=${kinds}
      type="button"
      data-day=${date}
      aria-label=${longDay(date)}
      ?disabled=${!isAllowed(date)}
      @click=${() => picker.choose(date)}
    >
      ${Number(date.slice(8))}
    </button>`;
  });
  const head = [...WEEKDAYS].map((name) => html`<span class="dp-weekday">${name}</span>`);
  // Empty cells push the first day under its weekday: an index of 3 gives three of them.
  const gap = Array.from({ length: weekdayIndex(days[0]!) }, () => html`<span></span>`);
  render(
    monthButtons(yearOf(day), day, (month) => goTo(`${month}-01`)),
    byId('dp-month-grid')!,
  );
  render([...head, ...gap, ...cells], byId('dp-day-grid')!);
  byId('dp-clear')!.hidden = picker.field?.required === true;
}

const STEPS: Readonly<Record<string, (date: Day) => Day>> = {
  ArrowLeft: (date) => shiftDay(date, -1),
  ArrowRight: (date) => shiftDay(date, 1),
  ArrowUp: (date) => shiftDay(date, -7),
  ArrowDown: (date) => shiftDay(date, 7),
  PageUp: (date) => shiftDayByMonths(date, -1),
  PageDown: (date) => shiftDayByMonths(date, 1),
};

/**
 * true tells `FieldPicker` that the key is used up. Enter on a day out of bounds is used up too,
 * but chooses nothing.
 */
function onKey(key: string): boolean {
  const step = STEPS[key];
  if (step) goTo(step(day));
  else if (key !== 'Enter' && key !== ' ') return false;
  else if (isAllowed(day)) picker.choose(day);
  return true;
}

/** For the date fields of all pages. */
export function initDatePicker(): void {
  const show = ({ value }: HTMLInputElement): void => goTo(isDay(value) ? value : localDateStr());
  picker = new FieldPicker({ layer: 'date-picker-overlay', holds: 'date', show, onKey });
  onClick('dp-prev-year', () => goTo(shiftDayByMonths(day, -12)));
  onClick('dp-next-year', () => goTo(shiftDayByMonths(day, 12)));
  onClick('dp-clear', () => picker.choose(''));
  onClick('dp-today', () => isAllowed(localDateStr()) && picker.choose(localDateStr()));
}
