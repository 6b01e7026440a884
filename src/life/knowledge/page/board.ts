import { html } from 'lit-html';
import { byId, onClick, setPressed, setText } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { onRowEnter } from '../../../base/dom/page/keys';
import { LongList } from '../../../base/dom/page/long-list';
import { Store } from '../../../shell/store/page/store';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { showItemMenu } from '../../../shell/ui/page/item-menu';
import { parseHash } from '../../../shell/ui/page/pages';
import { isPending, matches } from '../shared/card';
import { cardFace } from './card-face';
import { openCardView } from './card-view';
import { loadCards } from './cards';
import { ADD_MENU } from './intake';

const CARD = '.knowledge-card';

let onlyPending = false;
let query = '';
let list: LongList<KnowledgeCard>;

const empty = html`<div id="knowledge-empty" class="empty-state">
  <svg class="icon"><use href="#i-library"></use></svg>还没有知识卡，点「＋ 收进知识库」记下第一条
</div>`;

/** `isSame`: the user looks at the same choice of cards, and stays where they are. */
export function renderKnowledgeBoard(isSame = true): void {
  const cards = loadCards();
  const pending = cards.filter(isPending);
  setText('knowledge-count-all', String(cards.length));
  setText('knowledge-count-pending', String(pending.length));
  list.show(
    (onlyPending ? pending : cards).filter((card) => matches(card, query)),
    isSame,
  );
}

function choose(segment: HTMLElement): void {
  onlyPending = segment.dataset.seg === 'pending';
  for (const other of segment.parentElement!.children) setPressed(other, other === segment);
  renderKnowledgeBoard(false);
}

export function startBoard(): void {
  const element = byId('knowledge-card-list')!;
  list = new LongList(element, { pageSize: 30, key: ({ id }) => id, draw: cardFace, empty });
  const open = (target: Element): void => {
    const card = target.closest<HTMLElement>(CARD);
    if (card) openCardView(card.dataset.id!);
  };
  element.addEventListener('click', ({ target }) => open(target as Element));
  onRowEnter(element, CARD, open);
  for (const segment of document.querySelectorAll<HTMLElement>('#knowledge-segments > button'))
    segment.addEventListener('click', () => choose(segment));
  const search = byId('knowledge-search', HTMLInputElement)!;
  onTyped(search, () => {
    query = search.value.trim().toLowerCase();
    renderKnowledgeBoard(false);
  });
  onClick('knowledge-add-btn', ({ currentTarget }) =>
    showItemMenu(currentTarget as HTMLElement, ADD_MENU, 'knowledge-add-menu'),
  );
  Store.on('knowledgeCards', () => parseHash().module === 'knowledge' && renderKnowledgeBoard());
}
