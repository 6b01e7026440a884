import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { CardEntry, ChatCard } from '../../../shell/store/shared/records';
import type { ChatAction } from '../shared/actions';
import { carryOut } from './dispatcher';
import { understood } from './understood';

/** All that a card has before it is stored under its message. */
export type NewCard = Omit<ChatCard, 'id'>;

export const storedCards = (): ChatCard[] => Store.load('chatCards', []);
export const cardOf = (id: string): ChatCard | undefined => storedCards().find((card) => card.id === id);

export const newCard = (actions: readonly ChatAction[], asked: Date, isPart = false): NewCard => ({
  asked: asked.getTime(),
  isPart,
  entries: actions.map((action) => ({ action: understood(action), state: 'open' })),
});

/** The stored cards with this one for a message; none that says nothing. */
export function cardsWith(id: string, card: NewCard): ChatCard[] {
  const others = storedCards().filter((other) => other.id !== id);
  return card.entries.length > 0 || card.claims ? [...others, { id, ...card }] : others;
}

/** Changes those entries for which there is a change. The answer waits for the disk. */
export function changeEntries(
  id: string,
  changeOf: (entry: CardEntry, place: number) => Partial<CardEntry> | undefined,
): Promise<boolean> {
  if (!cardOf(id)) return Promise.resolve(true);
  const changed = (card: ChatCard): ChatCard => ({
    ...card,
    entries: card.entries.map((entry, place) => ({ ...entry, ...changeOf(entry, place) })),
  });
  return keep({ chatCards: storedCards().map((card) => (card.id === id ? changed(card) : card)) });
}

/** The user knows now that nothing was written. */
export const settleClaim = (id: string): Promise<boolean> =>
  keep({ chatCards: storedCards().map((card) => (card.id === id ? { ...card, claims: 'off' } : card)) });

/** Leads to another page, and nothing is lost without it. */
const isPassing = ({ action }: CardEntry): boolean => action.type === 'invoke_agent';

/** What was confirmed just before the application ended: whatever of it isn't done yet is done now. */
export async function finishConfirmed(): Promise<void> {
  // They come a moment after all else; without them a note would be made twice.
  await Store.read('stickynotes');
  for (const { id, asked, entries } of storedCards()) {
    const confirmed = entries.filter(({ state }) => state === 'writing');
    if (confirmed.length === 0) continue;
    const left = confirmed.filter((entry) => !isPassing(entry));
    const actions = left.map(({ action }) => action);
    const made = left.map((entry) => entry.made ?? 0);
    // What can't be done any more was done before.
    await carryOut(actions, new Date(asked), made);
    await changeEntries(id, ({ state }) => (state === 'writing' ? { state: 'written' } : undefined));
  }
}
