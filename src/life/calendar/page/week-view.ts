/*
 * Draws the seven days of a week as a row of heads and a grid of columns, each column listing
 * tasks, diary, transactions and goals. Data comes in from the caller as records by day, while
 * moods, holidays and the birthday are looked up here. A click on a column opens the dialog for a
 * new task of that day, and the buttons within it that do something else keep their click from
 * reaching the column. A ticked task calls `redraw`, which is handed down from `drawWeek` to the
 * rows.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { longDay, partsOf, weekdayName, yearOf } from '../../../base/data/shared/days';
import { cutText } from '../../../base/data/shared/text';
import { byId, setText } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { Day, TaskRecord, TransactionRecord } from '../../../shell/store/shared/records';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { wordsOf } from '../../../shell/ui/shared/emphasis';
import { amountOf, yuan } from '../../accounting/shared/transactions';
import { percentDone } from '../../study/shared/goals';
import { lunarDay } from '../shared/almanac';
import { byUrgency, type DayRecords } from '../shared/day-records';
import { moodEmojis } from '../shared/moods';
import { openDayDetail } from './day-detail';
import { holidaysOf } from './holidays';
import { openTaskQuickModal } from './quick-task';
import { isBirthday } from './records';

const DIARY_LENGTH = 10;

/** "3月5日". */
const shortDay = (day: Day): string => longDay(day).slice(5);

/** A click in a column adds a task, unless it is on something with an answer of its own. */
const alone = (act: (event: MouseEvent) => void) => (event: MouseEvent) => {
  // Clicks bubble up to the column, so without this ticking a task or opening a diary would open
  // the task dialog as well.
  event.stopPropagation();
  act(event);
};

function headerOf(day: Day, mood: string | undefined, isToday: boolean): TemplateResult {
  // Asked for by the day's own year, because a week around New Year belongs to two.
  const { holidays, workdays } = holidaysOf(yearOf(day));
  return html`<div class="week-day-head ${isToday ? 'today' : ''}">
    <span class="week-day-number">${partsOf(day)[2]}</span>
    <span class="week-day-name">${weekdayName(day)}</span>
    <span class="week-day-marks">
      ${mood ? html`<span>${mood}</span>` : nothing}${isBirthday(day) ? html`<span title="生日">🎂</span>` : nothing}
    </span>
    <span class="week-day-lunar">${lunarDay(day)}</span>
    ${holidays[day] ? html`<span class="week-day-holiday">${holidays[day]}</span>` : nothing}
    ${workdays[day] ? html`<span class="week-day-workday">${workdays[day]}</span>` : nothing}
  </div>`;
}

function taskRow({ id, text, completed, priority }: TaskRecord, day: Day, redraw: () => void): TemplateResult {
  // Redraws only when the toggle reports success. The button is disabled while no task tool is
  // there, and the optional call covers the same case.
  const toggle = alone(() => modules.toggleTask?.(id) && redraw());
  // A task without a priority gets the class `priority-none`.
  return html`<div class="week-task priority-${priority ?? 'none'} ${completed ? 'completed' : ''}">
    <button
      class="week-task-mark"
      type="button"
      aria-label=${nameInRow(completed ? '标记为未完成' : '标记为完成', text)}
      ?disabled=${!modules.toggleTask}
      @click=${toggle}
    >
      ${completed ? '✓' : '○'}
    </button>
    <button class="week-task-text" type="button" title=${text} @click=${alone((event) => openDayDetail(day, event))}>${text}</button>
  </div>`;
}

function transactionRow(record: TransactionRecord): TemplateResult {
  const { type, category, note } = record;
  // Whatever isn't income is shown as an expense, with a minus.
  const isIncome = type === 'income';
  // `nothing` takes the attribute away altogether, where an empty note would leave an empty title.
  return html`<div class="week-transaction ${isIncome ? 'income' : 'expense'}" title=${note || nothing}>
    ${isIncome ? '+' : '-'}${yuan(amountOf(record))} ${category}
  </div>`;
}

function columnOf(day: Day, records: DayRecords, isToday: boolean, redraw: () => void): TemplateResult {
  const { tasks, diary, transactions, goals } = records;
  // A missing diary and one of blanks alone both end as "", which is false below, so no button is
  // drawn for them.
  const text = wordsOf(diary?.content ?? '').trim();
  // The add button at the end of the column has no handler of its own: its click, or Enter on it,
  // bubbles up to this one. Giving it a handler that stops there would cut it off from the dialog.
  // Transactions and goals have none either, so a click on them adds a task too.
  return html`<div class="week-column ${isToday ? 'today' : ''}" data-day=${day} @click=${() => openTaskQuickModal(day)}>
    ${byUrgency(tasks).map((task) => taskRow(task, day, redraw))}
    ${
      text &&
      html`<button class="week-diary" type="button" title=${text} @click=${alone((event) => openDayDetail(day, event))}>
        ${cutText(text, DIARY_LENGTH, '...')}
      </button>`
    }
    ${transactions.map(transactionRow)}
    ${goals.map((goal) => html`<div class="week-goal">${goal.title} (${percentDone(goal)}%)</div>`)}
    <button class="week-add" type="button" title="给这天加个任务" aria-label="给${shortDay(day)}加个任务">
      <svg class="icon"><use href="#i-plus"></use></svg>
    </button>
  </div>`;
}

/** `redraw` follows a task that was ticked here. */
export function drawWeek(
  days: readonly Day[],
  records: ReadonlyMap<Day, DayRecords>,
  today: Day,
  redraw: () => void,
): void {
  // Read once for the whole week rather than for each head.
  const moods = moodEmojis(Store.load('moodRecords') ?? []);
  // The first and last day are taken without a check, so `days` may not be empty.
  setText('week-range', `${shortDay(days[0]!)} - ${shortDay(days.at(-1)!)}`);
  render(
    days.map((day) => headerOf(day, moods.get(day), day === today)),
    byId('week-header')!,
  );
  // Each day needs an entry in `records`, even one without content; the caller builds the map from
  // the very same days.
  render(
    days.map((day) => columnOf(day, records.get(day)!, day === today, redraw)),
    byId('week-grid')!,
  );
}
