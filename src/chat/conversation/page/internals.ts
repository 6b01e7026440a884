import { StreamedText } from '../../../shell/ui/page/conversation/streamed-text';
import { renderConfirmCard } from '../../actions/page/confirm-card';
import { executeActions } from '../../actions/page/dispatcher';
import { renderInlineActions } from '../../actions/page/navigation-buttons';
import { parseReply } from '../../actions/shared/reply';
import { buildTaughtRules, buildToneInstructions } from '../../context/page/custom-persona';
import { loadPersonaFile } from '../../context/page/persona';
import { buildUserFactLines, buildUserRuleLines } from '../../context/page/profile';
import { buildSystemPrompt } from '../../context/page/prompt';
import { callAPIStream } from '../../models/page/model-client';
import { answer } from './answer';
import { chatState, endReply, nextIdle, stopAIStream } from './chat-state';
import { showFeeling } from './companion';
import { isConfigured, sendRefusal } from './configuration';
import { composer, quotes } from './input-box';
import { flushAIInterruptQueue, queueAIInterrupt, returnInterrupts } from './interrupts';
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

/** One object, so that the guided modes see and set the same state as the chat. */
export const chatInternals = Object.assign(chatState, {
  isConfigured,
  sendRefusal,
  addMessage,
  updateMessage,
  deleteMessages,
  /** As a message that was just sent. */
  answerNewest: (sent: string) => answer(sent),
  appendBubble,
  clearMessageList: () => {
    endChoice();
    clearMessageList();
  },
  appendTyping,
  removeTyping,
  createBubbleStreamRenderer: (bubble: HTMLElement) => new StreamedText(bubble),
  scrollToBottom,
  setInputDisabled: (disabled: boolean) => {
    composer.disabled = disabled;
  },
  updateAIInputState: () => composer.showAction(),
  changePlaceholder: () => composer.changePlaceholder(),
  queueAIInterrupt,
  flushAIInterruptQueue,
  returnInterrupts,
  takeQuotes: () => quotes.take(),
  stopAIStream,
  endReply,
  nextIdle,
  holdReplySlot,
  freeReplySlot,
  showFeeling,
  callAPIStream,
  buildSystemPrompt,
  loadPersonaFile,
  buildTaughtRules,
  buildToneInstructions,
  buildUserFactLines,
  buildUserRuleLines,
  parseReply,
  executeActions,
  renderConfirmCard,
  renderInlineActions,
});
