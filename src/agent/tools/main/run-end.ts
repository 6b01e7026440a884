import type { RunEndKind } from '../../../shell/bridge/shared/types';

/** The error of a run that somebody has stopped. */
export const CANCELLED = '任务已取消';

/** Why a run ends; the message is for the user. */
export class RunEnd extends Error {
  constructor(
    message: string,
    readonly kind: RunEndKind,
  ) {
    super(message);
  }
}

/** Calls `stop` when a run ends before its answer. What a finished one has left running is still wanted. */
export function onStop(run: AbortSignal, stop: () => void): void {
  const hear = (): void => {
    if (!(run.reason instanceof RunEnd) || run.reason.kind !== 'finished') stop();
  };
  run.addEventListener('abort', hear, { once: true });
}
