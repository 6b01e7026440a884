import type { Random } from '../../../base/data/shared/ids';

const SHUT = 0.07;
const DOUBLE_CHANCE = 0.14;

/** How open the eyes are: 1 is open. Times in seconds of the character's own clock. */
export class Blinks {
  private queue: { at: number; v: number }[] = [];

  /** Blinks wait for each other, they never overlap. */
  add(now: number, rand: Random): void {
    const start = Math.max(now, this.queue.at(-1)?.at ?? now);
    const push = (after: number, v: number): number => this.queue.push({ at: start + after, v });
    push(0, 1);
    push(0.07, SHUT);
    push(0.13, SHUT);
    push(0.19, 1.08);
    push(0.32, 1);
    if (rand() < DOUBLE_CHANCE) {
      push(0.38, SHUT);
      push(0.48, 1);
    }
  }

  clear(): void {
    this.queue = [];
  }

  openAt(now: number): number {
    while (this.queue.length >= 2 && this.queue[1]!.at <= now) this.queue.shift();
    const [from, to] = this.queue;
    if (!from || !to || now < from.at) return 1;
    return from.v + ((to.v - from.v) * (now - from.at)) / Math.max(to.at - from.at, 0.0001);
  }
}
