import { timeName } from '../../../base/data/shared/day-names';
import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import type { ChatMessage, Ms } from '../../../shell/store/shared/records';
import { bubbleOf, waitingLine } from '../../../shell/ui/page/conversation/message';
import { Transcript } from '../../../shell/ui/page/conversation/transcript';
import { appendSources, drawMessage, drawnCard, timeBefore } from './bubbles';
import { chatState, nextIdle, stopAIStream } from './chat-state';
import { isGuidedIn } from './guided-talk';
import {
  dropLostCards,
  getArchive,
  getChatHistory,
  giveMissingIds,
  isDeleted,
  onChangeByOthers,
  removeMessages,
} from './transcript';

/** What fills the first screen, how many there are after a moment of rest, and what comes as the reader goes up. */
const FIRST = 16;
const ENOUGH = 60;
const STEP = 5;

let transcript: Transcript<ChatMessage> | undefined;
/** The reader has asked for what was said before the stored conversation. */
let isArchiveOpen = false;

const readable = (): ChatMessage[] => (isArchiveOpen ? [...getArchive(), ...getChatHistory()] : getChatHistory());

function showWelcome(on: boolean): void {
  const card = byId('ai-welcome-msg');
  if (card) card.hidden = !on;
  modules.LorwenAvatar?.showIn('ai-welcome-avatar', on);
}

function drawStored(message: ChatMessage, previous: ChatMessage | undefined): HTMLElement[] {
  const { role, content, ts, id, sources } = message;
  const element = drawMessage(role, content, id);
  if (role === 'assistant') appendSources(element, sources);
  return [...timeBefore(ts, previous?.ts ?? 0), element, ...drawnCard(id)];
}

export function initMessageList(list: HTMLElement): void {
  const wayBack = byId('ai-to-newest');
  const earlier = byId('ai-earlier')!;
  const created = new Transcript(list, {
    entries: readable,
    draw: drawStored,
    welcome: showWelcome,
    wayBack,
    onEarlier(count) {
      earlier.hidden = count > 0 || isArchiveOpen || getArchive().length === 0;
    },
  });
  transcript = created;
  earlier.onclick = () => {
    isArchiveOpen = true;
    created.addEarlier(FIRST);
  };
  const bringEarlier = (): void => {
    if (list.scrollTop < list.clientHeight) created.addEarlier(STEP);
  };
  list.addEventListener('scroll', bringEarlier, { passive: true });
  onChangeByOthers(() => void followOthers(created).then(bringEarlier));
}

/**
 * Shows what was said on a phone, and no more what was deleted there. All else stays, also a reply that the disk didn't
 * take: it may still be read.
 */
async function followOthers(transcript: Transcript<ChatMessage>): Promise<void> {
  // A reply that is coming is stored already, but isn't marked as that message yet.
  while (chatState._aiStreaming) await nextIdle();
  dropLostCards();
  if (isGuidedIn('apart')) return;
  undraw(new Set(transcript.messages.map(({ dataset }) => dataset.id!).filter(isDeleted)));
  const drawn = new Map(transcript.messages.map((message) => [message.dataset.id!, message]));
  if (drawn.size === 0) return loadChatHistory();
  const stored = readable();
  const oldest = Math.max(
    0,
    stored.findIndex(({ id }) => drawn.has(id)),
  );
  let next: Element | null = null;
  for (let index = stored.length - 1; index >= oldest; index--) {
    const message = stored[index]!;
    const known = drawn.get(message.id);
    const parts = known ? [] : drawStored(message, stored[index - 1]);
    for (const part of parts) transcript.list.insertBefore(part, next);
    const time = known?.previousElementSibling?.closest('.ai-time');
    next = time ?? known ?? parts[0]!;
  }
  chatState._lastDividerTs = stored.at(-1)?.ts ?? 0;
}

export const scrollToBottom = (): void => transcript?.newest.jump();

export function loadChatHistory(): void {
  giveMissingIds();
  isArchiveOpen = false;
  transcript?.show(FIRST);
  chatState._lastDividerTs = getChatHistory().at(-1)?.ts ?? 0;
  // Markdown takes its time: a long conversation must hold up neither the start nor a page switch.
  requestIdleCallback(() => transcript?.addEarlier(ENOUGH - transcript.messages.length));
}

/** As it was left, where it has been drawn. */
export function showChatHistory(): void {
  if (transcript?.messages.length) scrollToBottom();
  else loadChatHistory();
}

/** Draws one message, stores nothing. Without an id it has no menu. `scroll` is false for what was said earlier. */
export function appendBubble(
  role: ChatMessage['role'],
  content: string,
  ts: Ms = Date.now(),
  id?: string,
  scroll = true,
): HTMLElement | undefined {
  // A failed answer is asked for again as long as nothing follows it.
  for (const ways of transcript?.list.querySelectorAll('.ai-ways-on') ?? []) ways.remove();
  const message = drawMessage(role, content, id);
  transcript?.append([...timeBefore(ts, chatState._lastDividerTs), message], scroll);
  chatState._lastDividerTs = ts;
  if (scroll && role === 'user') transcript?.newest.glide(true);
  return transcript && message;
}

export function clearMessageList(): void {
  transcript?.clear();
  chatState._lastDividerTs = 0;
}

/** After midnight "08:07" means another day. */
export function updateTimes(): void {
  for (const time of transcript?.list.querySelectorAll<HTMLElement>('.ai-time') ?? [])
    time.textContent = timeName(Number(time.dataset.ts));
}

export function deleteMessages(ids: ReadonlySet<string>): void {
  removeMessages(ids);
  if (ids.has(chatState._aiQuestion)) stopAIStream();
  undraw(ids);
  void showWhatIsLeft();
}

/** Takes messages off the page, with their cards and the failed answers to them. */
function undraw(ids: ReadonlySet<string>): void {
  for (const message of transcript?.list.querySelectorAll<HTMLElement>('.ai-message, .ai-card, .ai-unwritten') ?? [])
    if (ids.has(message.dataset.id ?? '') || ids.has(message.dataset.question ?? '')) message.remove();
}

async function showWhatIsLeft(): Promise<void> {
  while (chatState._aiStreaming) await nextIdle();
  if (isGuidedIn('apart')) return;
  const drawn = transcript?.messages.length ?? 0;
  // With the last one go the notes that are stored nowhere, such as "（已停止生成）".
  if (drawn === 0) loadChatHistory();
  else if (drawn < FIRST) transcript?.addEarlier(ENOUGH - drawn);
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
