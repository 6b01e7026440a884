/*
 * Shows a card with one day's tasks, goals, diary, money and almanac. `openDayDetail` sets the
 * shared `detailDate`, draws the card and places it; `draw` reads the records afresh each time, so
 * it can be repeated after a task is ticked or the stored tasks change. `closeDayDetail` clears
 * the date again, which turns further draws into no-ops.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { longDay } from '../../../base/data/shared/days';
import type { Dispose } from '../../../base/data/shared/disposers';
import { cutText } from '../../../base/data/shared/text';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AlmanacRecord, Day, StudyGoal, TaskRecord, TransactionRecord } from '../../../shell/store/shared/records';
import { popupBeside, watchPopup } from '../../../shell/ui/page/popups';
import { wordsOf } from '../../../shell/ui/shared/emphasis';
import { amountOf, yuan } from '../../accounting/shared/transactions';
import { isFinished, percentDone } from '../../study/shared/goals';
import { localAlmanac, lunarDay } from '../shared/almanac';
import { isBirthday, recordsOf } from './records';

const MAX_TASKS = 5;
const DIARY_LENGTH = 60;

/**
 * null while the card is closed; drawing and closing both rely on that.
 */
let detailDate: Day | null = null;
let forget: Dispose | undefined;
/** Where a key has opened it from. */
let opener: HTMLElement | null = null;

const none = (text: string): TemplateResult => html`<p class="hint">${text}</p>`;

/**
 * Without a task module the button is disabled. The card is redrawn at once only if the toggle
 * gives back something truthy.
 */
function taskRow({ id, text, completed }: TaskRecord): TemplateResult {
  return html`<button
    class="day-detail-task ${completed ? 'completed' : ''}"
    type="button"
    ?disabled=${!modules.toggleTask}
    @click=${() => modules.toggleTask?.(id) && draw()}
  >
    <span>${completed ? '✓' : '○'}</span><span>${text}</span>
  </button>`;
}

function tasksOf(tasks: readonly TaskRecord[]): unknown {
  if (tasks.length === 0) return none('当天无任务');
  // Seven tasks give five rows and a line that two are left; with five or fewer `rest` is not
  // positive and the line is dropped.
  const rest = tasks.length - MAX_TASKS;
  return [...tasks.slice(0, MAX_TASKS).map(taskRow), rest > 0 ? none(`还有 ${rest} 项...`) : nothing];
}

const goalRow = (goal: StudyGoal): TemplateResult => html`<div class="day-detail-goal">
  <span class="grow">${goal.title}</span>
  ${isFinished(goal) ? html`<span class="day-detail-done">✓</span>` : nothing}
  <span>${percentDone(goal)}%</span>
</div>`;

/** Diaries of earlier versions may hold tags; "<3" is no such thing. */
function diaryText(content: string): TemplateResult {
  // Tags go before the text is cut, so they use up none of its length and none is cut in half.
  const text = wordsOf(content.replace(/<\/?[a-z][^<>]*>/gi, ''));
  return html`<p class="day-detail-text">${cutText(text, DIARY_LENGTH, '...')}</p>`;
}

function sums(transactions: readonly TransactionRecord[]): TemplateResult {
  // Whatever isn't marked as income counts as expense, so no record drops out of both sums.
  const sum = (isIncome: boolean): string =>
    yuan(
      transactions
        .filter(({ type }) => (type === 'income') === isIncome)
        .reduce((total, record) => total + amountOf(record), 0),
    );
  return html`<div class="day-detail-sums">
    <span class="income">收入 ${sum(true)}</span><span class="expense">支出 ${sum(false)}</span>
  </div>`;
}

/** Phones and services may leave them out. */
const activities = (name: string, value: string | string[] | null | undefined): unknown =>
  value?.length
    ? html`<p><b class="day-detail-${name === '宜' ? 'yi' : 'ji'}">${name}</b>${Array.isArray(value) ? value.join('、') : value}</p>`
    : nothing;

const almanacText = (day: Day, { ganZhi, yi, ji, chong }: AlmanacRecord): TemplateResult =>
  html`<p>${lunarDay(day)}${ganZhi ? ` ${ganZhi}日` : ''}</p>
    ${activities('宜', yi)}${activities('忌', ji)}${chong ? html`<p class="hint">${chong}</p>` : nothing}`;

function draw(): void {
  // A change of the stored tasks also calls this while the card is closed.
  if (!detailDate) return;
  const day = detailDate;
  const { tasks, goals, diary, transactions } = recordsOf([day]).get(day)!;
  setText('day-detail-date', longDay(day));
  byId('day-detail-birthday')!.hidden = !isBirthday(day);
  const fill = (part: string, content: unknown): unknown => render(content, byId(`day-detail-${part}`)!);
  fill('task-list', tasksOf(tasks));
  fill('goal-list', goals.length > 0 ? goals.map(goalRow) : none('当天无截止目标'));
  fill('diary-preview', diary?.content ? diaryText(diary.content) : none('当天无日记'));
  fill('finance-summary', transactions.length > 0 ? sums(transactions) : none('当天无记录'));
  fill('huangli-content', almanacText(day, localAlmanac(day)));
}

/** Beside the day that the event has met; without one it stands where it last stood. */
export function openDayDetail(day: Day, event?: MouseEvent): void {
  const card = byId('day-detail-popup')!;
  // The card may still be open for another day, as opening doesn't close it first. The old watch
  // has to end here, or its disposer would be overwritten and lost.
  forget?.();
  // Has to come before `draw`, which does nothing without a date.
  detailDate = day;
  draw();
  card.classList.add('show');
  // One card serves all days, so it would otherwise keep the scroll position of the day before.
  card.scrollTop = 0;
  // The browser sets `currentTarget` only while the event is being handled, so it is read here and
  // not later.
  const pressed = event?.currentTarget as HTMLElement | undefined;
  const place = pressed?.closest('[data-day]');
  if (pressed && place) popupBeside(card, place, pressed);
  // The second press of a double click meets the day, and leaves the card open.
  forget = watchPopup(card, closeDayDetail, pressed);
  // A click made by key has a `detail` of 0, a click by mouse counts from 1. Only after a key does
  // the focus move into the card, and only then is there an opener to give it back to.
  opener = (event?.detail === 0 && pressed) || null;
  if (opener) byId('day-detail-close')!.focus();
}

export function closeDayDetail(): void {
  if (!detailDate) return;
  const card = byId('day-detail-popup')!;
  // Asked before the card is hidden, since hiding can take the focus away. If the focus is already
  // elsewhere, it stays there.
  const hadFocus = card.contains(document.activeElement);
  detailDate = null;
  forget?.();
  card.classList.remove('show');
  if (hadFocus) opener?.focus();
}

export function initDayDetailPopup(): void {
  onClick('day-detail-close', closeDayDetail);
  // A write that fails flips a ticked task back.
  Store.on('tasks', draw);
}
