import { cutText } from '../../../base/data/shared/text';
import { modules } from '../../../shell/modules/page/modules';
import { showToast } from '../../../shell/ui/page/toast';
import { chatState, interruptQueue } from './chat-state';
import { sendRefusal } from './configuration';
import { giveBack, inputBox, saveDraftSoon, setInputText } from './input-box';
import { showPendingChips } from './pending-chips';
import { updateAIInputState } from './send-button';

const LABEL_LENGTH = 24;

/** Keeps a text until the reply that is coming has ended. */
export function queueAIInterrupt(text: string): void {
  interruptQueue.push(text);
  // Another page may have sent it while the user was typing something else.
  if (inputBox()?.value.trim() === text.trim()) setInputText('');
  queueChanged();
  updateAIInputState();
  showToast('已排队插话，回复结束后自动发送', 'info');
}

function queueChanged(): void {
  saveDraftSoon();
  const chips = interruptQueue.map((text, index) => ({
    label: `插话：${cutText(text, LABEL_LENGTH, '…')}`,
    text,
    remove: () => cancel(index),
  }));
  showPendingChips('ai-interrupt-bar', '取消这条插话', chips);
}

function cancel(index: number): void {
  interruptQueue.splice(index, 1);
  queueChanged();
}

/** At the end of every reply: what was queued is sent as one message, or returns to the input box. */
export function flushAIInterruptQueue(): void {
  if (interruptQueue.length === 0) return;
  const text = interruptQueue.splice(0).join('\n\n');
  queueChanged();
  if (chatState._aiLastSendOk && !sendRefusal()) {
    void modules.sendMessage?.(text);
    return;
  }
  giveBack(text);
  showToast('插话内容已退回输入框', 'info');
}
