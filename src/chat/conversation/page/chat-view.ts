import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { hideItemMenu } from '../../../shell/ui/page/item-menu';
import { parseHash } from '../../../shell/ui/page/pages';
import { updateTimes } from './bubbles';
import { chatState } from './chat-state';
import { showCompanion } from './companion';
import { isConfigured } from './configuration';
import { inputBox } from './input-box';
import { loadChatHistory } from './transcript-view';
import { refreshWelcomeMessage } from './welcome';

function updateAIStatus(): void {
  const status = byId('ai-status');
  if (!status) return;
  const online = isConfigured();
  status.textContent = online ? '在线' : '离线';
  status.classList.toggle('success', online);
  modules.LorwenAvatar?.setEmotionForAI(online ? 'idle' : 'offline');
}

/** Shows the chat, or what is missing for it. */
export function updateAIView(): void {
  const empty = byId('ai-empty-state');
  const chat = byId('ai-chat-area');
  if (!empty || !chat) return;
  const configured = isConfigured();
  empty.hidden = configured;
  chat.hidden = !configured;
  showCompanion('ai-empty-avatar', !configured);
  showCompanion('ai-toolbar-avatar', configured);
  if (configured) {
    loadChatHistory();
    refreshWelcomeMessage();
    // The model is told the weather from the cache.
    void modules.refreshWeather?.();
  }
  updateAIStatus();
  focusInput();
}

/** Whoever opens the chat wants to write. */
function focusInput(): void {
  if (parseHash().module === 'ai') inputBox()?.focus({ preventScroll: true });
}

export function followRoute(): void {
  hideItemMenu();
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
  if (shown !== isConfigured() && !chatState._aiStreaming && !modules.LifeDesign?.isActive()) updateAIView();
}
