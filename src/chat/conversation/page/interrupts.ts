import { html, render } from 'lit-html';
import { cutText } from '../../../base/data/shared/text';
import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/start/page/modules';
import { showToast } from '../../../shell/ui/page/toast';
import { chatState, interruptQueue } from './chat-state';
import { sendRefusal } from './configuration';
import { giveBack, inputBox, saveDraftSoon, setInputText } from './input-box';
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
  const bar = byId('ai-interrupt-bar');
  saveDraftSoon();
  if (!bar) return;
  bar.hidden = interruptQueue.length === 0;
  render(interruptQueue.map(chip), bar);
}

const chip = (text: string, index: number) => html`<span class="chip ai-pending-chip" title=${text}>
  <span class="grow">插话：${cutText(text, LABEL_LENGTH, '…')}</span>
  <button type="button" title="取消这条插话" aria-label="取消这条插话" @click=${() => cancel(index)}>✕</button>
</span>`;

function cancel(index: number): void {
  interruptQueue.splice(index, 1);
  queueChanged();
  inputBox()?.focus();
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
