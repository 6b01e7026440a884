import type { ChatState } from './api';

export const chatState: ChatState = {
  _aiStreaming: false,
  _aiAbortController: null,
  _aiUserStopped: false,
  _aiLastStreamText: '',
  _aiLastSendOk: false,
  _lastDividerTs: 0,
};

/** What the user typed while a reply was coming: it goes out together with the next message. */
export const interruptQueue: string[] = [];
