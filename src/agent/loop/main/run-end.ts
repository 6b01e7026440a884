/**
 * Why a run ends without an answer; the message is for the user. `paused`: a limit of our own, so that the task can go
 * on from what is saved.
 */
export class RunEnd extends Error {
  constructor(
    message: string,
    readonly kind: 'cancelled' | 'paused' | 'failed',
  ) {
    super(message);
  }
}
