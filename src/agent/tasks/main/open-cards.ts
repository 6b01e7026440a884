import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { Runtime } from '../../tools/main/runtime';

interface OpenCard {
  /** Whoever asked: a task's own run or one of its sub-agents. */
  runtime: Runtime;
  event: AgentProgressEvent;
}

/** The cards and questions that wait for the user, of all runs, by their `confirmId`. */
export class OpenCards {
  private readonly cards = new Map<string, OpenCard>();

  follow(event: AgentProgressEvent, runtime: Runtime | null | undefined): void {
    if (event.type === 'confirm_request' && runtime) this.cards.set(event.confirmId, { runtime, event });
    if (event.type === 'confirm_timeout' || event.type === 'confirm_withdrawn') this.cards.delete(event.confirmId);
  }

  /** Who gets the answer, which counts once. */
  take(confirmId: string): Runtime | null {
    const card = this.cards.get(confirmId);
    this.cards.delete(confirmId);
    return card?.runtime ?? null;
  }

  /** A run has ended, or was answered without an id. */
  forget(runtime: Runtime): void {
    for (const [confirmId, card] of this.cards) if (card.runtime === runtime) this.cards.delete(confirmId);
  }

  get events(): AgentProgressEvent[] {
    return [...this.cards.values()].map(({ event }) => event);
  }
}
