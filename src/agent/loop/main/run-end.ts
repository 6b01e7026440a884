/**
 * Why a run ends without an answer; the message is for the user. `paused`: a limit of our own, so that the task can go
 * on from what is saved. `unanswered`: the model's service was asked again and again in vain.
 */
export class RunEnd extends Error {
  constructor(
    message: string,
    readonly kind: 'cancelled' | 'paused' | 'unanswered' | 'failed',
  ) {
    super(message);
  }
}
