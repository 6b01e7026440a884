import { DAY_MS } from '../../../base/data/shared/dates';
import type { KnowledgeCard, Ms } from '../../../shell/store/shared/records';
import { isPending } from './card';

const REST_MS = 7 * DAY_MS;

/** The cards that were never asked about, or not for a week. */
export function inviteInfo(cards: readonly KnowledgeCard[], now: Ms = Date.now()): { count: number; ids: string[] } {
  const lastQuiz = ({ quizLog }: KnowledgeCard): Ms => Math.max(0, ...quizLog.map(({ at }) => Number(at) || 0));
  const ids = cards.filter((card) => !isPending(card) && now - lastQuiz(card) > REST_MS).map(({ id }) => id);
  return { count: ids.length, ids };
}
