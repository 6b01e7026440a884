/*
 * Derives the look of the one send button from whether a reply is streaming and whether the box
 * holds text, and aborts a running reply on request.
 */
import { byId } from '../../../base/dom/page/elements';
import { USER_STOP } from '../../models/page/model-client';
import { chatState } from './chat-state';
import { inputBox } from './input-box';

const LOOKS = {
  send: { label: '发送', title: '发送' },
  stop: { label: '停止', title: '停止生成' },
  interrupt: { label: '插话', title: '排队插话，回复结束后自动发送' },
} as const;

const sendButton = (): HTMLButtonElement | null => byId('ai-send-btn', HTMLButtonElement);

/** Says what a press would do now. */
export function updateAIInputState(): void {
  const button = sendButton();
  if (!button) return;
  const hasText = Boolean(inputBox()?.value.trim());
  const look = !chatState._aiStreaming ? 'send' : hasText ? 'interrupt' : 'stop';
  // Enables the button even after setInputDisabled(true), but leaves the box as it is.
  button.disabled = false;
  button.textContent = LOOKS[look].label;
  button.title = LOOKS[look].title;
  button.classList.toggle('btn-danger', look === 'stop');
}

export function setInputDisabled(disabled: boolean): void {
  for (const control of [inputBox(), sendButton()]) if (control) control.disabled = disabled;
}

export function stopAIStream(): void {
  if (!chatState._aiStreaming || !chatState._aiAbortController) return;
  // Set before the abort, because its listeners run synchronously and so find the flag already
  // there.
  chatState._aiUserStopped = true;
  chatState._aiAbortController.abort(USER_STOP);
}
