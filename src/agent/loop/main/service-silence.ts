/** What the user hears while nothing comes from the model's service. */
export interface Silence {
  /** Whole seconds. 0 without `tries`: it is over. */
  waited: number;
  /** How many tries have failed since the last sign of life, and why the newest did. */
  tries?: number;
  reason?: string;
}

const BEAT_SECONDS = 5;

/** Tells of a service's silence: after 5 s, then every 15 s; and of each failed try at once. */
export class ServiceSilence {
  private readonly timer: ReturnType<typeof setInterval>;
  private beats = 0;
  private isTold = false;
  private failed: Pick<Silence, 'tries' | 'reason'> = {};

  constructor(private readonly tell: (silence: Silence) => void) {
    this.timer = setInterval(() => {
      this.beats++;
      if (this.beats === 1 || this.beats % 3 === 0) this.tellNow();
    }, BEAT_SECONDS * 1000);
  }

  /** The service is heard. */
  broken(): void {
    if (this.isTold) this.tell({ waited: 0 });
    this.isTold = false;
    this.beats = 0;
    this.failed = {};
    this.timer.refresh();
  }

  tryFailed(tries: number, reason: string): void {
    this.failed = { tries, reason };
    this.tellNow();
  }

  end(): void {
    clearInterval(this.timer);
  }

  private tellNow(): void {
    this.isTold = true;
    this.tell({ waited: this.beats * BEAT_SECONDS, ...this.failed });
  }
}
