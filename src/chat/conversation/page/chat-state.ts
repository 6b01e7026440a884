import { USER_STOP } from '../../models/page/model-client';

/** What the flows that stream into the chat page share. One reply at a time. */
export interface ChatState {
  /** Somebody holds the reply slot: see `holdReplySlot`. */
  _aiStreaming: boolean;
  _aiAbortController: AbortController | null;
  _aiUserStopped: boolean;
  _aiLastStreamText: string;
  /** The message that is being answered; "" for anything else that streams. */
  _aiQuestion: string;
  /** true: the queued texts are sent next, false: they return to the input box. */
  _aiLastSendOk: boolean;
  /** Time of the newest bubble; 0: the next one gets a time divider. */
  _lastDividerTs: number;
}

let isStreaming = false;
const waiting: (() => void)[] = [];

export const chatState: ChatState = {
  get _aiStreaming() {
    return isStreaming;
  },
  set _aiStreaming(on) {
    isStreaming = on;
    if (!on) for (const wake of waiting.splice(0)) wake();
  },
  _aiAbortController: null,
  _aiUserStopped: false,
  _aiLastStreamText: '',
  _aiQuestion: '',
  _aiLastSendOk: false,
  _lastDividerTs: 0,
};

/** The end of the reply that is coming. Others wait for it, too: look at `_aiStreaming` again. */
export const nextIdle = (): Promise<void> => new Promise((wake) => waiting.push(wake));

/** Stops a reply that is still coming, and waits until it has ended. */
export async function endReply(): Promise<void> {
  while (chatState._aiStreaming) {
    stopAIStream();
    await nextIdle();
  }
}

export function stopAIStream(): void {
  if (!chatState._aiStreaming || !chatState._aiAbortController) return;
  chatState._aiUserStopped = true;
  chatState._aiAbortController.abort(USER_STOP);
}
