import { el } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import type { ChatMessage } from '../../../shell/store/shared/records';
import { bubbleOf, waitingLine } from '../../../shell/ui/page/conversation/message';
import { StreamedText } from '../../../shell/ui/page/conversation/streamed-text';
import { Router } from '../../../shell/ui/page/router';
import { textButton } from '../../../shell/ui/page/text-button';
import { type NewCard, newCard } from '../../actions/page/cards';
import { parseReply, visibleText } from '../../actions/shared/reply';
import { appendSources, drawnCard } from './bubbles';
import { chatState } from './chat-state';
import { appendBubble } from './message-list';
import { memoriesIn, offersIn } from './readable-actions';
import { findMessage, removeMessages, storeMessage, updateMessage } from './transcript';

/** How often a reply that is still coming is stored, so that not even a crash takes more of it. */
const KEEP_MS = 3000;

/** A reply on its way: its bubble, and its record once there is something to keep. */
export class Reply {
  /** What she says of "今天" is about this day, also when it takes until tomorrow. */
  readonly asked = new Date();
  readonly message = appendBubble('assistant', '')!;
  private readonly bubble = bubbleOf(this.message);
  private readonly streamed = new StreamedText(this.bubble);
  id = '';
  private keptAt = Date.now();
  private frame = 0;

  /** `question`: the id of the message that it answers, which says what was `sent`. */
  constructor(
    private readonly question: string,
    readonly sent: string,
  ) {}

  /** While there is nothing to read. */
  wait(line: string): void {
    this.bubble.replaceChildren(waitingLine(line));
  }

  /** Called for every piece, which may be many to a frame. */
  grow(): void {
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      const soFar = chatState._aiLastStreamText;
      const face = soFar.includes('@@') && parseReply(soFar).emotionId;
      if (face) modules.LorwenAvatar?.setEmotionForTag(face);
      this.streamed.update(visibleText(soFar));
    });
    if (Date.now() - this.keptAt > KEEP_MS) this.keepSoFar();
  }

  /** Should nothing more come, that stands there, too, and what came whole is offered at the next start. */
  keepSoFar(): void {
    const soFar = chatState._aiLastStreamText;
    const text = visibleText(soFar);
    const { actions } = parseReply(soFar);
    if (!text && !actions) return;
    const card = newCard(offersIn(actions), this.asked);
    const memories = newCard(memoriesIn(actions), this.asked).entries.map(
      (entry) => ({ ...entry, state: 'writing' }) as const,
    );
    this.keep({ content: `${text}\n\n（说到这里断了）`.trim() }, { ...card, entries: [...card.entries, ...memories] });
  }

  /** Shows and stores what it has come to; from now on it has a menu. */
  settle(text: string, sources?: ChatMessage['sources'], card: NewCard = newCard([], this.asked)): void {
    cancelAnimationFrame(this.frame);
    this.streamed.finish(text);
    this.keep({ content: text, ...(sources && { sources }) }, card);
    this.message.dataset.id = this.id;
    appendSources(this.message, sources);
    this.message.after(...drawnCard(this.id));
  }

  /** The same record each time; a new one when the transcript was cleared meanwhile. */
  private keep(fields: Pick<ChatMessage, 'content' | 'sources'>, card: NewCard): void {
    this.keptAt = Date.now();
    if (findMessage(this.id)) updateMessage(this.id, fields, card);
    else this.id = storeMessage({ role: 'assistant', ...fields }, card).id;
  }

  /** Nothing was asked, or the question is gone. */
  remove(): void {
    cancelAnimationFrame(this.frame);
    this.streamed.cancel();
    this.message.remove();
    if (this.id) removeMessages(new Set([this.id]));
    modules.LorwenAvatar?.setEmotionForAI('idle');
  }

  /** In place of a text; stored nowhere. */
  note(text: string): void {
    cancelAnimationFrame(this.frame);
    this.streamed.cancel();
    this.bubble.textContent = text;
  }

  /** A note that leads on. It goes with the question that it is about; that may have gone already. */
  fail(reason: string, retry: () => void, isAboutSettings: boolean): void {
    this.note(reason);
    const again = textButton('重试', () => {
      if (chatState._aiStreaming) return;
      this.message.remove();
      retry();
    });
    const settings = textButton('检查模型设置', () => Router.navigateTo('settings', 'models'));
    this.message.dataset.question = this.question;
    this.message.classList.add('failed');
    this.message.append(
      el('p', { class: 'ai-ways-on' }, findMessage(this.question) && again, isAboutSettings && settings),
    );
  }
}
