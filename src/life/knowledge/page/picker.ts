/*
 * Lets the user tick cards in a searchable list and hands them to the chat, the agent or a quiz.
 * `purpose` and `chosen` are shared by all steps: openPicker sets them, each change redraws the
 * list and the count from them, and confirm reads them. Closing the dialog empties `chosen`, so
 * whoever needs the choice must take it before that.
 */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { shuffled } from '../../../base/data/shared/random';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { LongList } from '../../../base/dom/page/long-list';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showToast } from '../../../shell/ui/page/toast';
import { isAttachable, isVideo, matches, pointLines } from '../shared/card';
import { QUIZ_MAX } from '../shared/quiz';
import { addQuote, TARGETS, type Target, tellMissing } from './attach';
import { loadCards } from './cards';
import { resumeRound, startRound } from './quiz';

const AT_RANDOM = 3;

const dialog = new Dialog('knowledge-picker-modal', { onClosed: () => chosen.clear() });
const search = (): HTMLInputElement => byId('knowledge-picker-search', HTMLInputElement)!;
const chosen = new Set<string>();
let purpose: Target | 'quiz' = 'chat';
let list: LongList<KnowledgeCard> | undefined;

/**
 * Chooses cards for the next message of the chat, the next task of the agent, or for a quiz, which may have some chosen.
 * Who has answers left in an unfinished quiz goes on with that.
 */
export function openPicker(target: Target | 'quiz', { preselect = [] }: { preselect?: readonly string[] } = {}): void {
  // resumeRound has already opened the quiz when it returns true, so the picker stays shut.
  if (target === 'quiz' && resumeRound()) return;
  purpose = target;
  const isQuiz = purpose === 'quiz';
  chosen.clear();
  // Preselected cards count only for a quiz, and those beyond QUIZ_MAX are dropped. Whether they
  // can be attached is checked in confirm.
  if (isQuiz) for (const id of preselect.slice(0, QUIZ_MAX)) chosen.add(id);
  search().value = '';
  setText('knowledge-picker-title', purpose === 'quiz' ? '挑知识卡来考' : `挑知识卡带入 ${TARGETS[purpose].name}`);
  byId('knowledge-picker-random-btn')!.hidden = !isQuiz;
  byId('knowledge-picker-cost')!.hidden = !isQuiz;
  draw();
  dialog.open(search());
}

function listed(): KnowledgeCard[] {
  const query = search().value.trim().toLowerCase();
  return loadCards().filter((card) => matches(card, query));
}

/**
 * `isSame` means that only ticks have changed: the list then keeps its scroll position, while a
 * new search or opening goes back to the top.
 */
function draw(isSame = false): void {
  const drawn = { pageSize: 40, key: ({ id }: KnowledgeCard) => id, draw: row };
  // Built at the first drawing and used again afterwards, as the element is looked up only once
  // the picker is needed.
  list ??= new LongList(byId('knowledge-picker-list')!, drawn);
  const cards = listed();
  list.show(cards, isSame);
  if (!isSame) byId('knowledge-picker-list')!.parentElement!.scrollTop = 0;
  const none = byId('knowledge-picker-none')!;
  none.hidden = cards.length > 0;
  none.textContent = search().value.trim() ? '没有匹配的知识卡' : '还没有知识卡，先去知识库收几张';
  showCount();
}

function showCount(): void {
  const { size } = chosen;
  const isQuiz = purpose === 'quiz';
  setText('knowledge-picker-count', `已选 ${size}${isQuiz ? ` / ${QUIZ_MAX}` : ''} 张`);
  const ok = byId('knowledge-picker-ok-btn', HTMLButtonElement)!;
  ok.disabled = size === 0;
  if (isQuiz) ok.textContent = size > 0 ? `开考（${size} 题）` : '开考';
  else ok.textContent = size > 0 ? `挂上 ${size} 张` : '挂上';
}

function row(card: KnowledgeCard) {
  const { id, title } = card;
  const isOpen = isAttachable(card);
  // A click changes the checkbox behind lit's back. `live` compares with the real state of the
  // box, so a tick that toggle refused is taken off again; compared with the last rendered value,
  // nothing would seem to have changed.
  return html`<label class="list-row knowledge-pick ${isOpen ? '' : 'dim'}">
    <input type="checkbox" .checked=${live(chosen.has(id))} ?disabled=${!isOpen} @change=${() => toggle(id)} />
    <span class="grow"><b>${title}</b><small>${lineOf(card)}</small></span>
  </label>`;
}

function lineOf(card: KnowledgeCard): string {
  if (card.points.length > 0) return pointLines(card.points).join('  ');
  if (isVideo(card)) return '视频补炼二期上线后可补炼';
  return isAttachable(card) ? card.summary || '还没有要点' : '待补卡，先重试蒸馏';
}

function toggle(id: string): void {
  // Only adding is refused at the limit; a chosen card can still be taken out. Below, delete
  // returns false for a card that wasn't chosen, and that card is then added.
  if (purpose === 'quiz' && !chosen.has(id) && chosen.size >= QUIZ_MAX)
    showToast(`一局最多考 ${QUIZ_MAX} 张`, 'warning');
  else if (!chosen.delete(id)) chosen.add(id);
  draw(true);
}

function chooseAtRandom(): void {
  // Draws from the cards that match the search. Those that can't be attached are removed before
  // the cut, so they don't use up one of the three places.
  const cards = shuffled(listed().filter(isAttachable));
  chosen.clear();
  for (const { id } of cards.slice(0, AT_RANDOM)) chosen.add(id);
  draw(true);
}

function confirm(): void {
  // Has to come before close, whose onClosed empties `chosen`. Reading the cards afresh leaves out
  // any that were deleted while the picker was open.
  const cards = loadCards().filter((card) => chosen.has(card.id) && isAttachable(card));
  dialog.close();
  if (cards.length === 0) return;
  if (purpose === 'quiz') void startRound(cards);
  else attach(purpose, cards);
}

function attach(target: Target, cards: readonly KnowledgeCard[]): void {
  const answers = cards.map((card) => addQuote(target, card));
  const added = answers.filter(Boolean).length;
  // addQuote has three outcomes: truthy for a card that was added, undefined for a missing target,
  // and another falsy value for a card that found no room. With two of three added, the last
  // branch shows 2/3.
  if (added === 0 && answers.includes(undefined)) tellMissing(target);
  else if (added === cards.length) showToast(`已挂上 ${added} 张，随下条${TARGETS[target].carrier}发出`);
  else showToast(`挂上 ${added}/${cards.length} 张，其余超出引用总量上限（2000 字），可先摘掉部分再试`, 'warning');
  byId(TARGETS[target].box)?.focus();
}

export function startPicker(): void {
  // The arrow keeps anything onTyped might pass from landing in `isSame`.
  onTyped(search(), () => draw());
  onClick('knowledge-picker-random-btn', chooseAtRandom);
  onClick('knowledge-picker-ok-btn', confirm);
}
