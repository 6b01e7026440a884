import type { ChatMessage } from '../../../shell/store/shared/records';
import type { ChatTurn } from '../../models/page/api';

const BUDGET = 8000; // characters
const ALWAYS_SENT = 4; // messages, however long

/** The newest messages that fit into a request, oldest first; at least from the one on that contains `from`. */
export function getRecentHistory(history: ChatMessage[], from = ''): ChatTurn[] {
  const beginning = from ? history.findLastIndex(({ content }) => content.includes(from)) : -1;
  const needed = Math.max(ALWAYS_SENT, beginning < 0 ? 0 : history.length - beginning);
  const turns: ChatTurn[] = [];
  let length = 0;
  for (const { role, content } of history.toReversed()) {
    length += content.length;
    if (length > BUDGET && turns.length >= needed) break;
    turns.unshift({ role, content });
  }
  return turns;
}
