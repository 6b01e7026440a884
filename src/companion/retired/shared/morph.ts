import { clamp } from '../../../base/data/shared/numbers';
import type { Ring } from './geometry';
import { lerpRing } from './pose';
import { Spring } from './springs';

/** Outlines on their way from one slot's shape to another's. */
export class Morph {
  private from: readonly Ring[];
  private readonly spring = new Spring(1);
  private stiffness = 7;

  /** `overshoot`: how far beyond its goal a shape may go. */
  constructor(
    private slot: string,
    private to: readonly Ring[],
    private readonly overshoot: number,
  ) {
    this.from = to;
  }

  /** The shape on screen is where it starts. Without `rings` the character lacks the slot. */
  start(slot: string, rings: readonly Ring[] | undefined, stiffness: number): void {
    if (!rings || (slot === this.slot && this.spring.x >= 0.999)) return;
    this.from = this.between(clamp(this.spring.x, 0, 1));
    this.to = rings;
    this.slot = slot;
    this.stiffness = stiffness;
    this.spring.rest(0);
    this.spring.target = 1;
  }

  step(h: number): void {
    this.spring.step(h, this.stiffness);
  }

  finish(): void {
    this.spring.rest(1);
  }

  /** At rest always the same outlines, so that the renderer sees that nothing changed. */
  rings(): readonly Ring[] {
    const { x, v } = this.spring;
    return x < 0.999 || Math.abs(v) > 0.001 ? this.between(clamp(x, 0, this.overshoot)) : this.to;
  }

  private between(t: number): readonly Ring[] {
    return this.from.map((ring, i) => lerpRing(ring, this.to[i]!, t));
  }
}
