import { chatState } from './chat-state';
import { composer } from './input-box';
import { flushAIInterruptQueue } from './interrupts';

/**
 * From now on texts are queued, and the stop button aborts the `controller`; so does deleting the `question`. One reply at
 * a time.
 */
export function holdReplySlot(controller: AbortController | null, question = ''): void {
  Object.assign(chatState, {
    _aiStreaming: true,
    _aiAbortController: controller,
    _aiUserStopped: false,
    _aiLastStreamText: '',
    _aiQuestion: question,
    _aiLastSendOk: false,
  });
  composer.showAction();
}

/** After an answer the queued texts go out, else they return to the input box. */
export function freeReplySlot(isAnswered: boolean): void {
  Object.assign(chatState, {
    _aiLastSendOk: isAnswered,
    _aiStreaming: false,
    _aiAbortController: null,
  });
  composer.disabled = false;
  composer.showAction();
  flushAIInterruptQueue();
  chatState._aiUserStopped = false;
}
