import type { Random } from '../../../base/data/shared/ids';
import { clamp } from '../../../base/data/shared/numbers';
import { Spring } from './springs';

/** How far both eyes are open, with the blinks that are under way. Times in ms. */
export class Eyelids {
  private readonly spring = new Spring(1);
  private keys: { at: number; open: number }[] = [];

  /** Never quite shut, and a little too wide when it reopens; now and then twice. */
  blink(now: number, random: Random): void {
    const keys = [
      [0, 0.05],
      [70, 0.05],
      [150, 1.08],
      [300, 1],
      ...(random() < 0.14
        ? [
            [370, 0.05],
            [480, 1],
          ]
        : []),
    ];
    this.keys.push(...keys.map(([after, open]) => ({ at: now + after!, open: open! })));
  }

  /** Between blinks the eyes return to `resting`. */
  follow(now: number, resting: number): void {
    if (this.keys.length === 0) this.spring.target = resting;
    while (this.keys[0] && this.keys[0].at <= now) this.spring.target = this.keys.shift()!.open;
  }

  step(h: number): void {
    this.spring.step(h, 26);
  }

  rest(open: number): void {
    this.spring.rest(open);
  }

  get open(): number {
    return clamp(this.spring.x, 0.02, 1.5);
  }
}
