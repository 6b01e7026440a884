import { Spring } from './springs';

/** The hops of one bounce: heights in board units, lengths in seconds. */
const HOPS = [
  [48, 0.5],
  [28, 0.382],
  [14, 0.27],
  [6, 0.177],
] as const;

/** Turns about the vertical axis, and bounces; one of each at a time. */
export class BodyMoves {
  private turning: Spring | null = null;
  private bouncedAt: number | null = null;

  get busy(): boolean {
    return this.turning !== null || this.bouncedAt !== null;
  }

  /** In radians. */
  get yaw(): number {
    return this.turning?.x ?? 0;
  }

  spin(turns: number, direction: number): void {
    this.turning ??= new Spring(0, Math.max(1, Math.round(turns)) * 2 * Math.PI * direction);
  }

  bounce(now: number): void {
    this.bouncedAt ??= now;
  }

  step(h: number): void {
    const { turning } = this;
    if (!turning) return;
    turning.step(h, 6.2);
    if (Math.abs(turning.x - turning.target) < 0.01 && Math.abs(turning.v) < 0.05) this.turning = null;
  }

  /** How high the body is, in board units. */
  height(now: number): number {
    if (this.bouncedAt === null) return 0;
    let left = (now - this.bouncedAt) / 1000;
    for (const [height, length] of HOPS) {
      const u = left / length;
      if (u < 1) return 4 * height * u * (1 - u);
      left -= length;
    }
    this.bouncedAt = null;
    return 0;
  }
}
