import { steadyNow } from '../../../base/data/shared/steady-time';
import type { FloatBehavior, Ms } from '../../../shell/store/shared/records';
import { countStrokes, LEAST_STROKE } from '../../pet/shared/pointer-strokes';
import { GLANCE, GREET, type Reaction, TANTRUM, TEASED } from './reactions';

/** Lengths in pixels from the character's middle. */
export const HOVER = {
  /** Inside the first circle it greets, beyond the second it would greet again. */
  NEAR_R: 150,
  LEAVE_R: 240,
  APPROACH_COOLDOWN_MS: 20_000,
  /** After so long apart it waves. */
  GREET_ABSENT_MS: 120_000,
  TEASE_R: 420,
  TEASE_WINDOW_MS: 1100,
  TEASE_LEG_PX: LEAST_STROKE,
  TEASE_LEGS: 3,
  TEASE_REVERSALS: 2,
  TEASE_COOLDOWN_MS: 8000,
  /** The third time within this it has had enough, and ignores teasing for a while. */
  TEASE_ESCALATE_N: 3,
  TEASE_ESCALATE_WINDOW_MS: 60_000,
  TEASE_ANNOYED_MS: 120_000,
};

interface Sample {
  at: Ms;
  x: number;
  y: number;
}

/** Tells from the pointer's way when it comes near, and when it teases. */
export class FloatHover {
  private samples: Sample[] = [];
  private near = false;
  private lastNear: Ms = 0;
  private lastApproachAt: Ms = 0;
  private lastTeaseAt: Ms = 0;
  private teases: Ms[] = [];
  private annoyUntil: Ms = 0;
  now: () => Ms = steadyNow;

  /** Each `x`, `y` is the pointer's offset from the character's middle. A reaction that may not play now is dropped. */
  move(sample: Sample, distance: number, on: FloatBehavior['interact'], mayPlay: () => boolean): Reaction | null {
    this.samples = [...this.samples.filter(({ at }) => sample.at - at <= HOVER.TEASE_WINDOW_MS), sample];
    const greeting = on.approach ? this.greet(sample.at, distance, mayPlay) : null;
    return greeting ?? (on.tease ? this.tease(sample.at, distance, mayPlay) : null);
  }

  private greet(now: Ms, distance: number, mayPlay: () => boolean): Reaction | null {
    const wasNear = this.near;
    this.near = distance < (wasNear ? HOVER.LEAVE_R : HOVER.NEAR_R);
    if (!this.near) return null;
    const away = now - this.lastNear;
    this.lastNear = now;
    if (wasNear || now - this.lastApproachAt < HOVER.APPROACH_COOLDOWN_MS || !mayPlay()) return null;
    this.lastApproachAt = now;
    return away >= HOVER.GREET_ABSENT_MS ? GREET : GLANCE;
  }

  private tease(now: Ms, distance: number, mayPlay: () => boolean): Reaction | null {
    if (now < this.annoyUntil || now - this.lastTeaseAt < HOVER.TEASE_COOLDOWN_MS || distance > HOVER.TEASE_R)
      return null;
    const { legs, rev } = this.analyze();
    if (legs < HOVER.TEASE_LEGS || rev < HOVER.TEASE_REVERSALS || !mayPlay()) return null;
    this.lastTeaseAt = now;
    this.teases = [...this.teases.filter((at) => now - at <= HOVER.TEASE_ESCALATE_WINDOW_MS), now];
    if (this.teases.length < HOVER.TEASE_ESCALATE_N) return TEASED;
    this.teases = [];
    this.annoyUntil = now + HOVER.TEASE_ANNOYED_MS;
    return TANTRUM;
  }

  analyze(): { legs: number; rev: number } {
    const { strokes, turns } = countStrokes(this.samples);
    return { legs: strokes, rev: turns };
  }

  state() {
    const { near, teases, annoyUntil, lastApproachAt, lastTeaseAt } = this;
    return { near, teaseCount: teases.length, annoyUntil, lastApproachAt, lastTeaseAt };
  }
}
