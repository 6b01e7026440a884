/*
 * Shows one stored reflection in a dialog, where points can be added or removed and the whole
 * record deleted. Opening sets `shown`, and the drawing, the form and the deletion all look the
 * record up by that name. Writes go through reflection-records; the store's event then redraws the
 * body, so the handlers here don't draw after a write. bindReflectionDialog has to run before the
 * buttons do anything.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { dayText, weekDay } from '../../../base/data/shared/day-names';
import { byId, onClick } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, ReflectionPoint, ReflectionRecord } from '../../../shell/store/shared/records';
import { type CloseReason, Dialog } from '../../../shell/ui/page/dialog';
import { askToDiscard, showConfirm } from '../../../shell/ui/page/dialogs';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { addPoint, deleteReflection, getReflection, type ReflectionName, removePoint } from './reflection-records';

interface Point {
  type: ReflectionPoint['type'];
  text: string;
}

const input = (): HTMLInputElement => byId('reflection-point-input', HTMLInputElement)!;
const sheet = (): HTMLFormElement => byId('reflection-point-form', HTMLFormElement)!;
let shown: ReflectionName = { date: '' };
/** The kind of point that the form adds. */
let adding: ReflectionPoint['type'] = 'good';

/** Adds a point to the reflection that is shown. */
const form = new RecordForm<ReflectionRecord, Point>({
  id: 'reflection-point-form',
  keys: [],
  type: 'reflection',
  stays: true,
  find: (id) => getReflection({ date: shown.date, id }),
  show: () => ({ type: adding, text: '' }),
  read: () => ({ type: adding, text: input().value }),
  // A part that isn't handed in keeps its present value.
  write({ type = adding, text = input().value }) {
    adding = type;
    input().value = text;
  },
});

/**
 * Text in a hidden form doesn't count, nor do blanks alone.
 */
const holdsText = (): boolean => !sheet().hidden && input().value.trim() !== '';

function drop(): void {
  input().value = '';
  form.forget();
}

const dialog = new Dialog('reflection-detail-modal', { close: leave, holdsText, onLoss: drop });

/** Without an id, one of that date. */
export function openReflectionModal(date: Day, id?: string): void {
  const reflection = getReflection({ date, id });
  if (!reflection) {
    console.warn('[Reflection] 未找到记录', date);
    return;
  }
  // Takes the id that was found, so that later lookups stay with this record even when the day has
  // two.
  shown = { date, id: reflection.id };
  drawDialog();
  form.begin(reflection.id);
  // Has to come after begin, when the input holds what the form starts with: text there shows the
  // form, an empty input keeps it hidden.
  sheet().hidden = !input().value;
  dialog.open();
}

function drawDialog(): void {
  const reflection = getReflection(shown);
  const body = byId('reflection-detail-body');
  // Once the record has been deleted, the body just keeps its last drawing.
  if (reflection && body) render(details(reflection), body);
}

function details(reflection: ReflectionRecord): TemplateResult {
  const { date, qaList, reflectionList } = reflection;
  const answers = qaList.map(
    ({ question, answer }) => html`<dt>${question}</dt>
      <dd class=${answer ? '' : 'unanswered'}>${answer || '未回答'}</dd>`,
  );
  // The place is counted in the list as drawn, but removePoint applies it to the stored one. The
  // redraw after each change keeps the two alike.
  const points = reflectionList.map(
    ({ type, text }, place) => html`<li>
      <span class="tag ${type === 'good' ? 'success' : 'danger'}">${type === 'good' ? '做得好' : '不足'}</span>
      <span>${text}</span>
      <button
        class="icon-btn btn-sm"
        type="button"
        title="删除"
        aria-label=${nameInRow('删除', text)}
        @click=${() => removePoint(reflection, place)}
      >
        <svg class="icon"><use href="#i-x"></use></svg>
      </button>
    </li>`,
  );
  const none = html`<p class="hint">还没有反省要点，点击下方按钮添加。</p>`;
  return html`<p class="page-note">
      ${weekDay(date)}
    </p>
    <dl class="reflection-answers">${answers}</dl>
    <h3 class="card-title">反省要点</h3>
    ${points.length > 0 ? html`<ul class="reflection-points">${points}</ul>` : none}`;
}

function hideForm(): void {
  sheet().hidden = true;
  // A hidden input can't hold the focus, so it goes back to the button for this kind of point.
  byId(`reflection-add-${adding}`)?.focus();
}

async function cancel(): Promise<void> {
  if (holdsText() && !(await askToDiscard())) return;
  drop();
  hideForm();
}

/** Escape puts the form away and leaves the dialog. */
function leave(reason: CloseReason): void {
  if (reason !== 'escape') dialog.close();
  else if (!sheet().hidden) hideForm();
}

/** What is typed already stays, whichever kind of point it is to be. */
function write(type: ReflectionPoint['type']): void {
  adding = type;
  sheet().hidden = false;
  input().focus();
}

async function add(): Promise<void> {
  // Read before the save, since `adding` and the input can change while the disk is at work.
  const [type, text] = [adding, input().value];
  if (!text.trim()) return;
  const saved = form.save(() => addPoint(shown, type, text), '');
  hideForm();
  // A failed save opens the form again, unless the user has already done so; then it is left
  // alone.
  if (!(await saved) && sheet().hidden) write(type);
}

async function remove(): Promise<void> {
  // Held on to, because `shown` could name another record by the time the question is answered.
  const name = shown;
  if (!(await showConfirm(`确定要删除${dayText(name.date)}的每日一省吗？`, '删除每日一省'))) return;
  // Emptied before closing, so that holdsText finds nothing unsaved.
  drop();
  dialog.close();
  if (await keeping(() => deleteReflection(name)).kept) showToast('每日一省已删除');
}

export function bindReflectionDialog(): void {
  // Without the form nothing is bound, as input() and sheet() count on their elements being there.
  if (!byId('reflection-point-form')) return;
  for (const type of ['good', 'bad'] as const) onClick(`reflection-add-${type}`, () => write(type));
  onClick('reflection-delete-btn', () => void remove());
  onClick('reflection-point-cancel', () => void cancel());
  sheet().addEventListener('submit', (event) => {
    // Otherwise the browser would submit the form and load the page anew.
    event.preventDefault();
    void add();
  });
  Store.on('dailyReflections', drawDialog);
}
