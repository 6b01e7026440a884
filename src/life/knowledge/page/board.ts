/*
 * Draws the knowledge page's list and keeps it in step with the store, the two segments and the
 * search field. Segment, query and the time of the newest known card live in module variables,
 * which `renderKnowledgeBoard` applies to the cards on every run. `startBoard` must run first,
 * since it creates the list that rendering uses.
 */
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
/**
 * Trimmed and in lower case, as the search handler leaves it.
 */
let query = '';
/** When the newest card was made that the board knows. */
let newest = 0;
let list: LongList<KnowledgeCard>;

const empty = html`<div id="knowledge-empty" class="empty-state">
  <svg class="icon"><use href="#i-library"></use></svg>还没有知识卡，点「＋ 收进知识库」记下第一条
</div>`;

const searchField = (): HTMLInputElement => byId('knowledge-search', HTMLInputElement)!;

/**
 * Anything but 'pending', also nothing at all, means all cards.
 */
function choosePart(part?: string): void {
  onlyPending = part === 'pending';
  for (const segment of document.querySelectorAll<HTMLElement>('#knowledge-segments > button'))
    setPressed(segment, (segment.dataset.seg === 'pending') === onlyPending);
}

/** What was just made shows, whatever would hide it. */
function unhideNewest([card]: readonly KnowledgeCard[]): void {
  // Looks at the first card alone and so relies on the cards coming newest first. A card already
  // known changes nothing, so later choices of the user are left in place.
  if (!card || card.createdAt <= newest) return;
  newest = card.createdAt;
  // A finished card would be missing under 'pending', so the board goes back to all.
  if (onlyPending && !isPending(card)) choosePart();
  // Clears field and query together; otherwise the field would show a search that no longer
  // applies.
  const search = searchField();
  // Whoever is typing there goes on.
  if (!matches(card, query) && document.activeElement !== search) query = search.value = '';
}

/** `isSame`: the user looks at the same choice of cards, and stays where they are. */
export function renderKnowledgeBoard(isSame = true): void {
  const cards = loadCards();
  // Has to come before the filtering below, because it may change segment and query.
  unhideNewest(cards);
  const pending = cards.filter(isPending);
  // Both counts are of all cards, whatever the search leaves.
  setText('knowledge-count-all', String(cards.length));
  setText('knowledge-count-pending', String(pending.length));
  list.show(
    (onlyPending ? pending : cards).filter((card) => matches(card, query)),
    isSame,
  );
}

export function startBoard(): void {
  const element = byId('knowledge-card-list')!;
  list = new LongList(element, { pageSize: 30, key: ({ id }) => id, draw: cardFace, empty });
  const open = (target: Element): void => {
    const card = target.closest<HTMLElement>(CARD);
    if (card) openCardView(card.dataset.id!);
  };
  // One listener on the list serves rows that are drawn later as well; `closest` finds the card
  // from whatever was hit inside it.
  element.addEventListener('click', ({ target }) => open(target as Element));
  onRowEnter(element, CARD, open);
  for (const segment of document.querySelectorAll<HTMLElement>('#knowledge-segments > button'))
    segment.addEventListener('click', () => {
      choosePart(segment.dataset.seg);
      // Another choice of cards, so the list need not keep the user's place.
      renderKnowledgeBoard(false);
    });
  const search = searchField();
  onTyped(search, () => {
    query = search.value.trim().toLowerCase();
    renderKnowledgeBoard(false);
  });
  onClick('knowledge-add-btn', ({ currentTarget }) =>
    showItemMenu(currentTarget as HTMLElement, ADD_MENU, 'knowledge-add-menu'),
  );
  // Changes are drawn while the knowledge page is open; on other pages the work is spared.
  Store.on('knowledgeCards', () => parseHash().module === 'knowledge' && renderKnowledgeBoard());
}
