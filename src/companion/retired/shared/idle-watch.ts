/** After how many ms without activity which emotion follows. */
export interface IdleTimes {
  standbyAfter: number;
  sleepAfter: number;
  standbyId: string;
  sleepId: string;
}

const DEFAULTS: IdleTimes = { standbyAfter: 60_000, sleepAfter: 180_000, standbyId: '02', sleepId: '00' };

/** Each step is taken once, until the next activity: an emotion that doesn't exist isn't tried on every frame. */
export class IdleWatch {
  private readonly times: IdleTimes;
  private taken: 0 | 1 | 2 = 0;

  constructor(
    times: Partial<IdleTimes>,
    private since: number,
  ) {
    this.times = { ...DEFAULTS, ...times };
  }

  touch(now: number): void {
    this.since = now;
    this.taken = 0;
  }

  /** The emotion to enter now, if any. */
  next(now: number, current: string | undefined): string | null {
    const { standbyAfter, sleepAfter, standbyId, sleepId } = this.times;
    const elapsed = now - this.since;
    const step = elapsed >= sleepAfter ? 2 : elapsed >= standbyAfter ? 1 : 0;
    if (step <= this.taken) return null;
    this.taken = step;
    if (current === sleepId) return null;
    if (step === 2) return sleepId;
    return current === standbyId ? null : standbyId;
  }
}
