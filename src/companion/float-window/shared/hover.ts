import type { FloatBehavior, Ms } from '../../../shell/store/shared/records';
import { GLANCE, GREET, type Reaction, TANTRUM, TEASED } from './reactions';

/** In pixels from the character's middle: inside the first circle it greets, beyond the second it would greet again. */
const NEAR = 150;
const AWAY = 240;
const GREET_PAUSE_MS: Ms = 20_000;
/** After so long apart it waves. */
const LONG_AWAY_MS: Ms = 120_000;

const TEASE_REACH = 420;
const TEASE_WINDOW_MS: Ms = 1100;
/** The least way between two samples that counts as a stroke. */
const STROKE = 45;
const STROKES = 3;
const TURNS = 2;
const TEASE_PAUSE_MS: Ms = 8000;
/** The third time within this it has had enough, and ignores teasing for a while. */
const PATIENCE = 3;
const PATIENCE_MS: Ms = 60_000;
const SULK_MS: Ms = 120_000;

interface Sample {
  at: Ms;
  x: number;
  y: number;
}

/** How often the pointer was waved to and fro. */
function countStrokes(samples: readonly Sample[]): { strokes: number; turns: number } {
  const strokes = samples.slice(1).flatMap(({ x, y }, index) => {
    const [dx, dy] = [x - samples[index]!.x, y - samples[index]!.y];
    if (Math.abs(dx) >= STROKE && Math.abs(dx) >= Math.abs(dy)) return [{ axis: 'x', sign: Math.sign(dx) }];
    return Math.abs(dy) >= STROKE ? [{ axis: 'y', sign: Math.sign(dy) }] : [];
  });
  const turns = strokes.slice(1).filter(({ axis, sign }, index) => {
    const before = strokes[index]!;
    return axis === before.axis && sign !== before.sign;
  });
  return { strokes: strokes.length, turns: turns.length };
}

/** Tells from the pointer's way when it comes near, and when it teases. */
export class HoverWatch {
  private samples: Sample[] = [];
  private isNear = false;
  private lastNear: Ms = 0;
  private lastGreeting: Ms = 0;
  private lastTease: Ms = 0;
  private teases: Ms[] = [];
  private sulksUntil: Ms = 0;

  /** Each `x`, `y` is the pointer's offset from the character's middle. A reaction that may not play now is dropped. */
  move(sample: Sample, distance: number, on: FloatBehavior['interact'], mayPlay: () => boolean): Reaction | null {
    this.samples = [...this.samples.filter(({ at }) => sample.at - at <= TEASE_WINDOW_MS), sample];
    const greeting = on.approach ? this.greet(sample.at, distance, mayPlay) : null;
    return greeting ?? (on.tease ? this.tease(sample.at, distance, mayPlay) : null);
  }

  private greet(now: Ms, distance: number, mayPlay: () => boolean): Reaction | null {
    const wasNear = this.isNear;
    this.isNear = distance < (wasNear ? AWAY : NEAR);
    if (!this.isNear) return null;
    const away = now - this.lastNear;
    this.lastNear = now;
    if (wasNear || now - this.lastGreeting < GREET_PAUSE_MS || !mayPlay()) return null;
    this.lastGreeting = now;
    return away >= LONG_AWAY_MS ? GREET : GLANCE;
  }

  private tease(now: Ms, distance: number, mayPlay: () => boolean): Reaction | null {
    if (now < this.sulksUntil || now - this.lastTease < TEASE_PAUSE_MS || distance > TEASE_REACH) return null;
    const { strokes, turns } = countStrokes(this.samples);
    if (strokes < STROKES || turns < TURNS || !mayPlay()) return null;
    this.lastTease = now;
    this.teases = [...this.teases.filter((at) => now - at <= PATIENCE_MS), now];
    if (this.teases.length < PATIENCE) return TEASED;
    this.teases = [];
    this.sulksUntil = now + SULK_MS;
    return TANTRUM;
  }
}
