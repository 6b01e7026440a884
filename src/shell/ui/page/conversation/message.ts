import { el } from '../../../../base/dom/page/elements';
import { splitQuoteBlockFromText } from '../../shared/quote-block';

/**
 * A message of a conversation, with its text in a bubble. One with an id is stored: it can have a menu, be reached by the
 * arrow keys and be chosen. `role` is also its class; "user" stands on the right.
 */
export function messageElement(role: string, id: string | undefined, ...text: (Node | string)[]): HTMLElement {
  const bubble = el('div', { class: role === 'user' ? 'ai-message-bubble' : 'ai-message-bubble prose' }, ...text);
  return el('div', { class: `ai-message ${role}`, 'data-id': id, tabindex: -1 }, bubble);
}

/** The part of a message that holds its text. */
export const bubbleOf = (message: HTMLElement): HTMLElement =>
  message.querySelector<HTMLElement>('.ai-message-bubble')!;

/** A text that stands in a message without being said there; only its beginning shows. */
export const quotedText = (text: string, label: string): HTMLElement =>
  el('p', { class: 'ai-quoted' }, el('span', {}, label), text);

/** What the user said, never as Markdown: they see what they typed. A quote in front of it stands apart. */
export function userText(content: string): (Node | string)[] {
  const quoted = splitQuoteBlockFromText(content);
  if (!quoted?.rest) return [content];
  const quote = quotedText(quoted.quote, '↩ 引用');
  quote.title = quoted.quote;
  return [quote, quoted.rest];
}

/** "text" and three dots that move. */
export function waitingLine(text: string): HTMLElement {
  const dots = el('span', { class: 'ai-dots' }, el('i'), el('i'), el('i'));
  return el('p', { class: 'ai-waiting' }, text, dots);
}
