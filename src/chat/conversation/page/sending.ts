import { byId } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import { withQuotes } from '../../../shell/ui/page/conversation/quotes';
import { showToast } from '../../../shell/ui/page/toast';
import { newCard } from '../../actions/page/cards';
import { parseQuickInput, QUICK_PREFIX } from '../shared/quick-input';
import { answer } from './answer';
import { drawnCard } from './bubbles';
import { chatState } from './chat-state';
import { sendRefusal } from './configuration';
import { type GuidedTalk, guidedTalk } from './guided-talk';
import { giveMessageBack, quotes } from './input-box';
import { queueAIInterrupt } from './interrupts';
import { appendBubble, deleteMessages } from './message-list';
import { addMessage, storeMessage } from './transcript';

/** The one road of a message into the chat. Settles when its turn is over, and never rejects. */
export async function sendMessage(text: string): Promise<void> {
  if (!text.trim()) return;
  const talk = guidedTalk();
  if (talk?.place === 'apart') await talk.hear(text);
  else if (talk && !QUICK_PREFIX.test(text)) answerIn(talk, text);
  else if (chatState._aiStreaming) queueAIInterrupt(text);
  else if (sendRefusal()) showToast(sendRefusal(), 'warning');
  else if (!offerQuickActions(text)) await ask(text);
}

/** What the disk doesn't take is there to be sent again. */
async function ask(text: string): Promise<void> {
  const quoted = quotes.take();
  const content = withQuotes(text, quoted);
  const { id, kept } = say(content);
  await answer(content, kept);
  if (await kept) return;
  deleteMessages(new Set([id]));
  giveMessageBack(text, quoted);
}

/** What comes while it puts the answers together isn't one of them. */
function answerIn(talk: GuidedTalk, text: string): void {
  const refusal = sendRefusal();
  if (refusal) {
    giveMessageBack(text);
    showToast(refusal, 'info');
    return;
  }
  say(text);
  talk.hear(text.trim());
}

/** Stores and shows what the user said. */
function say(text: string): { id: string; kept: Promise<boolean> } {
  const { answer: message, kept } = keeping(() => addMessage('user', text));
  appendBubble('user', text, message.ts, message.id);
  return { id: message.id, kept };
}

/**
 * "@quick 午饭35" needs no model. Several of them that waited for a reply arrive as one text. false: it holds anything
 * else, or what we don't understand.
 */
function offerQuickActions(text: string): boolean {
  const entries = text.split(/\n+(?=@quick\s)/i);
  const actions = entries.map((entry) => (QUICK_PREFIX.test(entry) ? parseQuickInput(entry, new Date()) : null));
  if (!actions.every((found) => found !== null)) return false;
  say(text);
  const { id } = storeMessage(
    { role: 'assistant', content: '已识别，确认写入？' },
    newCard(actions.flat(), new Date()),
  );
  byId('ai-messages')?.append(...drawnCard(id));
  return true;
}
