import type { ChatCard, ChatMessage } from '../../../shell/store/shared/records';
import { changeEntries, storedCards } from '../../actions/page/cards';
import { askedOn, redrawCard } from '../../actions/page/confirm-card';
import { lineOf } from '../../actions/page/dispatcher';
import type { ChatAction } from '../../actions/shared/actions';
import { amended, isNamedIn, mostLike } from '../../actions/shared/similar-actions';
import { correctsCard, correctsLast, partsThatCallOff } from '../shared/card-words';
import { cardNote } from '../shared/hidden-notes';
import { getChatHistory } from './transcript';
import { endClaim } from './unwritten-line';

/** Nobody corrects what was offered longer ago. */
const RECENT_MS = 86_400_000;

interface OpenEntry {
  card: ChatCard;
  place: number;
  action: ChatAction;
}

/** What still waits for the user's word, oldest first. */
const openEntries = (): OpenEntry[] =>
  storedCards().flatMap((card) =>
    card.entries.flatMap(({ action, state }, place) => (state === 'open' ? { card, place, action } : [])),
  );

const lineOfEntry = ({ card, action }: OpenEntry): string => lineOf(action, new Date(card.asked));

/** What the newest card would do, as long as nobody has answered it. */
export function openLines(): string[] {
  const newest = storedCards().at(-1);
  return openEntries()
    .filter(({ card }) => card === newest)
    .map(lineOfEntry);
}

/** Cards that were drawn before all records were there. */
export function redrawOpenCards(): void {
  for (const id of new Set(openEntries().map(({ card }) => card.id))) redrawCard(id);
}

function end(entries: readonly OpenEntry[], state: 'cancelled' | 'replaced'): void {
  for (const id of new Set(entries.map(({ card }) => card.id))) {
    const ended = entries.filter(({ card }) => card.id === id);
    void changeEntries(id, (_, place) => {
      const entry = ended.find((one) => one.place === place);
      return entry && { state, line: lineOfEntry(entry) };
    });
    redrawCard(id);
  }
}

/** Whoever says "别记了" means what they name, else the newest card, and with "都" every one. */
export function callOff(text: string): void {
  for (const part of partsThatCallOff(text)) {
    const newest = storedCards().at(-1);
    if (newest?.claims === 'open') endClaim(newest.id);
    const open = openEntries();
    const named = open.filter(({ action }) => isNamedIn(part, action));
    const latest = /都|全/.test(part) ? open : open.filter(({ card }) => card === open.at(-1)!.card);
    end(named.length > 0 ? named : latest, 'cancelled');
  }
}

/**
 * What the `reply` offers to somebody who corrects what was offered before. That goes, entry by entry; whatever else
 * anybody says adds to it.
 */
export function corrected(text: string, offers: ChatAction[], reply: string): ChatAction[] {
  if (!correctsCard(text)) return offers;
  const left = openEntries().filter(({ card }) => card.id !== reply && Date.now() - card.asked < RECENT_MS);
  const replaced: OpenEntry[] = [];
  const take = (place: number): void => void replaced.push(...left.splice(place, 1));
  const news = offers.map((offer) => {
    const changed = left.map(({ action, card }) => amended(action, new Date(card.asked), offer));
    const meant = changed.findLastIndex((news) => news !== null);
    if (meant >= 0) {
      take(meant);
      return changed[meant]!;
    }
    const actions = left.map(({ action }) => action);
    const place = mostLike(offer, actions, correctsLast(text));
    if (place >= 0) take(place);
    return offer;
  });
  end(replaced, 'replaced');
  return news;
}

/** How many messages a reply may lie behind the card that it speaks of. */
const NEAR = 6;

/** Whether "已经记好啦" may be about a card that is there. */
export function hasCardNearby(): boolean {
  const near = new Set(
    getChatHistory()
      .slice(-NEAR)
      .map(({ id }) => id),
  );
  return storedCards().some(({ id, entries }) => entries.length > 0 && near.has(id));
}

const BECAME = {
  open: '还没确认，没有写入',
  writing: '已写入',
  written: '已写入',
  failed: '没做成',
  cancelled: '用户取消了，没有写入',
  replaced: '后来改了，没有写入',
};
const MAX_BLOCK = 600; // characters

/**
 * The conversation as the model gets it: a reply with the actions that it proposed, and before the next words of the user
 * what became of them. A reply that only announces teaches it to leave them out.
 */
export function withCards(history: readonly ChatMessage[]): ChatMessage[] {
  const cards = new Map(storedCards().map((card) => [card.id, card]));
  if (cards.size === 0) return [...history];
  let told = '';
  return history.map((message) => {
    const card = cards.get(message.id);
    if (message.role === 'user') {
      const content = told + message.content;
      told = '';
      return { ...message, content };
    }
    if (!card) return message;
    if (card.claims) {
      told += cardNote('', [`上面这件事其实没有写入${card.claims === 'off' ? '，用户已经知道了' : ''}`]);
      return message;
    }
    const asked = new Date(card.asked);
    const day = askedOn(card.asked);
    told += cardNote(
      day && `${day}的操作，「今天」「昨天」都从那天算`,
      card.entries.map(({ action, state, line }) => `${line ?? lineOf(action, asked)}（${BECAME[state]}）`),
    );
    const block = JSON.stringify(card.entries.map(({ action }) => action));
    if (block.length > MAX_BLOCK) return message;
    return { ...message, content: `${message.content}\n@@ACTION_START\n${block}\n@@ACTION_END` };
  });
}
