import { byId, setPressed } from '../../../base/dom/page/elements';
import { chat } from '../../../chat/conversation/page/loaded-chat';
import type { LifeDesignSession } from '../../../shell/store/shared/records';
import { bubbleOf, waitingLine } from '../../../shell/ui/page/conversation/message';
import { StreamedText } from '../../../shell/ui/page/conversation/streamed-text';
import { messagesOf } from '../shared/session';
import { designMode } from './design-state';
import { addToSession } from './stored-session';

const SHOWN = 80; // messages

/** Shows what belongs to the design mode, and hides what doesn't. */
export function setLifeDesignUI(on: boolean): void {
  designMode.isOn = on;
  chat.changePlaceholder();
  byId('ld-banner')!.hidden = !on;
  const button = byId('ai-life-design-btn');
  if (button) setPressed(button, on);
}

/** What waits for the user's word in the conversation that isn't shown, and belongs to none of its messages. */
let aside: Element[] = [];

/** Draws the other conversation, with the cards that were left open there, and one that can be answered in both. */
export function changeConversation(draw: () => void, common?: Element): void {
  const list = byId('ai-messages')!;
  const open = [...list.querySelectorAll('.ai-card:not([data-id]):has(.ai-card-buttons)')];
  draw();
  list.append(...aside, ...open.filter((card) => card === common));
  aside = open.filter((card) => card !== common);
  chat.scrollToBottom();
}

export function dropCardsAside(): void {
  aside = [];
}

/** In the place of the daily conversation. */
export function renderLifeDesignMessages(session: LifeDesignSession): void {
  chat.clearMessageList();
  for (const { role, content, ts } of messagesOf(session).slice(-SHOWN))
    chat.appendBubble(role, content, ts, undefined, false);
}

/** What Lorwen says without asking a model. Whoever has left the mode finds it when they come back. */
export function ldAssistantNotice(sessionId: string, text: string): void {
  if (addToSession(sessionId, { role: 'assistant', content: text }) && designMode.isOn)
    chat.appendBubble('assistant', text);
}

/** A text of Lorwen's on its way, as far as somebody is there to see it. */
export class ComingText {
  private readonly message = designMode.isOn ? chat.appendBubble('assistant', '') : undefined;
  private readonly bubble = this.message && bubbleOf(this.message);
  private readonly streamed = this.bubble && new StreamedText(this.bubble);

  constructor() {
    this.bubble?.append(waitingLine('Lorwen正在回复'));
  }

  update(text: string): void {
    this.streamed?.update(text);
  }

  finish(text: string): void {
    this.streamed?.finish(text);
  }

  /** In place of a text that didn't come. */
  note(text: string): void {
    this.streamed?.cancel();
    if (this.bubble) this.bubble.textContent = text;
  }

  remove(): void {
    this.streamed?.cancel();
    this.message?.remove();
  }
}
