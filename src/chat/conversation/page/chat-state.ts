import { USER_STOP } from '../../models/page/model-client';

/** What the flows that stream into the chat page share. One reply at a time. */
export interface ChatState {
  /** Whoever sets it holds the reply slot; clears it at the end, then calls `flushAIInterruptQueue`. */
  _aiStreaming: boolean;
  _aiAbortController: AbortController | null;
  _aiUserStopped: boolean;
  _aiLastStreamText: string;
  /** true: the queued texts are sent next, false: they return to the input box. */
  _aiLastSendOk: boolean;
  /** Time of the newest bubble; 0: the next one gets a time divider. */
  _lastDividerTs: number;
}

export const chatState: ChatState = {
  _aiStreaming: false,
  _aiAbortController: null,
  _aiUserStopped: false,
  _aiLastStreamText: '',
  _aiLastSendOk: false,
  _lastDividerTs: 0,
};

export function stopAIStream(): void {
  if (!chatState._aiStreaming || !chatState._aiAbortController) return;
  chatState._aiUserStopped = true;
  chatState._aiAbortController.abort(USER_STOP);
}
