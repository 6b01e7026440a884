/*
 * Lets the user jump to another month from the heading of the calendar. Opening starts at the year
 * of the shown day; the arrows then change only `pickerYear` and redraw, and the calendar itself
 * moves once a month is chosen. The choice closes the layer and hands the new day to the calendar
 * view.
 */
import { render } from 'lit-html';
import { sameDayIn, yearOf } from '../../../base/data/shared/days';
import type { Dispose } from '../../../base/data/shared/disposers';
import { clamp } from '../../../base/data/shared/numbers';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import type { Month } from '../../../shell/store/shared/records';
import { placeOf, watchPopup } from '../../../shell/ui/page/popups';
import { monthButtons } from './month-buttons';
import { goToDay, shownDay } from './view';

/** px, with its border. */
const SIZE = { width: 280, height: 300 };
const EDGE = 8;

/**
 * The year being browsed, which may differ from that of the shown day until a month is chosen.
 */
let pickerYear = 0;
let forget: Dispose | undefined;

const layer = (): HTMLElement => byId('month-picker-overlay')!;

function close(): void {
  forget?.();
  layer().classList.remove('visible');
}

function choose(month: Month): void {
  close();
  goToDay(sameDayIn(month, shownDay()));
}

function renderMonthPickerGrid(): void {
  setText('mp-year', `${pickerYear}年`);
  render(monthButtons(pickerYear, shownDay(), choose), byId('month-picker-grid')!);
}

function openMonthPicker(event: MouseEvent): void {
  pickerYear = yearOf(shownDay());
  renderMonthPickerGrid();
  const { x, bottom } = placeOf(event);
  // With a heading that ends at 700 in a window 900 high, 700 + 300 is too low, so the popup goes
  // up to 390; with an end at 100 it stands at 110.
  const isLow = bottom + SIZE.height > innerHeight;
  const { style } = layer().querySelector<HTMLElement>('.month-picker-popup')!;
  // Centred on the heading, but kept off the edges: an `x` of 100 would give -40 and becomes 8.
  style.left = `${clamp(x - SIZE.width / 2, EDGE, innerWidth - SIZE.width - EDGE)}px`;
  style.top = `${isLow ? Math.max(EDGE, bottom - SIZE.height - 10) : bottom + 10}px`;
  layer().classList.add('visible');
  forget = watchPopup(layer(), close);
  // Opened by key, the focus goes to the marked month.
  if (event.detail === 0) layer().querySelector<HTMLElement>('.active')?.focus();
}

export function initMonthPicker(): void {
  const turn = (years: number) => (): void => {
    pickerYear += years;
    renderMonthPickerGrid();
  };
  onClick('current-month', openMonthPicker);
  onClick('mp-prev-year', turn(-1));
  onClick('mp-next-year', turn(1));
  // Clicks inside the popup bubble up to the layer as well; only one on the layer itself closes
  // it.
  layer().addEventListener('click', ({ target }) => target === layer() && close());
}
