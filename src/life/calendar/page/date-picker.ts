import { html, render } from 'lit-html';
import { isDay, localDateStr, WEEKDAYS } from '../../../base/data/shared/dates';
import type { Dispose } from '../../../base/data/shared/disposers';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import type { Day } from '../../../shell/store/shared/records';
import { popupAt, watchPopup } from '../../../shell/ui/page/popups';
import { yearOf } from '../../accounting/shared/months';
import { daysOfMonth, longDay, shiftDay, shiftDayByMonths, weekdayIndex } from '../shared/days';
import { monthButtons } from './month-buttons';

/** The field that is being filled; it keeps the focus, so that a date can also be typed. */
let field: HTMLInputElement | null = null;
/** The day that is marked, and whose month is shown. */
let day: Day;
let forget: Dispose | undefined;

const layer = (): HTMLElement => byId('date-picker-overlay')!;

const isAllowed = (date: Day): boolean =>
  !field || ((!field.min || date >= field.min) && (!field.max || date <= field.max));

function choose(date: Day): void {
  const chosen = field;
  if (!chosen || (date && !isAllowed(date))) return;
  close();
  if (chosen.value === date) return;
  chosen.value = date;
  for (const type of ['input', 'change']) chosen.dispatchEvent(new Event(type, { bubbles: true }));
}

function goTo(date: Day): void {
  day = date;
  draw();
}

function draw(): void {
  setText('dp-year', `${day.slice(0, 4)}年`);
  const today = localDateStr();
  const days = daysOfMonth(day.slice(0, 7));
  const cells = days.map((date) => {
    const kinds = [date === today && 'today', date === day && 'active'].filter(Boolean).join(' ');
    return html`<button
      class=${kinds}
      type="button"
      data-day=${date}
      aria-label=${longDay(date)}
      ?disabled=${!isAllowed(date)}
      @click=${() => choose(date)}
    >
      ${Number(date.slice(8))}
    </button>`;
  });
  const head = [...WEEKDAYS].map((name) => html`<span class="dp-weekday">${name}</span>`);
  const gap = Array.from({ length: weekdayIndex(days[0]!) }, () => html`<span></span>`);
  render(
    monthButtons(yearOf(day), day, (month) => goTo(`${month}-01`)),
    byId('dp-month-grid')!,
  );
  render([...head, ...gap, ...cells], byId('dp-day-grid')!);
  byId('dp-clear')!.hidden = field?.required === true;
}

/** Without a last day a year takes six digits: "20261231" typed in one go would be a day of the year 202612. */
function keepYearShort(input: HTMLInputElement): void {
  input.max ||= '9999-12-31';
}

function open(input: HTMLInputElement): void {
  close();
  keepYearShort(input);
  field = input;
  goTo(input.value || localDateStr());
  input.focus();
  layer().classList.add('visible');
  popupAt(layer().querySelector<HTMLElement>('.date-picker-popup')!, input);
  forget = watchPopup(layer(), close);
}

function close(): void {
  field = null;
  forget?.();
  layer().classList.remove('visible');
}

const STEPS: Readonly<Record<string, (date: Day) => Day>> = {
  ArrowLeft: (date) => shiftDay(date, -1),
  ArrowRight: (date) => shiftDay(date, 1),
  ArrowUp: (date) => shiftDay(date, -7),
  ArrowDown: (date) => shiftDay(date, 7),
  PageUp: (date) => shiftDayByMonths(date, -1),
  PageDown: (date) => shiftDayByMonths(date, 1),
};

const isDateField = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'date' && !target.disabled && !target.readOnly;

/** Keys by which the system's own picker opens. */
const opensPicker = ({ key, altKey }: KeyboardEvent): boolean =>
  key === ' ' || key === 'F4' || (key === 'ArrowDown' && altKey);

function onKey(event: KeyboardEvent): void {
  const { target, key } = event;
  if (!isDateField(target)) return;
  const step = STEPS[key];
  if (target !== field) {
    if (!opensPicker(event)) return;
    open(target);
  } else if (step) goTo(step(day));
  else if (key === 'Enter' || key === ' ') choose(day);
  else return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** In the place of the system's picker, for the date fields of all pages. */
export function initDatePicker(): void {
  document.addEventListener(
    'click',
    (event) => {
      if (!isDateField(event.target)) return;
      event.preventDefault();
      open(event.target);
    },
    { capture: true },
  );
  document.addEventListener('focusin', ({ target }) => {
    // It makes the field's parts anew: the press of a mouse would lose its click.
    if (isDateField(target) && !target.matches(':active')) keepYearShort(target);
  });
  document.addEventListener('keydown', onKey, { capture: true });
  document.addEventListener('input', ({ target }) => target === field && isDay(field?.value) && goTo(field.value));
  document.addEventListener('focusout', ({ target }) => target === field && close());
  // The focus stays in the field.
  layer().addEventListener('mousedown', (event) => event.preventDefault());
  layer().addEventListener('click', ({ target }) => target === layer() && close());
  onClick('dp-prev-year', () => goTo(shiftDayByMonths(day, -12)));
  onClick('dp-next-year', () => goTo(shiftDayByMonths(day, 12)));
  onClick('dp-clear', () => choose(''));
  onClick('dp-today', () => choose(localDateStr()));
}
