import type { AgentRunRequest } from '../../../shell/bridge/shared/types';
import type { ChatMessage } from '../../shared/messages';
import { extractContentText } from '../../shared/token-estimate';

export type History = NonNullable<AgentRunRequest['history']>;
export type Images = NonNullable<AgentRunRequest['images']>;

/** The earlier conversation. The page has put the task's own prompt into it, maybe before the replies to other tasks. */
export function earlierMessages(history: History, prompt: string): History {
  const isOwn = ({ role, content }: History[number]): boolean => role === 'user' && content.trim() === prompt.trim();
  const newest = history.findLastIndex(({ role }) => role === 'user');
  // What the user typed may be only a part of what the task is told.
  const isPart = newest >= 0 && (newest === history.length - 1 || prompt.includes(history[newest]!.content.trim()));
  const own = history.findLastIndex(isOwn);
  const dropped = own >= 0 ? own : isPart ? newest : -1;
  return history
    .filter(({ content }, place) => place !== dropped && content.trim() !== '')
    .map(({ role, content, images }) => ({ role, content, images }));
}

/** A text, and what was shown with it. */
export function contentOf(text: string, images: Images = []): ChatMessage['content'] {
  if (images.length === 0) return text;
  const pictures = images.map(({ dataUrl }) => ({ type: 'image_url', image_url: { url: dataUrl } }));
  return [{ type: 'text', text }, ...pictures];
}

export const promptMessage = (prompt: string, images: Images): ChatMessage => ({
  role: 'user',
  content: contentOf(prompt, images),
  isTask: true,
});

const TOKENS = /\[\[SEC:[0-9a-f]+\]\]/gi;
/** Tokens get other numbers after a restart. */
const withoutTokens = (text: string): string => text.replace(TOKENS, '[[SEC]]').trim();

/** Whether somebody who resumes a task asks for more than what it was about. */
export function isNewPrompt(prompt: string, taskPrompt: string, messages: readonly ChatMessage[]): boolean {
  const last = messages.findLast((message) => message.role === 'user');
  const known = [taskPrompt, extractContentText(last?.content)].map(withoutTokens);
  return prompt.trim() !== '' && !known.includes(withoutTokens(prompt));
}

/** The answer that a list already ends with; null when the model is yet to speak. */
export function answerIn(messages: readonly ChatMessage[]): string | null {
  const last = messages.at(-1);
  return last?.role === 'assistant' && !last.tool_calls ? extractContentText(last.content) || null : null;
}
