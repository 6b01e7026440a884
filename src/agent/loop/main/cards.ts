import { randomUUID } from 'node:crypto';
import type { Dispose } from '../../../base/data/shared/disposers';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';

export const CONFIRM_LIMIT_MS = 600_000;

type ConfirmRequest = Extract<AgentProgressEvent, { type: 'confirm_request' }>;
/** What a card shows. `askOptions` makes it a question. */
export type CardContent = Omit<ConfirmRequest, 'type' | 'confirmId' | 'taskId' | 'agentId'>;

/** `late`: nobody answered a confirmation in time. `gone`: whoever asked ended first. */
type CardAnswer = { kind: 'yes'; text?: string; leftOut?: readonly number[] } | { kind: 'no' | 'late' | 'gone' };

interface Card {
  content: CardContent;
  /** Whether the user has allowed all of its kind meanwhile. */
  isGranted(): boolean;
  settle(answer: CardAnswer): void;
}

interface CardsOptions {
  send(event: AgentProgressEvent): void;
  /** Called when a card opens; what it gives, when none is open any more. */
  onWait(): Dispose;
}

/** The confirmations and questions of one run: one is open at a time, the others queue. */
export class Cards {
  private readonly queue: Card[] = [];
  private confirmId = '';
  private timer: NodeJS.Timeout | undefined;
  private endWait: Dispose = () => {};

  constructor(private readonly options: CardsOptions) {}

  /** Settles with the user's answer, or once `signal` says that it isn't needed any more. */
  ask(content: CardContent, signal: AbortSignal, isGranted = (): boolean => false): Promise<CardAnswer> {
    return new Promise((resolve) => {
      const withdraw = (): void => this.withdraw(card, { kind: 'gone' });
      const card: Card = {
        content,
        isGranted,
        settle(answer) {
          signal.removeEventListener('abort', withdraw);
          resolve(answer);
        },
      };
      if (signal.aborted) return resolve({ kind: 'gone' });
      if (isGranted()) return resolve({ kind: 'yes' });
      signal.addEventListener('abort', withdraw);
      this.queue.push(card);
      if (this.queue.length === 1) {
        this.endWait = this.options.onWait();
        this.open();
      }
    });
  }

  /** Answers the open card; without one nothing happens. */
  answer(answer: CardAnswer): void {
    const [card] = this.queue;
    if (card) this.close(card, answer);
  }

  /** Says yes to the cards that need none any more. */
  answerGranted(): void {
    // The last first: so none of them opens only to go again.
    for (const card of this.queue.filter((waiting) => waiting.isGranted()).reverse())
      this.withdraw(card, { kind: 'yes' });
  }

  private open(): void {
    const { content } = this.queue[0]!;
    this.confirmId = randomUUID();
    if (!content.askOptions) this.timer = setTimeout(() => this.expire(), CONFIRM_LIMIT_MS);
    this.options.send({ type: 'confirm_request', confirmId: this.confirmId, ...content });
  }

  private expire(): void {
    const card = this.queue[0]!;
    this.options.send({ type: 'confirm_timeout', confirmId: this.confirmId, toolName: card.content.toolName });
    this.close(card, { kind: 'late' });
  }

  private withdraw(card: Card, answer: CardAnswer): void {
    if (card === this.queue[0]) this.options.send({ type: 'confirm_withdrawn', confirmId: this.confirmId });
    this.close(card, answer);
  }

  private close(card: Card, answer: CardAnswer): void {
    const place = this.queue.indexOf(card);
    if (place < 0) return;
    this.queue.splice(place, 1);
    card.settle(answer);
    if (place > 0) return;
    clearTimeout(this.timer);
    if (this.queue.length > 0) this.open();
    else this.endWait();
  }
}
