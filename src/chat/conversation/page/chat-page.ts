/*
 * Connects the chat page to the rest of the application. Registering publishes the functions other
 * features call and hands the page's hooks to the page registry, while touching the DOM is left to
 * `start`. That one binds the buttons, builds the message list and the composer, draws the stored
 * chat, and then follows changes of configuration, focus and day.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { type Modules, modules, publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { walkMessagesByKeys } from '../../../shell/ui/page/conversation/message-keys';
import { copyCodeOnClick } from '../../../shell/ui/page/conversation/reply-nodes';
import { offerToQuote } from '../../../shell/ui/page/conversation/selection-quote';
import { hideItemMenu } from '../../../shell/ui/page/item-menu';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { focusLater } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import { finishConfirmed } from '../../actions/page/cards';
import { keepUnfinishedReply, offerUnanswered } from './answer';
import { clearChatHistory, followConfiguration, followDay, followRoute, showChat, updateAIView } from './chat-view';
import { initComposer } from './composer';
import { addAIQuote, composer, inputBox, quotes } from './input-box';
import { chatInternals } from './internals';
import { initMessageList, scrollToBottom } from './message-list';
import { endChoice, initMessageActions } from './message-menu';
import { redrawOpenCards } from './open-cards';
import { answerReflections } from './reflection-portrait';
import { sendMessage } from './sending';
import { closeTips } from './tips';
import { dropLostCards } from './transcript';

/** Buttons of the page that belong to other features: each is there with its feature. */
const FEATURE_BUTTONS: readonly (readonly [id: string, feature: keyof Modules, act?: () => unknown])[] = [
  ['ai-weekly-report-btn', 'generateWeeklyReport', () => modules.generateWeeklyReport?.()],
  ['ai-daily-reflection-btn', 'startDailyReflection', () => modules.startDailyReflection?.()],
  ['ai-knowledge-btn', 'KnowledgeAttach'],
  ['ai-quiz-btn', 'KnowledgeQuiz'],
  ['ai-to-knowledge-btn', 'KnowledgeDistill'],
  ['ai-life-design-btn', 'LifeDesign'],
];

function start(): void {
  const list = byId('ai-messages')!;
  for (const [id, feature, act] of FEATURE_BUTTONS) {
    const button = byId(id);
    // A feature has to be published before this runs: the check is made once, and its button stays
    // hidden otherwise.
    if (button) button.hidden = !modules[feature];
    if (act) onClick(id, act);
  }
  for (const id of ['ai-settings-btn', 'ai-go-settings']) onClick(id, () => Router.navigateTo('settings', 'models'));
  onClick('ai-clear-btn', () => void clearChatHistory());

  initMessageList(list);
  copyCodeOnClick(list);
  // Assigns `composer` and `quotes`, which are undefined until then. `offerToQuote` and
  // `walkMessagesByKeys` below take their values at once, so they can't move above this line.
  initComposer();
  initMessageActions(list);
  offerToQuote(list, quotes);
  walkMessagesByKeys(list, composer.box);
  Store.on('aiConfig', followConfiguration);
  answerReflections();
  dropLostCards();
  // Empties the list before it draws, so anything put there earlier would be lost.
  showChat();
  offerUnanswered();
  // Not awaited: the page is usable meanwhile, and open cards are redrawn once this has settled
  // what was confirmed.
  void finishConfirmed().then(redrawOpenCards);
  window.addEventListener('focus', followDay);
  onNewDay(followDay);
  // Later nothing reaches the main process any more.
  window.addEventListener('beforeunload', keepUnfinishedReply);
}

export function registerChatPage(): void {
  // `flushAIInterruptQueue` sends through this entry, too. It has emptied the queue by then and
  // calls optionally, so without the entry queued texts would vanish silently.
  publish('sendMessage', sendMessage);
  publish('addAIQuote', addAIQuote);
  publish('refreshAIView', updateAIView);
  publish('ChatInternals', chatInternals);
  // `escape` does one thing at a time: `endChoice` is reached only when `closeTips` returns
  // something falsy.
  registerPage({
    route: 'ai',
    start,
    enter: followRoute,
    leave: hideItemMenu,
    scroll: scrollToBottom,
    newRecord: () => focusLater(inputBox, 100),
    escape: () => closeTips() || endChoice(),
  });
}
