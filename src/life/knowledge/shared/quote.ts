import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { pointLines } from './card';

/** A card as the chat and the agent get it. */
export function cardToQuoteText({ title, points, summary, sourceUrl, myLink }: KnowledgeCard): string {
  return [
    `【知识卡·${title}】`,
    ...pointLines(points.map((point) => point.trim())),
    summary.trim() && `一句话：${summary.trim()}`,
    sourceUrl && `原文：${sourceUrl}`,
    myLink.trim() && `与我：${myLink.trim()}`,
  ]
    .filter(Boolean)
    .join('\n');
}

export const chipLabel = ({ title }: KnowledgeCard): string => `知识卡《${title}》`;
