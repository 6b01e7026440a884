import { USER_STOP } from '../../models/page/model-client';
import type { ChatState } from './api';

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
