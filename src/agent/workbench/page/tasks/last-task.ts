import { Store } from '../../../../shell/store/page/store';
import type { LastTaskState } from '../../../../shell/store/shared/records';
import { conversation } from '../conversations/conversation';
import type { Interrupted } from './interrupted';
import { askedText, type Task } from './task';

const keyOf = (id: string) => `agentLastTaskState_${id}` as const;

/** The unfinished task of the conversation on the page: "继续", or its prompt once more, goes on with it. */
class LastTask {
  private shown: LastTaskState | null = null;

  /** The card above the box offers it: "继续" means this one first. */
  offered: Interrupted | null = null;

  get state(): LastTaskState | null {
    return this.shown;
  }

  /** Of the conversation that was opened. */
  async load(): Promise<void> {
    const { id } = conversation;
    this.shown = null;
    const stored = await Store.read(keyOf(id));
    if (id === conversation.id) this.shown = (stored as LastTaskState | undefined) ?? null;
  }

  /** Settles once it is on the disk. */
  async save({ facts, steps }: Task): Promise<void> {
    const { conversation: sessionId, workspace, record, content } = facts;
    const completedWork = { ...record, steps: [...steps] };
    // The conversation itself has its history.
    const state = {
      prompt: askedText(content),
      workspace,
      sessionId,
      timestamp: Date.now(),
      sessionHistory: [],
      completedWork,
    };
    if (sessionId === conversation.id) this.shown = state;
    await Store.save(keyOf(sessionId), state);
  }

  drop(): void {
    if (!this.shown) return;
    this.shown = null;
    void Store.invalidate(keyOf(conversation.id));
  }
}

export const lastTask = new LastTask();
