import { Store } from '../../../../shell/store/page/store';
import type { LastTaskState, SentPictures, SessionId } from '../../../../shell/store/shared/records';
import { conversation } from '../conversations/conversation';
import type { Interrupted } from './interrupted';
import { askedText, type Task } from './task';

const keyOf = (id: SessionId) => `agentLastTaskState_${id}` as const;
/** One that can't be read keeps nothing else from being offered. */
const read = (id: SessionId): Promise<LastTaskState | null> =>
  Store.read(keyOf(id)).then(
    (state) => state ?? null,
    () => null,
  );

/** Those of a message that went out themselves: others were described in its text. */
function picturesSent(timestamp: number): SentPictures['pictures'] {
  const message = conversation.messages.find((each) => each.timestamp === timestamp);
  return message && message.content === message.displayContent ? conversation.picturesOf(timestamp) : [];
}

/** The unfinished task of the conversation on the page: "继续", or its prompt once more, goes on with it. */
class LastTask {
  /** Those of the conversation that were cut off by the end of the application. */
  cutOff: readonly Interrupted[] = [];
  private shown: LastTaskState | null = null;
  private images: Interrupted['images'];
  /** Whatever is still being read is older than what happened since. */
  private round = 0;
  loaded: Promise<void> = Promise.resolve();

  get stoppedAt(): number {
    return this.shown?.timestamp ?? 0;
  }

  get task(): Interrupted | null {
    const { prompt: typed, workspace, completedWork: work } = this.shown ?? {};
    if (!work) return null;
    return {
      id: work.messageId,
      typed: typed!,
      prompt: work.prompt,
      workspace: workspace!,
      steps: work.steps,
      images: this.images ?? picturesSent(work.timestamp - 1),
      pictures: conversation.picturesOf(work.timestamp - 1),
    };
  }

  /** Of the conversation that was opened. */
  load(): Promise<void> {
    const round = this.change(null);
    this.loaded = read(conversation.id).then((stored) => {
      if (round === this.round) this.shown = stored;
    });
    return this.loaded;
  }

  /** Settles once it is on the disk. */
  async save({ facts, record, steps }: Task): Promise<void> {
    const { conversation: sessionId, workspace, content, images } = facts;
    const state: LastTaskState = {
      prompt: askedText(content),
      workspace,
      sessionId,
      timestamp: Date.now(),
      sessionHistory: [], // stands in the conversation
      completedWork: { ...record, steps: [...steps] },
    };
    this.change(state);
    this.images = images;
    await Store.save(keyOf(sessionId), state);
  }

  drop(): void {
    this.change(null);
    void Store.invalidate(keyOf(conversation.id));
  }

  /** When that is the last one of its conversation. */
  async forget(taskId: string, sessionId: SessionId | null): Promise<void> {
    if (this.task?.id === taskId) return this.drop();
    const stored = sessionId && (await read(sessionId));
    if (stored && stored.completedWork?.messageId === taskId) void Store.invalidate(keyOf(sessionId));
  }

  private change(state: LastTaskState | null): number {
    this.shown = state;
    this.images = undefined;
    return ++this.round;
  }
}

export const lastTask = new LastTask();
