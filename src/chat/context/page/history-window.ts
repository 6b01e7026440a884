import { monthDay, weekdayOf } from '../../../base/data/shared/dates';
import type { ChatMessage } from '../../../shell/store/shared/records';
import type { ChatTurn } from '../../models/page/api';

const BUDGET = 8000; // characters
const ALWAYS_SENT = 4; // messages, however long

/**
 * With its day before the first thing that the user says on it: yesterday's "明天" is today. Lorwen's own messages stay as
 * they are, since she would copy it. A talk of one day needs none.
 */
function withDays(messages: readonly ChatMessage[]): ChatTurn[] {
  const dayOf = ({ ts }: ChatMessage): string => `${monthDay(new Date(ts))}${weekdayOf(new Date(ts))}`;
  const days = new Set(messages.map(dayOf));
  if (days.size === 1) days.clear();
  return messages.map((message) => {
    const { role, content } = message;
    const isFirst = role === 'user' && days.delete(dayOf(message));
    return { role, content: isFirst ? `（${dayOf(message)}）${content}` : content };
  });
}

/** The newest messages that fit into a request, oldest first; at least from the one on that contains `from`. */
export function getRecentHistory(history: ChatMessage[], from = ''): ChatTurn[] {
  const beginning = from ? history.findLastIndex(({ content }) => content.includes(from)) : -1;
  const needed = Math.max(ALWAYS_SENT, beginning < 0 ? 0 : history.length - beginning);
  const taken: ChatMessage[] = [];
  let length = 0;
  for (const message of history.toReversed()) {
    length += message.content.length;
    if (length > BUDGET && taken.length >= needed) break;
    taken.unshift(message);
  }
  return withDays(taken);
}
