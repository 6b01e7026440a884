import { byId, onClick } from '../../../base/dom/page/elements';
import { type Modules, modules, publish } from '../../../shell/start/page/modules';
import { Router } from '../../../shell/ui/page/router';
import { renderConfirmCard } from '../../actions/page/confirm-card';
import { executeActions } from '../../actions/page/dispatcher';
import { renderInlineActions } from '../../actions/page/navigation-buttons';
import { parseReply } from '../../actions/shared/reply';
import { buildToneInstructions } from '../../context/page/custom-persona';
import { loadPersonaFile } from '../../context/page/persona';
import { buildUserFactLines, buildUserRuleLines } from '../../context/page/profile';
import { buildSystemPrompt } from '../../context/page/prompt';
import { callAPIStream } from '../../models/page/model-client';
import type { ChatInternals, ChatState } from './api';
import { appendBubble, appendTyping, clearMessageList, messageList, removeTyping } from './bubbles';
import { chatState } from './chat-state';
import { focusInput, followConfiguration, updateAIView } from './chat-view';
import { initComposer } from './composer';
import { isConfigured } from './configuration';
import { saveDraft } from './input-box';
import { flushAIInterruptQueue, queueAIInterrupt } from './interrupts';
import { walkMessagesByKeys } from './message-keys';
import { hideContextMenu, initMessageMenu } from './message-menu';
import { initMultiSelect } from './multi-select';
import { followNewest, scrollToBottom } from './newest-in-view';
import { addAIQuote } from './quotes';
import { answerReflections } from './reflection-portrait';
import { keepUnfinishedReply } from './reply';
import { copyCodeOnClick } from './reply-markdown';
import { initAISelectionQuote } from './selection-quote';
import { setInputDisabled, stopAIStream, updateAIInputState } from './send-button';
import { sendMessage } from './sending';
import { StreamedReply } from './streamed-reply';
import { addMessage } from './transcript';
import { clearChatHistory, showEarlierAtTop } from './transcript-view';

/** Buttons of the page that belong to other features: each is there with its feature. */
const FEATURE_BUTTONS: readonly (readonly [id: string, feature: keyof Modules, act?: () => unknown])[] = [
  ['ai-weekly-report-btn', 'generateWeeklyReport', () => modules.generateWeeklyReport?.()],
  ['ai-daily-reflection-btn', 'startDailyReflection', () => modules.startDailyReflection?.()],
  ['ai-knowledge-btn', 'KnowledgeAttach'],
  ['ai-quiz-btn', 'KnowledgeQuiz'],
  ['ai-to-knowledge-btn', 'KnowledgeDistill'],
  ['ai-life-design-btn', 'LifeDesign'],
];

const internals: Omit<ChatInternals, keyof ChatState> = {
  isConfigured,
  addMessage,
  appendBubble,
  clearMessageList,
  appendTyping,
  removeTyping,
  createBubbleStreamRenderer: (bubble) => new StreamedReply(bubble),
  scrollToBottom,
  setInputDisabled,
  updateAIInputState,
  queueAIInterrupt,
  flushAIInterruptQueue,
  stopAIStream,
  callAPIStream,
  buildSystemPrompt,
  loadPersonaFile,
  buildToneInstructions,
  buildUserFactLines,
  buildUserRuleLines,
  parseReply,
  executeActions,
  renderConfirmCard,
  renderInlineActions,
};

function init(): void {
  const list = messageList();
  if (!list) return;
  for (const [id, feature, act] of FEATURE_BUTTONS) {
    const button = byId(id);
    if (button) button.hidden = !modules[feature];
    if (act) onClick(id, act);
  }
  for (const id of ['ai-settings-btn', 'ai-go-settings']) onClick(id, () => Router.navigateTo('settings', 'models'));
  onClick('ai-clear-btn', () => void clearChatHistory());

  followNewest(list);
  showEarlierAtTop(list);
  copyCodeOnClick(list);
  initMessageMenu(list);
  initMultiSelect(list);
  initAISelectionQuote(list);
  initComposer();
  walkMessagesByKeys(list);
  followConfiguration();
  answerReflections();
  window.addEventListener('hashchange', focusInput);
  // Later nothing reaches the main process any more.
  window.addEventListener('beforeunload', () => {
    keepUnfinishedReply();
    saveDraft();
  });
}

export function registerConversation(): void {
  publish('sendMessage', sendMessage);
  publish('addAIQuote', addAIQuote);
  publish('refreshAIView', updateAIView);
  publish('aiScrollToBottom', scrollToBottom);
  publish('_hideAiContextMenu', hideContextMenu);
  publish('ChatInternals', Object.assign(chatState, internals));
  document.addEventListener('store-ready', init, { once: true });
}
