import { modules } from '../../../shell/modules/page/modules';
import { showToast } from '../../../shell/ui/page/toast';
import { chatState } from './chat-state';
import { sendRefusal } from './configuration';
import { composer, giveMessageBack, setInputText } from './input-box';

/** Keeps a text until the reply that is coming has ended. */
export function queueAIInterrupt(text: string): void {
  composer.remarks.add(text);
  // Another page may have sent it while the user was typing something else.
  if (composer.text === text.trim()) setInputText('');
  showToast('已排队插话，回复结束后自动发送', 'info');
}

/** At the end of every reply: what was queued is sent as one message, or returns to the input box. */
export function flushAIInterruptQueue(): void {
  const text = composer.remarks.take().join('\n\n');
  if (!text) return;
  if (chatState._aiLastSendOk && !sendRefusal()) {
    void modules.sendMessage?.(text);
    return;
  }
  returnToBox(text);
}

/** Before another conversation takes over: what was queued for this one is the user's to send, or not. */
export function returnInterrupts(): void {
  const text = composer.remarks.take().join('\n\n');
  if (text) returnToBox(text);
}

function returnToBox(text: string): void {
  giveMessageBack(text);
  if (chatState._aiUserStopped) composer.holdStopped();
  showToast('插话内容已退回输入框', 'info');
}
