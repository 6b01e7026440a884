import { modules } from '../../../shell/modules/page/modules';
import type { ChatMessage } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { showToast } from '../../../shell/ui/page/toast';
import { DIVIDER_GAP } from '../shared/time-label';
import { endReply } from './answer';
import { appendBubble, appendSources, clearMessageList, messageList, showWelcome } from './bubbles';
import { chatState } from './chat-state';
import { inputBox } from './input-box';
import { scrollToBottom } from './newest-in-view';
import { emptyTranscript, getChatHistory, giveMissingIds, removeMessages } from './transcript';
import { refreshWelcomeMessage } from './welcome';

/** What fills the first screen, what a moment of rest adds above it, and where that ends until the reader goes up. */
const FIRST = 16;
const STEP = 5;
const ENOUGH = 60;

export function loadChatHistory(): void {
  clearMessageList();
  giveMissingIds();
  const history = getChatHistory();
  showWelcome(history.length === 0);
  for (const message of history.slice(-FIRST)) draw(message);
  scrollToBottom();
  requestIdleCallback(drawMore);
}

/** Markdown takes its time: a long conversation must hold up neither the start nor a page switch. */
function drawMore(): void {
  const list = messageList();
  const drawn = list?.querySelectorAll('.ai-message').length ?? 0;
  if (list && drawn < ENOUGH && drawEarlier(list, Math.min(STEP, ENOUGH - drawn))) requestIdleCallback(drawMore);
}

function draw({ role, content, ts, id, sources }: ChatMessage): void {
  const bubble = appendBubble(role, content, ts, id, false);
  if (bubble && role === 'assistant') appendSources(bubble, sources);
}

/** Puts older messages above the drawn ones; what the reader looks at stays where it is. false: there are none. */
function drawEarlier(list: HTMLElement, count: number): boolean {
  const first = list.querySelector<HTMLElement>('.ai-message');
  const history = getChatHistory();
  const index = history.findIndex(({ id }) => id === first?.dataset.id);
  if (!first || index <= 0) return false;

  const { scrollHeight, scrollTop, childElementCount } = list;
  const newest = chatState._lastDividerTs;
  chatState._lastDividerTs = 0;
  for (const message of history.slice(Math.max(0, index - count), index)) draw(message);
  const added = [...list.children].slice(childElementCount);
  const needsTime = history[index]!.ts - chatState._lastDividerTs > DIVIDER_GAP;
  chatState._lastDividerTs = newest;

  const above = first.previousElementSibling;
  const time = above?.classList.contains('ai-time') ? above : null;
  (time ?? first).before(...added);
  if (!needsTime) time?.remove();
  list.scrollTop = scrollTop + list.scrollHeight - scrollHeight;
  return true;
}

export function showEarlierAtTop(list: HTMLElement): void {
  list.addEventListener('scroll', () => list.scrollTop < list.clientHeight && drawEarlier(list, STEP), {
    passive: true,
  });
}

export function deleteMessages(ids: ReadonlySet<string>): void {
  removeMessages(ids);
  // With the last one go the notes that are stored nowhere, such as "（已停止生成）".
  const isEmpty = getChatHistory().length === 0 && !chatState._aiStreaming;
  for (const message of messageList()?.querySelectorAll<HTMLElement>('.ai-message') ?? [])
    if (isEmpty || ids.has(message.dataset.id ?? '')) message.remove();
  if (isEmpty) showWelcome(true);
}

export async function clearChatHistory(): Promise<void> {
  if (modules.LifeDesign?.isActive()) {
    showToast('人生设计模式下不能清空聊天，请先退出人生设计模式', 'warning');
    return;
  }
  if (!(await showConfirm('确定要清除所有聊天记录吗？此操作不可撤销。', '清除聊天记录'))) return;
  await endReply();
  emptyTranscript();
  loadChatHistory();
  showToast('聊天记录已清除');
  refreshWelcomeMessage();
  inputBox()?.focus();
}
