/*
 * Lets the user tick messages of the conversation and saves them as PNG pictures. initSharing sets
 * up the choice and its bar, and a toolbar entry begins choosing. The create button then gathers
 * the ticked messages, has them laid out into pages, and draws and saves one page after another
 * through the bridge. Choosing ends once the saving has run through.
 */
import { tsToLocalDate } from '../../../../base/data/shared/dates';
import { errorMessage } from '../../../../base/data/shared/objects';
import { byId, onClick, setText } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { notDone } from '../../../../shell/bridge/shared/failures';
import { Store } from '../../../../shell/store/page/store';
import { whileBusy } from '../../../../shell/ui/page/busy';
import { MessageChoice } from '../../../../shell/ui/page/conversation/message-choice';
import { showToast } from '../../../../shell/ui/page/toast';
import { shareConfig } from '../../shared/share/config';
import type { SharedMessage } from '../../shared/share/layout';
import { conversation } from '../conversations/conversation';
import { addToToolbarMenu } from '../toolbar/toolbar';
import { transcript } from '../transcript/message-list';
import { drawPage, pagesOf } from './draw-pages';

/**
 * Set by initSharing, which has to run before isSharing or endSharing is called.
 */
let choice: MessageChoice;

export const isSharing = (): boolean => choice.isOn;
/** false: nothing was being chosen. */
export const endSharing = (): boolean => choice.end();

/** Chosen messages become pictures to send to others. */
export function initSharing(): void {
  const create = byId('agent-share-create', HTMLButtonElement)!;
  choice = new MessageChoice(transcript.list, {
    bar: byId('agent-choice-bar')!,
    // Tells by class what isShared tells by role; the two have to agree, or a ticked message would
    // be dropped later.
    canChoose: ({ classList }) => classList.contains('user') || classList.contains('assistant'),
    onCount(count) {
      setText('agent-choice-count', `已选 ${count} 条`);
      create.disabled = count === 0;
    },
  });
  create.addEventListener('click', () => void whileBusy(create, generateShareCards));
  onClick('agent-share-cancel', endSharing);
  addToToolbarMenu({
    label: '选择分享',
    icon: '#i-image',
    title: '勾选若干条对话，生成可转发保存的分享卡片长图',
    act: beginSharing,
  });
}

function beginSharing(): void {
  if (isSharing()) return;
  // Choosing doesn't begin when no message could be ticked.
  if (conversation.messages.some(isShared)) choice.begin();
  else showToast('还没有可以分享的对话', 'warning');
}

const isShared = ({ role }: { role: string }): boolean => role === 'user' || role === 'assistant';

/** The oldest first, whatever was ticked first. */
function chosenMessages(): SharedMessage[] {
  // Ticked ids are strings, so timestamps are turned into strings for the lookup; a number would
  // never match.
  const ids = new Set(choice.ids);
  return conversation.messages
    .filter((message) => isShared(message) && ids.has(String(message.timestamp)))
    .map(({ role, content, displayContent, timestamp }) => ({
      role: role as SharedMessage['role'],
      content: (role === 'user' && displayContent) || content,
      timestamp,
    }))
    .sort((one, other) => one.timestamp - other.timestamp);
}

async function generateShareCards(): Promise<void> {
  const messages = chosenMessages();
  const [first] = messages;
  // Ticked ids may match no message of the conversation any more.
  if (!first) return showToast('所选消息无法生成，请重新勾选', 'warning');
  try {
    await savePages(messages, `Lorwen分享卡片_${tsToLocalDate(first.timestamp)}`);
    // Skipped when something throws, so the choice then stays on.
    endSharing();
  } catch (error) {
    console.error('[share-card] 生成失败:', error);
    showToast(`生成分享卡片失败：${errorMessage(error) || '未知错误'}`, 'error');
  }
}

/** One after the other, each with its own question where to. */
async function savePages(messages: readonly SharedMessage[], name: string): Promise<void> {
  const { theme, width } = shareConfig(Store.load('shareConfig'));
  const pages = pagesOf(messages, width);
  let saved = 0;
  // Each page is drawn inside the loop, after the one before was dealt with, so the large canvases
  // don't pile up. Three pages are named with _1, _2 and _3; a single page gets no number.
  for (const [index, page] of pages.entries()) {
    const outcome = await savePage(
      drawPage(page, theme),
      pages.length > 1 ? `${name}_${index + 1}.png` : `${name}.png`,
    );
    // Cancelling one page gives up the rest, and the message counts only what was saved before. A
    // failed page doesn't stop the loop: savePage has already told the user, and the count stays
    // as it was.
    if (outcome === 'cancelled') return showToast(saved > 0 ? `已保存 ${saved} 张，其余已取消` : '已取消保存', 'info');
    if (outcome === 'saved') saved++;
  }
  if (saved > 0) showToast(saved > 1 ? `已保存 ${saved} 张分享卡片` : '分享卡片已保存');
}

async function savePage(page: HTMLCanvasElement, filename: string): Promise<'saved' | 'cancelled' | 'failed'> {
  const picture = { dataUrl: page.toDataURL('image/png'), filename };
  const answer = await bridge!.ipc.invoke('save-share-png', picture).catch(notDone);
  if (answer.success) return 'saved';
  // The presence of the key decides, not its value, and success is tested before it. A rejected
  // call goes through notDone and is handled like any other answer.
  if ('cancelled' in answer) return 'cancelled';
  showToast(`保存失败：${answer.error || '未知错误'}`, 'error');
  return 'failed';
}
