import { clamp } from '../../../base/data/shared/numbers';

/** After this many seconds without anything to look at, the eyes wander by themselves. */
const WANDER_AFTER = 4;

/** Where the eyes look, -1 to 1 from the middle. */
export class Gaze {
  readonly cur = { x: 0, y: 0 };
  private target = { x: 0, y: 0 };
  private lastSet = -99;

  /** The eyes jump most of the way at once, as real ones do. */
  look(nx: number, ny: number, now: number): boolean {
    const x = clamp(nx, -1, 1);
    const y = clamp(ny, -1, 1);
    if (Math.abs(x - this.target.x) + Math.abs(y - this.target.y) < 0.001) return false;
    this.cur.x += (x - this.cur.x) * 0.6;
    this.cur.y += (y - this.cur.y) * 0.6;
    this.target = { x, y };
    this.lastSet = now;
    return true;
  }

  advance(dt: number, now: number, follows: boolean): void {
    if (!follows) this.target = { x: 0, y: 0 };
    else if (now - this.lastSet > WANDER_AFTER) this.target = wander(now);
    const share = 1 - Math.exp(-dt / 0.18);
    this.cur.x += (this.target.x - this.cur.x) * share;
    this.cur.y += (this.target.y - this.cur.y) * share;
  }
}

function wander(t: number): { x: number; y: number } {
  return {
    x: 0.35 * Math.sin(0.37 * t + 1.3) + 0.18 * Math.sin(0.93 * t + 0.4),
    y: 0.3 * Math.sin(0.51 * t + 0.7) + 0.15 * Math.sin(1.1 * t),
  };
}
