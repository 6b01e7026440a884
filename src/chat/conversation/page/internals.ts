/*
 * Gathers what a talk led by another feature needs to run on the chat's page: the reply slot, the
 * message list, the input box, the model call and the persona texts. Most entries are the chat's
 * own functions passed on unchanged, so such a talk shares the chat's state and its single reply
 * slot.
 */
import { renderConfirmCard } from '../../actions/page/confirm-card';
import { renderInlineActions } from '../../actions/page/navigation-buttons';
import { buildTaughtRules, buildToneInstructions } from '../../context/page/custom-persona';
import { loadPersonaFile } from '../../context/page/persona';
import { buildUserFactLines, buildUserRuleLines } from '../../context/page/profile';
import { callAPIStream } from '../../models/page/model-client';
import { answer } from './answer';
import { chatState, endReply, nextIdle, stopAIStream } from './chat-state';
import { showFeeling } from './companion';
import { isConfigured, sendRefusal } from './configuration';
import { composer, giveMessageBack, quotes } from './input-box';
import { queueAIInterrupt, returnInterrupts } from './interrupts';
import {
  appendBubble,
  appendTyping,
  clearMessageList,
  deleteMessages,
  removeTyping,
  scrollToBottom,
} from './message-list';
import { endChoice } from './message-menu';
import { freeReplySlot, holdReplySlot } from './reply-slot';
import { addMessage, updateMessage } from './transcript';

/** For the talks that other features lead on the chat's page. */
export const chatInternals = {
  /** A reply is coming, whoever asked for it. */
  get isReplying(): boolean {
    // Read anew at each access; a plain property would keep the value from when the module loaded.
    return chatState._aiStreaming;
  },
  isConfigured,
  sendRefusal,
  addMessage,
  updateMessage,
  deleteMessages,
  /** As a message that was just sent. */
  answerNewest: (sent: string) => answer(sent),
  appendBubble,
  // Ends a choice among the messages while they are still in the list.
  clearMessageList: () => {
    endChoice();
    clearMessageList();
  },
  appendTyping,
  removeTyping,
  scrollToBottom,
  // This and the other wrappers around `composer` and `quotes` look them up when called. Both are
  // assigned only by `initInputBox`, so reading a method from them here would throw while the
  // module loads.
  setInputDisabled: (disabled: boolean) => {
    composer.disabled = disabled;
  },
  updateAIInputState: () => composer.showAction(),
  changePlaceholder: () => composer.changePlaceholder(),
  queueAIInterrupt,
  returnInterrupts,
  takeQuotes: () => quotes.take(),
  giveMessageBack,
  stopAIStream,
  endReply,
  nextIdle,
  holdReplySlot,
  freeReplySlot,
  showFeeling,
  callAPIStream,
  loadPersonaFile,
  buildTaughtRules,
  buildToneInstructions,
  buildUserFactLines,
  buildUserRuleLines,
  renderConfirmCard,
  renderInlineActions,
};
