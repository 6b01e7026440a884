/*
 * Shows one day's reflection in a dialog, where its points can be added and removed. Only the name
 * of the record is remembered, and each drawing looks the record up again, so the dialog follows
 * the store instead of a copy. Changes go out through the record functions, and the store's event
 * for dailyReflections brings them back as a redraw. The form lies outside the drawn body, so a
 * redraw leaves a half-written point alone.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { monthDay, parseDay, weekdayOf } from '../../../base/data/shared/dates';
import { byId, onClick } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, ReflectionPoint, ReflectionRecord } from '../../../shell/store/shared/records';
import { type CloseReason, Dialog } from '../../../shell/ui/page/dialog';
import { addPoint, getReflection, type ReflectionName, removePoint } from './reflection-records';

const dialog = new Dialog('reflection-detail-modal', { close: leave });
let shown: ReflectionName = { date: '' };
/** The kind of point that the form adds. */
let adding: ReflectionPoint['type'] = 'good';

/** Without an id, one of that date. */
export function openReflectionModal(date: Day, id?: string): void {
  const reflection = getReflection({ date, id });
  if (!reflection) {
    console.warn('[Reflection] 未找到记录', date);
    return;
  }
  // Keeps the id that was found, so that later redraws and added points mean this very record even
  // if the caller gave only a date.
  shown = { date, id: reflection.id };
  drawDialog();
  // The form may still be open from last time, since closing the dialog doesn't hide it.
  byId('reflection-point-form')!.hidden = true;
  dialog.open();
}

function drawDialog(): void {
  const reflection = getReflection(shown);
  const body = byId('reflection-detail-body');
  if (reflection && body) render(details(reflection), body);
}

function details(reflection: ReflectionRecord): TemplateResult {
  const { date, qaList, reflectionList } = reflection;
  const day = parseDay(date);
  const answers = qaList.map(
    ({ question, answer }) => html`<dt>${question}</dt>
      <dd class=${answer ? '' : 'unanswered'}>${answer || '未回答'}</dd>`,
  );
  // A point has no id here: its place in the list as drawn is what tells removePoint which one to
  // take out.
  const points = reflectionList.map(
    ({ type, text }, place) => html`<li>
      <span class="tag ${type === 'good' ? 'success' : 'danger'}">${type === 'good' ? '做得好' : '不足'}</span>
      <span>${text}</span>
      <button
        class="icon-btn btn-sm"
        type="button"
        title="删除"
        aria-label="删除"
        @click=${() => removePoint(reflection, place)}
      >
        <svg class="icon"><use href="#i-x"></use></svg>
      </button>
    </li>`,
  );
  const none = html`<p class="hint">还没有反省要点，点击下方按钮添加。</p>`;
  return html`<p class="page-note">
      ${day ? `${day.getFullYear()}年${monthDay(day)} · ${weekdayOf(day)}` : date}
    </p>
    <dl class="reflection-answers">${answers}</dl>
    <h3 class="card-title">反省要点</h3>
    ${points.length > 0 ? html`<ul class="reflection-points">${points}</ul>` : none}`;
}

function hideForm(): void {
  byId('reflection-point-form')!.hidden = true;
  // Focus returns to the button of the kind last chosen, as the focused field has just been
  // hidden.
  byId(`reflection-add-${adding}`)?.focus();
}

/** Escape puts the form away and leaves the dialog: a half-written point would be gone with it. */
function leave(reason: CloseReason): void {
  if (reason !== 'escape') dialog.close();
  else if (!byId('reflection-point-form')!.hidden) hideForm();
}

export function bindReflectionDialog(): void {
  const form = byId('reflection-point-form');
  const input = byId('reflection-point-input', HTMLInputElement);
  if (!form || !input) return;
  const write = (type: ReflectionPoint['type'], text = ''): void => {
    adding = type;
    form.hidden = false;
    input.value = text;
    input.focus();
  };
  for (const type of ['good', 'bad'] as const) onClick(`reflection-add-${type}`, () => write(type));
  onClick('reflection-point-cancel', hideForm);
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    // Both are read before the wait, during which the user may open the form again for the other
    // kind and change them.
    const [type, text] = [adding, input.value];
    if (!text.trim()) return;
    const { kept } = keeping(() => addPoint(shown, type, text));
    hideForm();
    // If the point could not be kept, the form comes back with its text, unless the user has
    // opened it again and may be writing something else.
    if (!(await kept) && form.hidden) write(type, text);
  });
  Store.on('dailyReflections', drawDialog);
}
