/*
 * Turns a knowledge card into the text quoted in a conversation and into a short label for it.
 * Source and personal note get a line only when they aren't empty; the filter drops the rest.
 */
import { trimmed } from '../../../base/data/shared/text';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { essence } from './card';

/** A card as the chat and the agent get it. */
export function cardToQuoteText(card: KnowledgeCard): string {
  const { title, points, summary, sourceUrl, myLink } = card;
  return [
    `【知识卡·${title}】`,
    essence({ ...card, points: points.map(trimmed), summary: summary.trim() }, '一句话：'),
    sourceUrl && `原文：${sourceUrl}`,
    myLink.trim() && `与我：${myLink.trim()}`,
  ]
    .filter(Boolean)
    .join('\n');
}

export const chipLabel = ({ title }: KnowledgeCard): string => `知识卡《${title}》`;
