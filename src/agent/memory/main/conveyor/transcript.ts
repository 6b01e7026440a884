import { parseJson, recordOf } from '../../../../base/data/shared/objects';
import { asText, cutText } from '../../../../base/data/shared/text';
import { type ChatMessage, COMPACTED, callsOf } from '../../../shared/messages';
import { withoutForgotten } from '../../shared/forgotten';

const MAX_TRANSCRIPT_CHARS = 6000;
const MAX_SAID = 500; // characters
const MAX_SUMMARY = 600;
const MAX_ERROR = 100;

/** What of a conversation the day's summary is made of, from the watermark on. Message 0 never counts. */
export function extractTranscript(
  messages: readonly Partial<ChatMessage>[],
  startIndex: number,
  extractText = asText,
): { text: string; endIndex: number } {
  const lines = messages.slice(Math.max(1, startIndex)).map((message) => lineOf(message, extractText(message.content)));
  const text = withoutForgotten(lines.filter(Boolean).join('\n'), messages);
  const isLong = text.length > MAX_TRANSCRIPT_CHARS;
  return {
    text: isLong ? `[更早的对话已省略]\n${text.slice(-MAX_TRANSCRIPT_CHARS)}` : text,
    endIndex: messages.length,
  };
}

/** What the memory hears of a call's result, `inWords` where it has failed; "" for a success. */
export function troubleIn(result: string, inWords: (failure: string) => string): string {
  const { success, error, data } = recordOf(parseJson(result));
  if (success !== false) return '';
  // That is no failure, but models like to say that it was done.
  return recordOf(data).denied === true ? '（上面这一步用户没有同意，没有做）' : inWords(String(error ?? ''));
}

function lineOf(message: Partial<ChatMessage>, text: string): string {
  const said = cutText(text.trim(), MAX_SAID).replace(/[\r\n]+/g, ' ');
  switch (message.role) {
    case 'user':
      return said && `用户：${said}`;
    case 'assistant': {
      const tools = new Set(callsOf(message).flatMap((call) => call.function?.name || []));
      const note = tools.size > 0 ? ` [使用工具: ${[...tools].join('/')}]` : '';
      return said || note ? `Lorwen：${said}${note}` : '';
    }
    case 'system': {
      const summary = text.startsWith(COMPACTED) ? text.replace(/^[^\n]*\n?/, '') : text;
      return summary.trim() && `背景（此前对话的压缩摘要）：${cutText(summary.trim(), MAX_SUMMARY)}`;
    }
    case 'tool':
      return troubleIn(text, (failure) => `工具执行失败：${cutText(failure, MAX_ERROR)}`);
    default:
      return '';
  }
}
