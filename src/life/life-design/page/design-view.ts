import { byId, setPressed } from '../../../base/dom/page/elements';
import type { LifeDesignSession } from '../../../shell/store/shared/records';
import { bubbleOf, waitingLine } from '../../../shell/ui/page/conversation/message';
import { StreamedText } from '../../../shell/ui/page/conversation/streamed-text';
import { messagesOf } from '../shared/session';
import { chat } from './chat';
import { modes } from './modes';
import { addToSession } from './stored-session';

const SHOWN = 80; // messages

/** Shows what belongs to the design mode, and hides what doesn't. */
export function setLifeDesignUI(on: boolean): void {
  modes.isDesigning = on;
  chat.changePlaceholder();
  byId('ld-banner')!.hidden = !on;
  const button = byId('ai-life-design-btn');
  if (button) setPressed(button, on);
}

/** In the place of the daily conversation. */
export function renderLifeDesignMessages(session: LifeDesignSession): void {
  chat.clearMessageList();
  for (const { role, content, ts } of messagesOf(session).slice(-SHOWN))
    chat.appendBubble(role, content, ts, undefined, false);
  chat.scrollToBottom();
}

/** What Lorwen says without asking a model. Whoever has left the mode finds it when they come back. */
export function ldAssistantNotice(sessionId: string, text: string): void {
  if (addToSession(sessionId, { role: 'assistant', content: text }) && modes.isDesigning)
    chat.appendBubble('assistant', text);
}

/** A text of Lorwen's on its way, as far as somebody is there to see it. */
export class ComingText {
  private readonly message = modes.isDesigning ? chat.appendBubble('assistant', '') : undefined;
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
