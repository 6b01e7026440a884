import { modules } from '../../../shell/modules/page/modules';
import { giveBack } from '../../../shell/ui/page/conversation/box-text';
import { withQuotes } from '../../../shell/ui/page/conversation/quotes';
import { showToast } from '../../../shell/ui/page/toast';
import { renderConfirmCard } from '../../actions/page/confirm-card';
import { parseQuickInput, QUICK_PREFIX } from '../shared/quick-input';
import { answer } from './answer';
import { chatState } from './chat-state';
import { sendRefusal } from './configuration';
import { composer, quotes } from './input-box';
import { queueAIInterrupt } from './interrupts';
import { appendBubble } from './message-list';
import { addMessage } from './transcript';

/** The one road of a message into the chat. Settles when its turn is over, and never rejects. */
export async function sendMessage(text: string): Promise<void> {
  if (!text.trim()) return;
  if (modules._dailyReflectionState?.active) answerGuide(text);
  else if (modules.LifeDesign?.isActive()) await modules.handleLifeDesignInput?.(text);
  else if (chatState._aiStreaming) queueAIInterrupt(text);
  else if (sendRefusal()) showToast(sendRefusal(), 'warning');
  else if (!offerQuickAction(text)) await answer(say(withQuotes(text, quotes.take())));
}

/** What comes while the guide puts the answers together isn't one of them. */
function answerGuide(text: string): void {
  const refusal = sendRefusal();
  if (refusal) {
    giveBack(composer.box, text);
    showToast(refusal, 'info');
    return;
  }
  say(text);
  modules.handleReflectionAnswer?.(text.trim());
}

/** Stores and shows what the user said. */
function say(text: string): string {
  const { id, ts } = addMessage('user', text);
  appendBubble('user', text, ts, id);
  return text;
}

/** "@quick 午饭35" needs no model. false: it isn't one, or says nothing that we understand. */
function offerQuickAction(text: string): boolean {
  const action = QUICK_PREFIX.test(text) && parseQuickInput(text, new Date());
  if (!action) return false;
  say(text);
  addMessage('assistant', '已识别，确认写入？');
  renderConfirmCard([action]);
  return true;
}
