import { showToast } from '../toast';

/** Presses this close together mean one thing: those behind the one that sent don't stop what it has sent. */
export const DOUBLE_MS = 500;
/** Whoever wants something stopped goes on pressing until they see that it has. */
const ALARM_MS = 4000;
const NEVER = Number.NEGATIVE_INFINITY;

/** Of a button that sends, and then stops what it has sent: which presses mean what it says. */
export class Presses {
  private hasSent = false;
  /** When a press has sent something that the next one would stop; each of those that follow at once counts anew. */
  private sentAt = NEVER;
  /** Since when what was stopped stands in the box again; each press in alarm counts anew. */
  private heldSince = NEVER;

  /** The user has seen how things stand: the next press counts. */
  forget(): void {
    this.sentAt = NEVER;
    this.heldSince = NEVER;
  }

  /** From now on the next press would stop something. */
  beginToStop(): void {
    if (this.hasSent) this.sentAt = performance.now();
    this.hasSent = false;
  }

  /** What was stopped stands in the box again. */
  holdStopped(): void {
    this.heldSince = performance.now();
  }

  /** Whether a press counts, made at `time`; `stops`: the button stops something now. */
  counts(time: number, stops: boolean): boolean {
    if (stops && time - this.sentAt < DOUBLE_MS) {
      this.sentAt = time;
      return false;
    }
    if (!stops && time - this.heldSince < ALARM_MS) {
      this.heldSince = time;
      showToast('已经停下了。想重新发送，先点一下输入框', 'info');
      return false;
    }
    this.hasSent = !stops;
    return true;
  }
}
