/*
 * Offers hours and minutes as two columns of buttons for the time fields. Pressing an hour only
 * draws the columns again, with the half-chosen time carried in the argument of `show`, while
 * pressing a minute hands the finished time to the picker.
 */
import { html, render } from 'lit-html';
import { twoDigits } from '../../../base/data/shared/numbers';
import { byId, onClick } from '../../../base/dom/page/elements';
import { FieldPicker } from './field-picker';

const HOURS = Array.from({ length: 24 }, (_, hour) => twoDigits(hour));
/**
 * Steps of five, "00" to "55". A field that holds 09:07 therefore has its hour marked but no
 * minute.
 */
const MINUTES = Array.from({ length: 12 }, (_, step) => twoDigits(step * 5));

let picker: FieldPicker;

/** The minute closes it: whoever wants a full hour presses "00". */
function show(time: string): void {
  // Anything but "HH:MM" leaves both parts empty, and then no button is marked.
  const [hour = '', minute = ''] = /^\d\d:\d\d$/.test(time) ? time.split(':') : [];
  const choices = (texts: readonly string[], chosen: string, choose: (text: string) => void) =>
    texts.map(
      (text) =>
        html`<button class=${text === chosen ? 'active' : ''} type="button" aria-pressed=${text === chosen} @click=${() => choose(text)}>${text}</button>`,
    );
  // From an empty field, 14 draws 14:00 and a following 30 chooses 14:30. If 30 is pressed first,
  // the hour falls back to 09 and 09:30 is chosen.
  const chooseHour = (chosen: string): void => show(`${chosen}:${minute || '00'}`);
  const chooseMinute = (chosen: string): void => picker.choose(`${hour || '09'}:${chosen}`);
  render(choices(HOURS, hour, chooseHour), byId('tp-hours')!);
  render(choices(MINUTES, minute, chooseMinute), byId('tp-minutes')!);
}

/** For the time fields of all pages. */
export function initTimePicker(): void {
  picker = new FieldPicker({ layer: 'time-picker-overlay', holds: 'time', show: ({ value }) => show(value) });
  onClick('tp-clear', () => picker.choose(''));
}
