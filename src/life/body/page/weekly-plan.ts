/*
 * Shows the training plan as seven day cards and lets items be added, deleted and brought back.
 * Each change loads the stored plan, builds a new one with withDay and hands it to the store
 * functions; nothing here redraws directly, since the page renders the plan again when the store
 * reports a change. A deleted item goes to the trash together with its day, which restoredItem
 * needs to put it back.
 */
import { html, render } from 'lit-html';
import { newId } from '../../../base/data/shared/ids';
import { byId } from '../../../base/dom/page/elements';
import { clearedWhen } from '../../../base/dom/page/fields';
import { isComposing } from '../../../base/dom/page/keys';
import { discard } from '../../../shell/recycle/page/trash';
import { type Changes, keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { PlanItem, WeeklyPlan } from '../../../shell/store/shared/records';
import { keepFields } from '../../../shell/ui/page/kept-fields';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { MAX_PLAN_TEXT, PLAN_DAYS, planDayOf, planText, readPlan } from '../shared/weekly-plan';

/**
 * The random part runs from 1000 to 9999 and so always has four digits, telling apart ids drawn in
 * the same millisecond.
 */
const drawId = (): string => `tp-${Date.now()}-${1000 + Math.floor(Math.random() * 9000)}`;
const loadPlan = (): WeeklyPlan => readPlan(Store.load('weeklyTrainingPlan'));

/**
 * Returns a new plan and leaves the given one untouched; the other days keep their arrays. The
 * callback must return a new array as well.
 */
const withDay = (plan: WeeklyPlan, day: number, change: (items: PlanItem[]) => PlanItem[]): WeeklyPlan => ({
  days: plan.days.map((items, index) => (index === day ? change(items) : items)),
});

function addItem(day: number, input: HTMLInputElement): void {
  const text = planText(input.value);
  // Text that planText reduces to nothing is ignored, and the input stays as it is.
  if (!text) return;
  const plan = loadPlan();
  // Checked against the whole week, not just this day, as deleting and restoring find items by id
  // alone.
  const id = newId(drawId, (drawn) => plan.days.flat().some((item) => item.id === drawn));
  const weeklyTrainingPlan = withDay(plan, day, (items) => [...items, { id, text }]);
  // The input is tied to the outcome of saving instead of being emptied right away. Focus returns
  // without waiting, ready for the next item.
  void clearedWhen(keep({ weeklyTrainingPlan }), [input]);
  input.focus();
}

function deleteItem(day: number, item: PlanItem): void {
  // Starts from the stored plan rather than the rendered items, so changes made since the last
  // render survive.
  const rest = withDay(loadPlan(), day, (items) => items.filter(({ id }) => id !== item.id));
  const label = `${PLAN_DAYS[day]} ${item.text}`;
  // The day travels inside the item, because a plan item itself doesn't know where it stood.
  // restoredItem takes it out again before saving.
  void discard([{ type: 'planItem', item: { ...item, day }, label }], { weeklyTrainingPlan: rest });
}

/** What to save to have a deleted item back, at the end of its day. */
export const restoredItem = ({ day, ...item }: PlanItem & { day: number }): Changes => ({
  weeklyTrainingPlan: withDay(loadPlan(), day, (items) => [...items.filter(({ id }) => id !== item.id), item]),
});

export function renderWeeklyPlan(): void {
  const today = planDayOf(new Date());
  const days = loadPlan().days.map((items, day) => dayCard(items, day, day === today));
  const grid = byId('bs-week-grid')!;
  // Has to be read before render fills the grid. Later renders reuse the same inputs, so
  // registering them once is enough.
  const isFirst = grid.childElementCount === 0;
  render(days, grid);
  if (isFirst) keepFields('bs-week-grid', [...grid.querySelectorAll('input')]);
}

function dayCard(items: PlanItem[], day: number, isToday: boolean) {
  // Starts from the element that holds the listener, which makes it work for the button and for
  // the input itself.
  const inputOf = (event: Event): HTMLInputElement =>
    (event.currentTarget as HTMLElement).closest('.bs-day')!.querySelector('input')!;
  const onKey = (event: KeyboardEvent): void => {
    // While an input method is composing, Enter confirms the characters and must not add a
    // half-written item.
    if (event.key !== 'Enter' || isComposing(event)) return;
    event.preventDefault();
    addItem(day, inputOf(event));
  };
  return html`<section class="bs-day ${isToday ? 'today' : ''}">
    <h3>${PLAN_DAYS[day]}${isToday ? html`<span class="tag gold">今天</span>` : ''}</h3>
    <ul>
      ${items.map(
        (item) =>
          html`<li>
            <span>${item.text}</span
            ><button
              type="button"
              title="删除这条"
              aria-label=${nameInRow('删除', item.text)}
              @click=${() => deleteItem(day, item)}
            >
              ×
            </button>
          </li>`,
      )}
    </ul>
    ${items.length === 0 ? html`<p class="hint">休息日</p>` : ''}
    <div class="bs-day-add">
      <input
        class="input"
        type="text"
        maxlength=${MAX_PLAN_TEXT}
        placeholder="如：卧推 4组×8"
        aria-label="${PLAN_DAYS[day]}的训练"
        @keydown=${onKey}
      />
      <button class="btn btn-sm" type="button" @click=${(event: Event) => addItem(day, inputOf(event))}>添加</button>
    </div>
  </section>`;
}
