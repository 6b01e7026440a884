import { AsyncLocalStorage } from 'node:async_hooks';

interface Epoch {
  isOver: boolean;
}

const epochs = new AsyncLocalStorage<Epoch>();
let present: Epoch = { isOver: false };

/**
 * Has `work` belong to the present epoch, with all that follows from it: answers that come late, timers, calls of others.
 * For whatever begins by itself or for a user.
 */
export const inPresentEpoch = <T>(work: () => T): T => epochs.run(present, work);

/** What belongs to it can write no file any more, however late it comes. */
export function endEpoch(): void {
  present.isOver = true;
  present = { isOver: false };
}

/** Whether the epoch has ended to which the running code belongs. */
export const isEpochOver = (): boolean => epochs.getStore()?.isOver === true;

/** Whoever writes a file of the application asks first. */
export function requireEpoch(): void {
  if (isEpochOver()) throw new Error('数据已清空，之前的工作不再写入');
}

/** For a call that others make later: it does nothing once its epoch is over. */
export const withinEpoch = (work: () => void): (() => void) =>
  AsyncLocalStorage.bind(() => {
    if (!isEpochOver()) work();
  });
