import { steadyNow } from '../../../base/data/shared/steady-time';
import type { Ms } from '../../../shell/store/shared/records';

/** Clicks closer together than this belong to one run. */
const RUN_GAP: Ms = 300;
const FLURRY_MS = 2000;
const FLURRY = 5;

/** Tells single clicks from runs of them, and a flurry of five within two seconds from both. */
export class ClickCounter {
  private count = 0;
  private recent: Ms[] = [];

  /** The place of this click in its run, or that it completes a flurry. */
  click(now: Ms): number | 'flurry' {
    this.count = now - (this.recent.at(-1) ?? 0) < RUN_GAP ? this.count + 1 : 1;
    this.recent = [...this.recent.filter((time) => now - time <= FLURRY_MS), now];
    if (this.recent.length < FLURRY) return this.count;
    this.recent = [];
    return 'flurry';
  }

  /** The next click begins a run; a flurry goes on. */
  endRun(): void {
    this.count = 0;
  }
}

/** What clicks on the companion do. One or two wait whether another follows. */
export class Clicks {
  private readonly counter = new ClickCounter();
  private pending: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly acts: Readonly<Record<'one' | 'two' | 'more' | 'flurry', () => void>>) {}

  click(): void {
    clearTimeout(this.pending);
    const place = this.counter.click(steadyNow());
    if (place === 'flurry') {
      this.counter.endRun();
      this.acts.flurry();
    } else if (place > 2) this.acts.more();
    else this.pending = setTimeout(place === 1 ? this.acts.one : this.acts.two, RUN_GAP);
  }

  /** Those so far were meant for something else. */
  forget(): void {
    clearTimeout(this.pending);
    this.counter.endRun();
  }
}
