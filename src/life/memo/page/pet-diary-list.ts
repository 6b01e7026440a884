/*
 * Lists the diaries that isPetDiary picks out and lets the user delete them singly or all
 * together. A drawing filters the stored diaries anew, brings the clear button up to date and
 * gives the result to one LongList. Both deletions ask first, then wait until the removal is kept
 * before they tell of it. They don't redraw the list themselves: that is left to the listener for
 * 'diaries'.
 */
import { html, type TemplateResult } from 'lit-html';
import { dayName } from '../../../base/data/shared/day-names';
import { cutText } from '../../../base/data/shared/text';
import { byId } from '../../../base/dom/page/elements';
import { LongList } from '../../../base/dom/page/long-list';
import { modules } from '../../../shell/modules/page/modules';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { showToast } from '../../../shell/ui/page/toast';
import { isPetDiary } from '../shared/diaries';
import { diaryCard, listenToCards } from './diary-card';
import { getDiaries, removeDiaries } from './diary-records';

let list: LongList<DiaryRecord> | undefined;

const clearButton = (): HTMLElement => byId('petdiary-clear-btn')!;

/**
 * Takes off one leading paw with the blanks around it, and no later one: "🐾 今天🐾" becomes "今天🐾".
 */
const bareText = ({ content }: DiaryRecord): string => content.replace(/^\s*🐾\s*/u, '');

/**
 * The paw is taken off the text first, as the label sets its own: otherwise it would stand there
 * twice.
 */
const trashLabel = (diary: DiaryRecord): string => `${diary.date} 🐾 ${cutText(bareText(diary), 28)}`;

const nothingWritten = html`<div class="empty-state">
  <svg class="icon"><use href="#i-paw-print"></use></svg>
  <p>Lorwen还没写过日记。每天晚上它会回顾你们共同的一天，写下一篇观察日记。</p>
</div>`;

export function renderPetDiaryList(): void {
  const diaries = getDiaries().filter(isPetDiary);
  // With no pet diary there is nothing to clear, so the button goes away and the list shows its
  // empty text.
  clearButton().hidden = diaries.length === 0;
  clearButton().textContent = `一键清除（${diaries.length} 篇）`;
  const element = byId('petdiary-list')!;
  // The cards before `from` are left out, so those already on the page don't play their entrance
  // again: with from = 20, the animation begins at the 21st card.
  const onDrawn = (from: number): void =>
    Motion.staggerIn(element, [...element.querySelectorAll<HTMLElement>('.diary-card')].slice(from));
  // Made at the first drawing and kept from then on, along with that drawing's element and
  // onDrawn.
  list ??= new LongList(element, { key: ({ id }) => id, draw: card, empty: nothingWritten, onDrawn });
  list.show(diaries, true);
}

function card(diary: DiaryRecord): TemplateResult {
  return diaryCard({
    diary,
    text: bareText(diary),
    badge: html`<span class="tag" title="Lorwen写的观察日记">🐾 Lorwen</span>`,
    actions: html`<button class="btn btn-quiet btn-sm" type="button" data-action="remove" aria-label=${nameInRow('删除', dayName(diary.date))}>删除</button>`,
  });
}

/**
 * The answer is the number of diaries removed, so 0 counts as a failure. The message about the
 * recycle bin waits for `kept`, as the removal may still fail to be stored after the answer is
 * there.
 */
async function remove(id: string): Promise<void> {
  if (!(await showConfirm('确定要删除这篇宠物日记吗？删除后可在回收站恢复', '删除宠物日记'))) return;
  const { answer: removed, kept } = keeping(() => removeDiaries((diary) => diary.id === id, trashLabel));
  if (!removed) showToast('删除失败，请重试', 'error');
  else if (await kept) tellDeleted('宠物日记已移入回收站');
}

async function clear(): Promise<void> {
  // This count serves the question only. Diaries may come or go while it is open, so the closing
  // message uses the number that was really removed.
  const count = getDiaries().filter(isPetDiary).length;
  if (count === 0) return;
  const question = `确定要一键清除全部 ${count} 篇宠物日记吗？\n你自己的日记不受影响，清除后可在回收站恢复。`;
  if (!(await showConfirm(question, '一键清除宠物日记'))) return;
  // The same test as for the list decides here, which is what leaves the user's own diaries alone.
  const { answer: removed, kept } = keeping(() => removeDiaries(isPetDiary, trashLabel));
  if (await kept) tellDeleted(`已清除 ${removed} 篇宠物日记，可在回收站找回`);
}

export function initPetDiaryListEvents(): void {
  listenToCards(byId('petdiary-list')!, {
    // While no such function is published, a click on a card does nothing.
    open: (id) => modules.showDiaryPreviewById?.(id),
    remove: (id) => void remove(id),
  });
  clearButton().addEventListener('click', () => void clear());
  // A hidden list isn't redrawn; it catches up when its tab is entered, where the memo page draws
  // it anyway.
  Store.on('diaries', () => byId('petdiary-list')!.checkVisibility() && renderPetDiaryList());
}
