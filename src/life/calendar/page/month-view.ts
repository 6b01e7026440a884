/*
 * Draws the month grid of the calendar, one button for each day with its number, a note, the mood
 * and dots for what is recorded. `drawMonth` gathers holidays, moods and marks, `cellOf` turns
 * them into a button, and a press opens the day's detail card. Holidays and moods are read from
 * the store at each drawing, so a change shows only once the month is drawn again.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { longDay, partsOf, weekdayIndex, yearOf } from '../../../base/data/shared/days';
import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import type { Day, HolidaySet } from '../../../shell/store/shared/records';
import { localAlmanac } from '../shared/almanac';
import { AUSPICIOUS_MARK, BIRTHDAY_MARK, type DayRecords, type Mark, marksOf } from '../shared/day-records';
import { formatLunarDay, lunarFestival, solarToLunar } from '../shared/lunar';
import { moodEmojis } from '../shared/moods';
import { openDayDetail } from './day-detail';
import { holidaysOf } from './holidays';
import { isBirthday } from './records';

/**
 * Indexes 0 and 6 are the two ends of a week that starts on Sunday; both leave no remainder.
 */
const isWeekend = (day: Day): boolean => weekdayIndex(day) % 6 === 0;

/** What stands under the number: the holiday, the make-up working day, else the lunar day. */
function noteOf(day: Day, { holidays, workdays }: HolidaySet): { text: string; kind: string } {
  if (holidays[day]) return { text: holidays[day], kind: 'festival' };
  // A working day is worth a note only where one would expect to be off; on a weekday the lunar
  // day stands instead.
  if (workdays[day] && isWeekend(day)) return { text: workdays[day], kind: 'workday' };
  // A lunar festival changes the colouring through `kind`, while the text comes from
  // `formatLunarDay` either way.
  const lunar = solarToLunar(...partsOf(day));
  return { text: formatLunarDay(lunar), kind: lunarFestival(lunar) ? 'festival' : '' };
}

const dot = ({ label, color }: Mark): TemplateResult => html`<i title=${label} style="--dot: ${color}"></i>`;

interface Cell {
  day: Day;
  marks: Mark[];
  holidays: HolidaySet;
  mood: string | undefined;
  isToday: boolean;
}

function cellOf({ day, marks, holidays, mood, isToday }: Cell): TemplateResult {
  const note = noteOf(day, holidays);
  const kinds = [isToday && 'today', isWeekend(day) && 'weekend', holidays.holidays[day] && 'holiday'];
  // The label replaces the button's content for screen readers, so it has to name the note and the
  // marks, which are mere dots on screen.
  const label = [longDay(day), note.text, ...marks.map((mark) => mark.label)].join('，');
  // `data-day` is also what `openDayDetail` looks for to place its card beside the cell.
  return html`<button
    class="calendar-day ${kinds.filter(Boolean).join(' ')}"
    type="button"
    data-day=${day}
    aria-label=${label}
    aria-current=${isToday ? 'date' : nothing}
    @click=${(event: MouseEvent) => openDayDetail(day, event)}
  >
    <span class="calendar-day-number">${Number(day.slice(8))}</span>
    <span class="calendar-day-note ${note.kind}">${note.text}</span>
    ${mood ? html`<span class="calendar-day-mood">${mood}</span>` : nothing}
    ${marks.length > 0 ? html`<span class="calendar-dots">${marks.map(dot)}</span>` : nothing}
  </button>`;
}

/**
 * Expects the days of one month in order, at least one, and an entry in `records` for each of
 * them. The first day alone decides the year of the holidays and the gap before the grid.
 */
export function drawMonth(days: readonly Day[], records: ReadonlyMap<Day, DayRecords>, today: Day): void {
  const holidays = holidaysOf(yearOf(days[0]!));
  const moods = moodEmojis(Store.load('moodRecords') ?? []);
  const gap = Array.from({ length: weekdayIndex(days[0]!) }, () => html`<span></span>`);
  const cells = days.map((day) => {
    const marks = [
      ...marksOf(records.get(day)!, day, today),
      ...(isBirthday(day) ? [BIRTHDAY_MARK] : []),
      ...(localAlmanac(day).jiri ? [AUSPICIOUS_MARK] : []),
    ];
    return cellOf({ day, marks, holidays, mood: moods.get(day), isToday: day === today });
  });
  const grid = byId('calendar-days')!;
  // The number of rows for the stylesheet: a gap of 3 and 31 days make 34 cells and 5 weeks, a gap
  // of 6 makes 37 and 6 weeks.
  grid.style.setProperty('--weeks', String(Math.ceil((gap.length + cells.length) / 7)));
  render([...gap, ...cells], grid);
}
