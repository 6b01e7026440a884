import { html, nothing, type TemplateResult } from 'lit-html';
import { parseDay, weekdayOf } from '../../../base/data/shared/dates';
import { cutText, withoutBlankLines } from '../../../base/data/shared/text';
import { onRowEnter } from '../../../base/dom/page/keys';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { wordsOf } from '../../../shell/ui/shared/emphasis';

const EXCERPT_LENGTH = 100;
const MONTHS = ['JAN', 'FEB', 'MAR', 'APR', 'MAY', 'JUN', 'JUL', 'AUG', 'SEP', 'OCT', 'NOV', 'DEC'];

/** Of a long text only what can be seen is looked at. */
const excerptOf = (text: string): string =>
  cutText(withoutBlankLines(wordsOf(text.slice(0, 10 * EXCERPT_LENGTH))).trim(), EXCERPT_LENGTH, '...');

interface DiaryCard {
  diary: DiaryRecord;
  text: string;
  mood?: string | undefined;
  badge?: TemplateResult;
  actions: TemplateResult;
}

/** A day on the timeline with the beginning of its text. A click or Enter opens it. */
export function diaryCard({ diary, text, mood, badge, actions }: DiaryCard): TemplateResult {
  const day = parseDay(diary.date);
  return html`<article class="diary-card" data-id=${diary.id} tabindex="0">
    <div class="diary-day">
      <strong>${diary.date.slice(-2)}</strong>
      ${day ? html`<span>${MONTHS[day.getMonth()]} ${day.getFullYear()}</span><span>${weekdayOf(day)}</span>` : nothing}
      ${mood ? html`<span class="diary-mood" title="当日心情">${mood}</span>` : nothing}
    </div>
    <div class="diary-stroke"></div>
    <div class="diary-sheet">
      ${badge ?? nothing}
      <p class="diary-excerpt">${excerptOf(text)}</p>
      <div class="diary-actions">${actions}</div>
    </div>
  </article>`;
}

/** What a list of cards does; a card stands for its diary by id. */
interface CardActions {
  open: (id: string) => void;
  [action: string]: (id: string) => void;
}

/** The buttons of a card name their action in `data-action`; anything else of it opens the diary. */
export function listenToCards(list: HTMLElement, actions: CardActions): void {
  const act = (target: EventTarget | null): void => {
    const card = target instanceof Element ? target.closest<HTMLElement>('.diary-card') : null;
    if (!card) return;
    const button = (target as Element).closest<HTMLElement>('[data-action]');
    actions[button?.dataset.action ?? 'open']?.(card.dataset.id!);
  };
  list.addEventListener('click', ({ target }) => act(target));
  onRowEnter(list, '.diary-card', act);
}
