/*
 * Shows one knowledge card in a modal dialog, together with the actions it allows. `shown` holds
 * the id of the card in view: `openCardView` sets it before drawing, and the dialog's close
 * callback clears it. `startCardView` has to be called for the dialog to follow changes of the
 * stored cards; `draw` then renders the card afresh, or closes the dialog if the card is gone.
 * Actions that lead elsewhere close the dialog first, while retrying and deleting wait for an
 * answer and close it only if the same card is still in view.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { whileBusy } from '../../../shell/ui/page/busy';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { showToast } from '../../../shell/ui/page/toast';
import { canRetry, isAttachable, pointLines, sourceName } from '../shared/card';
import { distillNotice } from '../shared/distill-result';
import { sendCardTo } from './attach';
import { openCardEditor } from './card-editor';
import { linkToSource, pointless, stateBadge } from './card-face';
import { deleteCard, findCardById } from './cards';
import { retryDistill } from './distill';
import { startExplaining } from './feynman';
import { masteryRing } from './mastery-ring';
import { openPicker } from './picker';

/** The card in view, "" when there is none. */
let shown = '';

/**
 * Clearing the id is what makes the store listener idle, and what keeps a late `retry` or `remove`
 * from closing a dialog opened since for another card.
 */
const dialog = new Dialog('knowledge-view-modal', {
  onClosed: () => {
    shown = '';
  },
});

/** Nothing opens for a card that is gone. */
export function openCardView(id: string): void {
  if (!findCardById(id)) return;
  // Must come before `draw`, which finds its card through `shown` and not through a parameter.
  shown = id;
  draw();
  dialog.open(dialog.element);
}

/** What it leads to opens in its place. */
function leaveFor(open: () => void): void {
  // Closing clears `shown`, but the actions passed in hold the card's id themselves, taken from
  // `buttons`, so they lose nothing by it.
  dialog.close();
  open();
}

async function retry(id: string, button: HTMLElement): Promise<void> {
  showToast('正在重新蒸馏…', 'info');
  await whileBusy(button, async () => {
    const result = await retryDistill(id);
    showToast(...distillNotice(result));
    // While the model answered, the user may have closed the dialog or opened another card, which
    // must stay. After a failure the dialog stays open too, so the retry button remains within
    // reach.
    if (result.ok && shown === id) dialog.close();
  });
}

async function remove(id: string): Promise<void> {
  if (!(await showConfirm('删除这张知识卡？可在回收站恢复（30 天内）。', '删除确认'))) return;
  const { kept } = keeping(() => deleteCard(id));
  // The dialog goes without waiting for the write; the message that the card can be restored comes
  // only once `kept` confirms it.
  if (shown === id) dialog.close();
  if (await kept) tellDeleted('已删除，可在回收站恢复');
}

function buttons(card: KnowledgeCard): TemplateResult {
  const { id } = card;
  const button = (label: string, act: (event: MouseEvent) => void, kind = ''): TemplateResult =>
    html`<button class="btn btn-sm ${kind}" type="button" @click=${act}>${label}</button>`;
  // The retry button is taken from `currentTarget` while the click is being dispatched, since the
  // browser resets that property to null afterwards. A card that isn't attachable gets none of the
  // chat, agent, quiz and explaining buttons, but can still be deleted and edited.
  return html`${button('删除', () => void remove(id), 'btn-quiet btn-danger')}
  ${canRetry(card) ? button('重新蒸馏', ({ currentTarget }) => void retry(id, currentTarget as HTMLElement), 'btn-quiet') : nothing}
  ${
    isAttachable(card)
      ? [
          button('贴入 Chat', () => leaveFor(() => sendCardTo('chat', id)), 'btn-quiet'),
          button('贴入 Agent', () => leaveFor(() => sendCardTo('agent', id)), 'btn-quiet'),
          button('考考这张卡', () => leaveFor(() => openPicker('quiz', { preselect: [id] }))),
          button('讲给Lorwen听', () => leaveFor(() => startExplaining(id)), 'btn-primary'),
        ]
      : nothing
  }
  ${button('编辑', () => leaveFor(() => openCardEditor(id, openCardView)))}`;
}

function facts(card: KnowledgeCard): string {
  const { tags, mastery, myLink } = card;
  // A mastery of 0 gives false and an empty `myLink` gives "", and the filter drops both. With the
  // source "S", the tags "a" and "b", a mastery of 40 and no link, the line reads "S · a · b · 掌握度
  // 40".
  return [sourceName(card), ...tags, mastery > 0 && `掌握度 ${mastery}`, myLink && `与我：${myLink}`]
    .filter(Boolean)
    .join(' · ');
}

const part = (title: string, content: unknown): TemplateResult => html`<section><h3>${title}</h3>${content}</section>`;

function body(card: KnowledgeCard): TemplateResult {
  const { title, points, summary, rawText, mastery } = card;
  return html`<h2 id="knowledge-view-title" class="modal-title">${title} ${stateBadge(card)}</h2>
    <p class="knowledge-facts">
      ${mastery > 0 ? html`<span title="掌握度">${masteryRing(mastery)}</span>` : nothing}
      <span>${facts(card)}</span>${linkToSource(card)}
    </p>
    <div class="knowledge-parts">
      <div>
        ${part(
          '要点',
          points.length > 0
            ? pointLines(points).map((point) => html`<p class="knowledge-point">${point}</p>`)
            : html`<p class="knowledge-point dim">${pointless(card)}</p>`,
        )}
        ${summary ? part('一句话', html`<p>${summary}</p>`) : nothing}
      </div>
      ${rawText ? part('底稿', html`<p class="knowledge-raw">${rawText}</p>`) : nothing}
    </div>`;
}

function draw(): void {
  // Read again at each drawing, because the card may have changed or been deleted since the dialog
  // opened.
  const card = findCardById(shown);
  if (!card) {
    dialog.close();
    return;
  }
  // Has to match the condition in `body` under which the raw text gets a part of its own.
  dialog.element.classList.toggle('knowledge-wide', card.rawText !== '');
  render(buttons(card), byId('knowledge-view-actions')!);
  render(body(card), byId('knowledge-view-body')!);
}

export function startCardView(): void {
  // Cards change often without one in view; the empty `shown` then skips the drawing.
  Store.on('knowledgeCards', () => shown && draw());
}
