import type { Log } from '../../../shell/log/main/log';

const LIMIT = 5;
const WINDOW_MS = 120_000;

/** Counts what an address got wrong: after five times it has to wait. */
export class Failures {
  private readonly counts = new Map<string, { n: number; resetAt: number }>();

  constructor(
    private readonly log: Log,
    private readonly now: () => number,
  ) {}

  isBarred(address: string): boolean {
    const count = this.counts.get(address);
    return !!count && count.n >= LIMIT && this.now() <= count.resetAt;
  }

  /** Whether that was one too many. */
  add(address: string, what: string): boolean {
    let count = this.counts.get(address);
    if (!count || this.now() > count.resetAt) count = { n: 0, resetAt: this.now() + WINDOW_MS };
    count.n++;
    this.counts.set(address, count);
    this.log.warn(`[sync] ${what} 失败（${address} 第 ${count.n} 次）`);
    return count.n >= LIMIT;
  }
}
