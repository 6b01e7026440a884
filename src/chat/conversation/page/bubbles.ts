import { splitQuoteBlockFromText } from '../../../agent/workbench/shared/quote-block';
import { byId, el } from '../../../base/dom/page/elements';
import type { ChatMessage, Ms } from '../../../shell/store/shared/records';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { withoutHiddenNotes } from '../shared/hidden-notes';
import { DIVIDER_GAP, formatTime } from '../shared/time-label';
import { chatState } from './chat-state';
import { showCompanion } from './companion';
import { glideToNewest } from './newest-in-view';
import { replyNodes } from './reply-markdown';

type Role = ChatMessage['role'];

export const messageList = (): HTMLElement | null => byId('ai-messages');

/** The part of a message that holds its text. */
export const bubbleOf = (message: HTMLElement): HTMLElement =>
  message.querySelector<HTMLElement>('.ai-message-bubble')!;

export function showWelcome(on: boolean): void {
  const card = byId('ai-welcome-msg');
  if (card) card.hidden = !on;
  showCompanion('ai-welcome-avatar', on);
}

/** Everything but the welcome card: also the cards that others have put between the messages. */
export function clearMessageList(): void {
  for (const child of [...(messageList()?.children ?? [])]) if (child.id !== 'ai-welcome-msg') child.remove();
  chatState._lastDividerTs = 0;
}

/** Draws one message, stores nothing. Without an id it has no menu. `scroll` is false for what was said earlier. */
export function appendBubble(
  role: Role,
  content: string,
  ts: Ms = Date.now(),
  id?: string,
  scroll = true,
): HTMLElement | undefined {
  const list = messageList();
  if (!list) return undefined;
  showWelcome(false);
  const message = messageElement(role, content, id);
  const parts = [dividerBefore(ts), message].filter((part) => part !== null);
  if (scroll && !Motion.reduce) for (const part of parts) part.classList.add('ai-enters');
  list.append(...parts);
  if (scroll && role === 'user') glideToNewest();
  return message;
}

function dividerBefore(ts: Ms): HTMLElement | null {
  const isDue = ts - chatState._lastDividerTs > DIVIDER_GAP;
  chatState._lastDividerTs = ts;
  return isDue ? el('p', { class: 'ai-time', 'data-ts': ts }, formatTime(ts)) : null;
}

/** After midnight "08:07" means another day. */
export function updateTimes(): void {
  for (const time of messageList()?.querySelectorAll<HTMLElement>('.ai-time') ?? [])
    time.textContent = formatTime(Number(time.dataset.ts));
}

function messageElement(role: Role, content: string, id: string | undefined): HTMLElement {
  const bubble = el('div', { class: 'ai-message-bubble' });
  if (role === 'user') bubble.append(...userText(withoutHiddenNotes(content)));
  else {
    bubble.classList.add('prose');
    if (content) bubble.append(replyNodes(content));
  }
  return el('div', { class: `ai-message ${role}`, 'data-id': id, tabindex: -1 }, bubble);
}

/** Never Markdown: the user sees what was typed. */
function userText(content: string): Node[] {
  const quoted = splitQuoteBlockFromText(content);
  if (!quoted?.rest) return [document.createTextNode(content)];
  const quote = el('p', { class: 'ai-quoted', title: quoted.quote }, el('span', {}, '↩ 引用'), quoted.quote);
  return [quote, document.createTextNode(quoted.rest)];
}

/** "text" and three dots that move. */
export function waitingLine(text: string): HTMLElement {
  const dots = el('span', { class: 'ai-dots' }, el('i'), el('i'), el('i'));
  return el('p', { class: 'ai-waiting' }, text, dots);
}

export function appendTyping(): HTMLElement | undefined {
  removeTyping();
  const message = appendBubble('assistant', '');
  if (!message) return undefined;
  message.id = 'ai-typing-indicator';
  bubbleOf(message).append(waitingLine(''));
  return message;
}

export function removeTyping(): void {
  byId('ai-typing-indicator')?.remove();
}

const isWebAddress = (url: string): boolean => /^https?:\/\//i.test(url);

/** Under a reply that used the web search. */
export function appendSources(message: HTMLElement, sources: ChatMessage['sources']): void {
  if (!sources?.length) return;
  const counted = `🌐 已联网搜索 · ${sources.length} 个来源`;
  const label = el('summary', {}, counted);
  // Their titles and addresses come from the web.
  const links = sources
    .filter(({ url }) => isWebAddress(url))
    .map(({ title, url }) => el('li', {}, el('a', { href: url, title: url }, title || url)));
  const bar = el('details', { class: 'ai-sources' }, label, el('ol', {}, ...links));
  bar.addEventListener('toggle', () => {
    label.textContent = bar.open ? '🌐 收起来源' : counted;
  });
  message.append(bar);
}
