import { byId, onClick } from '../../../base/dom/page/elements';
import { type Modules, modules, publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { hideItemMenu } from '../../../shell/ui/page/item-menu';
import { focusLater } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import { keepUnfinishedReply } from './answer';
import { messageList } from './bubbles';
import { followConfiguration, followDay, followRoute, updateAIView } from './chat-view';
import { initComposer } from './composer';
import { inputBox, saveDraft } from './input-box';
import { chatInternals } from './internals';
import { walkMessagesByKeys } from './message-keys';
import { initMessageMenu } from './message-menu';
import { initMultiSelect } from './multi-select';
import { followNewest, scrollToBottom } from './newest-in-view';
import { addAIQuote } from './quotes';
import { answerReflections } from './reflection-portrait';
import { copyCodeOnClick } from './reply-markdown';
import { initAISelectionQuote } from './selection-quote';
import { sendMessage } from './sending';
import { closeTips } from './tips';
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
  Store.on('aiConfig', followConfiguration);
  answerReflections();
  // After all others: the reply's first words may need what they bring.
  queueMicrotask(updateAIView);
  window.addEventListener('hashchange', followRoute);
  window.addEventListener('focus', followDay);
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
  publish('_hideAiContextMenu', hideItemMenu);
  publish('ChatInternals', chatInternals);
  registerPage({
    route: 'ai',
    section: 'ai-module',
    isByModel: true,
    scroll: scrollToBottom,
    newRecord: () => focusLater(inputBox, 100),
    escape: closeTips,
  });
  document.addEventListener('store-ready', init, { once: true });
}
