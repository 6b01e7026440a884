import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { newCardId, normalizeCard } from '../shared/card';

const stored = (): KnowledgeCard[] => Store.load('knowledgeCards', []);

/** Copies with every field filled: new cards first, restored ones and those of the phone last. */
export const loadCards = (): KnowledgeCard[] => stored().map((card) => normalizeCard(card));

export function findCardById(id: string): KnowledgeCard | null {
  const card = id && stored().find((other) => other.id === id);
  return card ? normalizeCard(card) : null;
}

/** The stored cards themselves: only what changes is written, so that changes made elsewhere last. */
const withIds = (): KnowledgeCard[] =>
  stored().map((card) => (card.id ? card : { ...normalizeCard(card), id: newCardId(Date.now()) }));

/**
 * Changes the fields given of the card with that `id`, or makes a new card without one. null: the card is gone, and
 * nothing was written. Whoever writes after a wait passes only what it changes itself.
 */
export function upsertCard(data: Partial<KnowledgeCard>, then?: () => void): KnowledgeCard | null {
  const now = Date.now();
  const { id, createdAt: _, ...fields } = data;
  const old = id ? findCardById(id) : null;
  if (id && !old) return null;
  const card = old
    ? normalizeCard({ ...old, ...fields, updatedAt: now })
    : normalizeCard({ ...fields, createdAt: now, updatedAt: now });
  const cards = withIds();
  void keep({ knowledgeCards: old ? cards.map((other) => (other.id === id ? card : other)) : [card, ...cards] }, then);
  return card;
}

/** Into the recycle bin. */
export function deleteCard(id: string): KnowledgeCard | null {
  const card = findCardById(id);
  if (!card) return null;
  const rest = withIds().filter((other) => other.id !== id);
  void discard([{ type: 'knowledgeCard', item: card, label: card.title }], { knowledgeCards: rest });
  return card;
}
