import { timeName } from '../../../base/data/shared/day-names';
import { el } from '../../../base/dom/page/elements';
import { splitFeynmanMessage } from '../../../life/knowledge/shared/feynman';
import type { ChatMessage, Ms } from '../../../shell/store/shared/records';
import { messageElement, quotedText, userText } from '../../../shell/ui/page/conversation/message';
import { replyNodes } from '../../../shell/ui/page/conversation/reply-nodes';
import { cardOf } from '../../actions/page/cards';
import { cardElement } from '../../actions/page/confirm-card';
import { withoutHiddenNotes } from '../shared/hidden-notes';
import { unwrittenLine } from './unwritten-line';

/** Two messages further apart than this get a time between them, in ms. */
const TIME_GAP = 300_000;

export function drawMessage(role: ChatMessage['role'], content: string, id?: string): HTMLElement {
  if (role === 'user') return messageElement(role, id, ...saidText(withoutHiddenNotes(content)));
  return messageElement(role, id, ...(content ? [replyNodes(content)] : []));
}

/** The message that begins an explanation holds a whole article. */
function saidText(content: string): (Node | string)[] {
  const exercise = splitFeynmanMessage(content);
  if (!exercise) return userText(content);
  return [exercise.heading, quotedText(exercise.draft, '底稿'), exercise.request];
}

/** What a reply wants to write, has written, or has only said to write. */
export function drawnCard(id: string): HTMLElement[] {
  const card = cardOf(id);
  if (card?.claims) return card.claims === 'open' ? [unwrittenLine(id)] : [];
  return card ? [cardElement(card)] : [];
}

/** The time of a message, where it isn't about that of the `previous` one. */
export function timeBefore(ts: Ms, previous: Ms): HTMLElement[] {
  return ts - previous > TIME_GAP ? [el('p', { class: 'ai-time', 'data-ts': ts }, timeName(ts))] : [];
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
