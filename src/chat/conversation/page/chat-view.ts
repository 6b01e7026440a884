import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { parseHash } from '../../../shell/ui/page/pages';
import { showToast } from '../../../shell/ui/page/toast';
import { chatState, endReply } from './chat-state';
import { isConfigured, lacksOnlyName } from './configuration';
import { guidedTalk, isGuidedIn } from './guided-talk';
import { inputBox } from './input-box';
import { clearMessageList, loadChatHistory, showChatHistory, updateTimes } from './message-list';
import { emptyTranscript } from './transcript';
import { refreshWelcomeMessage } from './welcome';

function updateAIStatus(): void {
  const status = byId('ai-status');
  if (!status) return;
  const online = isConfigured();
  status.textContent = online ? '在线' : '离线';
  status.classList.toggle('success', online);
}

const isUsable = (): boolean => isConfigured() || isGuidedIn('chat');

/** Shows the chat, or what is missing for it. Open cards stay, and so do questions that can be asked again. */
function openChat(isOpen: boolean): void {
  const empty = byId('ai-empty-state');
  const chat = byId('ai-chat-area');
  if (!empty || !chat) return;
  empty.hidden = isOpen;
  chat.hidden = !isOpen;
  byId('ai-name-missing')!.hidden = !lacksOnlyName();
  modules.LorwenAvatar?.showIn('ai-empty-avatar', !isOpen);
  modules.LorwenAvatar?.showIn('ai-toolbar-avatar', isOpen);
  if (isOpen) {
    showChatHistory();
    refreshWelcomeMessage();
    // The model is told the weather from the cache.
    void modules.refreshWeather?.();
  }
  updateAIStatus();
  focusInput();
}

/** The same, with the stored messages alone. */
export function showChat(isOpen = isUsable()): void {
  clearMessageList();
  openChat(isOpen);
}

/** The companion shows in all her places whether there is a model. */
const showPresence = (): void => modules.LorwenAvatar?.setEmotionForAI(isConfigured() ? 'idle' : 'offline');

export function updateAIView(isOpen?: boolean): void {
  showChat(isOpen);
  showPresence();
}

/** Whoever opens the chat wants to write. */
function focusInput(): void {
  if (parseHash().module === 'ai') inputBox()?.focus({ preventScroll: true });
}

export function followRoute(): void {
  followConfiguration();
  followDay();
  focusInput();
}

/** The application runs for days: the greeting, what is due and the times of the messages were those of its start. */
export function followDay(): void {
  if (parseHash().module !== 'ai') return;
  updateTimes();
  refreshWelcomeMessage();
}

/** Setting up the first model opens the chat, removing the last one closes it: never under a reply or the design mode. */
export function followConfiguration(): void {
  const shown = byId('ai-chat-area')?.hidden === false;
  if (shown === isUsable() || chatState._aiStreaming || isGuidedIn('apart')) return;
  openChat(isUsable());
  showPresence();
}

export async function clearChatHistory(): Promise<void> {
  if (isGuidedIn('apart')) {
    showToast('人生设计模式下不能清空聊天，请先退出人生设计模式', 'warning');
    return;
  }
  if (!(await showConfirm('确定要清除所有聊天记录吗？此操作不可撤销。', '清除聊天记录'))) return;
  await endReply();
  guidedTalk()?.end?.();
  const { kept } = keeping(emptyTranscript);
  loadChatHistory();
  refreshWelcomeMessage();
  inputBox()?.focus();
  if (await kept) showToast('聊天记录已清除');
  else loadChatHistory();
}
