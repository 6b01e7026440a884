import { parseJson, recordOf } from '../../../../base/data/shared/objects';
import { withoutMiddle } from '../../../../base/data/shared/text';
import { hideTokens } from '../../../security/shared/session-map';
import { type ChatMessage, COMPACTED, callsOf, ownMessages } from '../../../shared/messages';
import { extractContentText } from '../../../shared/token-estimate';
import { withoutForgotten } from '../../shared/forgotten';

const MAX_CHARS = 6000;
/** Of a single text, where all of them are too long: an article that was written would hide who asked for it. */
const MAX_TEXT = 1000;
const MAX_FAILURE = 200;

/**
 * What a task's conversation has said since a message, its newest part when it is long. The day's summary and facts are
 * made of it. `longest`: how much of a single text counts.
 */
export function transcriptOf(messages: readonly ChatMessage[], since = 0, longest = Number.POSITIVE_INFINITY): string {
  const own = ownMessages(messages);
  const told = (longest: number): string => {
    const lines = own.slice(since).map((message) => lineOf(message, longest));
    return hideTokens(withoutForgotten(lines.filter(Boolean).join('\n'), own));
  };
  const whole = told(longest);
  const text = whole.length > MAX_CHARS ? told(Math.min(longest, MAX_TEXT)) : whole;
  if (text.length <= MAX_CHARS) return text;
  const newest = text.slice(-MAX_CHARS);
  // The first line is only the end of one.
  return newest.slice(newest.indexOf('\n') + 1);
}

function lineOf(message: Partial<ChatMessage>, longest: number): string {
  const text = extractContentText(message.content).trim();
  const said = withoutMiddle(text, longest);
  switch (message.role) {
    case 'user':
      return said && `用户：${said}`;
    case 'assistant': {
      const tools = new Set(callsOf(message).flatMap((call) => call.function?.name || []));
      const note = tools.size > 0 ? ` [使用工具: ${[...tools].join('/')}]` : '';
      return said || note ? `Lorwen：${said}${note}` : '';
    }
    case 'system':
      return `背景（此前对话的压缩摘要）：${said.replace(COMPACTED, '').trim()}`;
    case 'tool':
      return troubleIn(text);
    default:
      return '';
  }
}

/** What became of a call that wasn't done; "" for a success. */
function troubleIn(result: string): string {
  const { success, error, data } = recordOf(parseJson(result));
  if (success !== false) return '';
  // That is no failure, but models like to say that it was done.
  if (recordOf(data).denied === true) return '（上面这一步用户没有同意，没有做）';
  return `工具执行失败：${String(error ?? '').slice(0, MAX_FAILURE)}`;
}
