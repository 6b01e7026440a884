/**
 * Why a run ends; the message is for the user. `paused`: a limit of our own, so that the task can go on from what is
 * saved. `unanswered`: the model's service was asked again and again in vain. `finished`: it has its answer.
 */
export class RunEnd extends Error {
  constructor(
    message: string,
    readonly kind: 'cancelled' | 'paused' | 'unanswered' | 'failed' | 'finished',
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
