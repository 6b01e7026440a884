import type { ChatMessage } from '../../../shell/store/shared/records';
import type { ChatTurn } from '../../models/page/api';

const BUDGET = 1200; // characters
const ALWAYS_SENT = 4; // messages, however long

/** The newest messages that fit into a request, oldest first. */
export function getRecentHistory(history: ChatMessage[]): ChatTurn[] {
  const turns: ChatTurn[] = [];
  let length = 0;
  for (const { role, content } of history.toReversed()) {
    length += content.length;
    if (length > BUDGET && turns.length >= ALWAYS_SENT) break;
    turns.unshift({ role, content });
  }
  return turns;
}
