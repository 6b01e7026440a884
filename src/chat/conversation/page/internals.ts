import { renderConfirmCard } from '../../actions/page/confirm-card';
import { executeActions } from '../../actions/page/dispatcher';
import { renderInlineActions } from '../../actions/page/navigation-buttons';
import { parseReply } from '../../actions/shared/reply';
import { buildToneInstructions } from '../../context/page/custom-persona';
import { loadPersonaFile } from '../../context/page/persona';
import { buildUserFactLines, buildUserRuleLines } from '../../context/page/profile';
import { buildSystemPrompt } from '../../context/page/prompt';
import { callAPIStream } from '../../models/page/model-client';
import type { ChatInternals } from './api';
import { appendBubble, appendTyping, clearMessageList, removeTyping } from './bubbles';
import { chatState } from './chat-state';
import { isConfigured } from './configuration';
import { flushAIInterruptQueue, queueAIInterrupt } from './interrupts';
import { scrollToBottom } from './newest-in-view';
import { setInputDisabled, stopAIStream, updateAIInputState } from './send-button';
import { StreamedText } from './streamed-text';
import { addMessage } from './transcript';

/** One object, so that the guided modes see and set the same state as the chat. */
export const chatInternals: ChatInternals = Object.assign(chatState, {
  isConfigured,
  addMessage,
  appendBubble,
  clearMessageList,
  appendTyping,
  removeTyping,
  createBubbleStreamRenderer: (bubble: HTMLElement) => new StreamedText(bubble),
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
});
