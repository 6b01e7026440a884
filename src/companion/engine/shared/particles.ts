/*
 * Creates and moves the short-lived shapes drawn around the character, from firework sparks and
 * smoke to tears, letters and hearts. The spawners turn random draws into fresh particles through
 * one helper that fills in the defaults, and they keep no state between calls. stepParticle then
 * advances a particle in place, while opacityOf, popScale and streakOf derive its look from age or
 * velocity and change nothing. Positions are laid out around a vertical axis at x = 120, with y
 * growing downwards. Drawing, removing dead particles and setting off a rocket's burst are left to
 * the caller.
 */
import type { Random } from '../../../base/data/shared/ids';
import { clamp, roundTo } from '../../../base/data/shared/numbers';
import { between, oneOf } from '../../../base/data/shared/random';
import { WATER } from './colors';
import type { Palette } from './features';

export type ParticleShape = 'circle' | 'ring' | 'line' | 'z' | 'qm' | 'star' | 'heart' | 'drop' | 'note' | 'ha' | 'hi';

/** Drawing units, seconds and degrees. */
export interface Particle {
  shape: ParticleShape;
  /** Written to the element as `data-kind`. */
  kind?: string;
  x: number;
  y: number;
  vx: number;
  vy: number;
  /** Pulls down; negative lifts. */
  grav?: number;
  /**
   * Rate of exponential slowing per second: at 1.1 about a third of the speed is left after one
   * second. It acts on vx and vy, not on the spin.
   */
  drag?: number;
  /**
   * Peak sideways speed, not distance: the path swings by about sway / swayFreq to either side of
   * its middle.
   */
  sway?: number;
  /**
   * Radians per second, 3 when absent.
   */
  swayFreq?: number;
  rot: number;
  vr: number;
  /** Radius, or the size factor of a glyph. */
  r: number;
  grow?: number;
  len?: number;
  color?: string;
  stroke?: string;
  sw?: number;
  /**
   * Must be above zero, because opacityOf divides by it.
   */
  life: number;
  age: number;
  /** Small: bright until late. */
  fadePow?: number;
  /** Behind the character. */
  back?: boolean;
  /** A line that points and stretches along its way. */
  streak?: boolean;
  /** Bursts in this colour when it dies. */
  burst?: { hue: string };
}

// These three read the same on every body colour.
export const GOLD = '#FFC93C';
export const ANGER = '#FF5A5A';

export type EffectColors = Pick<Palette, 'accent' | 'cheek' | 'ink'>;

/** False when it has died; then nothing but its age has changed. */
export function stepParticle(p: Particle, dt: number): boolean {
  // Age moves first, so a particle that reaches its life in this step stays where it was last
  // drawn, and a burst can start from that spot.
  p.age += dt;
  if (p.age >= p.life) return false;
  p.vy += (p.grav ?? 0) * dt;
  // The exponential makes the slowing independent of the frame rate: two steps of 0.01 s keep as
  // much speed as one of 0.02 s. It also can't turn the velocity round, however long the step.
  const kept = Math.exp(-(p.drag ?? 0) * dt);
  p.vx *= kept;
  p.vy *= kept;
  p.x += p.vx * dt + Math.sin(p.age * (p.swayFreq ?? 3)) * (p.sway ?? 0) * dt;
  p.y += p.vy * dt;
  p.rot += p.vr * dt;
  p.r += (p.grow ?? 0) * dt;
  return true;
}

export function opacityOf({ age, life, fadePow = 1 }: Particle): number {
  // Fades in over the first 0.12 s and out over the whole life. Halfway through, a fadePow of 0.35
  // still leaves about 0.78, while 1.5 leaves about 0.35. The floor at 0 matters once age passes
  // life: a negative base with a fractional power would give NaN.
  return Math.min(1, age / 0.12) * Math.max(0, 1 - age / life) ** fadePow;
}

/** Up to size 1 within 0.3 s, with a small overshoot. */
export function popScale(age: number): number {
  // u runs from -1 at birth to 0 at 0.3 s and stays there, so older particles keep size 1.
  const u = Math.min(1, age / 0.3) - 1;
  // The cubic starts at 0, peaks near 1.1 at about 0.17 s and settles at 1. The floor of 0.05
  // keeps the scale from being zero at birth.
  return Math.max(0.05, 1 + 2.70158 * u ** 3 + 1.70158 * u ** 2);
}

/** A streak's direction, its line being drawn upright, and its length. */
export function streakOf({ vx, vy }: Particle): { rot: number; len: number } {
  // Straight up, with vx 0 and vy -100, atan2 gives -90 degrees, so the added 90 leaves the
  // upright line unturned, and its length is 10. The length stops changing below a speed of 30 and
  // above 110.
  return { rot: (Math.atan2(vy, vx) * 180) / Math.PI + 90, len: clamp(0.1 * Math.hypot(vx, vy), 3, 11) };
}

const times = <T>(count: number, make: (i: number) => T): T[] => Array.from({ length: count }, (_, i) => make(i));

/**
 * The extras are spread last, so they replace the defaults, including r and the zero velocities.
 */
const particle = (shape: ParticleShape, x: number, y: number, life: number, more: Partial<Particle>): Particle => ({
  shape,
  x,
  y,
  vx: 0,
  vy: 0,
  rot: 0,
  vr: 0,
  r: 1,
  age: 0,
  life,
  ...more,
});

/** Seconds from the start of a show of 6 to 9 rockets. */
export function scheduleFireworks(rng: Random): number[] {
  const shots = [0];
  // The test comes before the step, so the last shot falls at or after 3.05 s, by 3.8 s at the
  // latest. Gaps of 0.75 s give 6 shots and gaps of 0.42 s give 9.
  for (let t = 0; t < 3.05; ) {
    t += between(rng, 0.42, 0.75);
    shots.push(roundTo(t, 3));
  }
  return shots;
}

/** The palette's own colours would be lost on a light page. */
const FIREWORKS = [GOLD, WATER, ANGER];

/** Rises beside the body and dies at its highest point. */
export function spawnRocket(rng: Random): Particle[] {
  const x = rng() < 0.5 ? between(rng, 40, 76) : between(rng, 164, 200);
  const y = between(rng, 196, 206);
  // The launch speed that just reaches the chosen height under a gravity of 200. Climbing 150
  // units takes a speed of about 245 and lasts about 1.22 s. The 200 here, in grav and in the
  // lifetime must change together, and drag would spoil the sum.
  const vy = -Math.sqrt(2 * 200 * (y - between(rng, 24, 50)));
  const hue = oneOf(FIREWORKS, rng);
  const look = { kind: 'rocket', stroke: hue, sw: 3, back: true, fadePow: 0.35, burst: { hue } };
  const motion = { vx: between(rng, -9, 9), vy, grav: 200, rot: between(rng, -6, 6), len: between(rng, 9, 13) };
  return [particle('line', x, y, -vy / 200, { ...motion, ...look })];
}

export function spawnBurst(rng: Random, x: number, y: number, hue: string): Particle[] {
  const count = Math.round(between(rng, 11, 14));
  const sparks = times(count, (i) => {
    // Even spacing with a little jitter. With 14 sparks the spacing is about 0.45 rad and two
    // neighbours can close in by 0.3 at most, so they never swap places.
    const angle = (2 * Math.PI * i) / count + between(rng, -0.15, 0.15);
    const speed = between(rng, 80, 135);
    return particle('line', x + between(rng, -1.5, 1.5), y + between(rng, -1.5, 1.5), between(rng, 0.65, 0.95), {
      kind: 'spark',
      vx: Math.cos(angle) * speed,
      vy: Math.sin(angle) * speed,
      grav: 85,
      drag: 1.1,
      stroke: hue,
      sw: 3.2,
      fadePow: 0.8,
      back: true,
      streak: true,
    });
  });
  // About one burst in three also gets a ring, which grows from radius 3 to about 20 in its 0.32
  // s.
  if (rng() >= 0.35) return sparks;
  const flash = { vy: -6, r: 3, grow: 55, fadePow: 1.2, stroke: hue, sw: 2.2, back: true };
  return [...sparks, particle('ring', x, y, 0.32, flash)];
}

/** Smoke around the feet, and sparkles. */
export function spawnEntrance(rng: Random, { accent, ink }: EffectColors): Particle[] {
  const smoke = times(7, (i) => {
    const angle = (2 * Math.PI * i) / 7;
    // The same cosine sets the starting side and the sign of vx, so each puff drifts away from the
    // axis. The small sine factor below flattens the circle into an ellipse on the ground.
    const x = 120 + Math.cos(angle) * between(rng, 55, 80);
    return particle('ring', x, 192 + 6 * Math.sin(angle), between(rng, 0.55, 0.85), {
      vx: Math.cos(angle) * between(rng, 18, 40),
      vy: between(rng, -34, -12),
      grav: -14,
      drag: 1.8,
      r: between(rng, 5, 8),
      grow: between(rng, 10, 16),
      fadePow: 1.4,
      stroke: ink,
      sw: 2.6,
    });
  });
  const sparkles = times(4, () =>
    particle('circle', between(rng, 88, 152), between(rng, 96, 130), between(rng, 0.5, 0.8), {
      vx: between(rng, -12, 12),
      vy: between(rng, -46, -26),
      drag: 0.6,
      r: between(rng, 1.6, 2.6),
      color: accent,
    }),
  );
  return [...smoke, ...sparkles];
}

/** Beside the ears of every animal. */
export function spawnZ(rng: Random, ink: string): Particle[] {
  return [
    particle('z', 199, 70, between(rng, 1.9, 2.4), {
      vx: between(rng, 5, 9),
      vy: between(rng, -16, -11),
      sway: between(rng, 3, 6),
      swayFreq: between(rng, 2, 3.4),
      rot: between(rng, -10, 10),
      vr: between(rng, -14, 14),
      r: 5,
      grow: between(rng, 0.4, 1.2),
      stroke: ink,
      sw: 2.6,
    }),
  ];
}

/** Over the side away from a tilt of this sign. */
export function spawnQuestion(rng: Random, ink: string, sign: number): Particle[] {
  // Only exactly 1 counts as positive; 0 and -1 both put the mark on the right.
  const x = (sign === 1 ? 84 : 160) + between(rng, -4, 4);
  return [
    particle('qm', x, between(rng, 27, 32), between(rng, 1, 1.3), {
      vx: between(rng, -2, 2),
      vy: between(rng, -10, -6),
      sway: between(rng, 1.5, 3),
      swayFreq: between(rng, 1.6, 2.6),
      rot: between(rng, -10, 10),
      vr: between(rng, -8, 8),
      fadePow: 0.9,
      stroke: ink,
      sw: 3,
    }),
  ];
}

/** Steps 1, 2, 3 … read as a growing chain. */
export function spawnThought(rng: Random, ink: string, step?: number): Particle[] {
  // A missing step and step 0 both count as the first. Before jitter, step 1 sits at (154.8, 73.4)
  // with radius 6.6 and step 3 at (164.4, 64.2) with radius 10.8.
  const k = step || 1;
  const x = 150 + 4.8 * k + between(rng, -3, 3);
  return [
    particle('ring', x, 78 - 4.6 * k + between(rng, -3, 3), between(rng, 0.95, 1.25), {
      vx: between(rng, 9, 14),
      vy: between(rng, -26, -18),
      grav: -8,
      drag: 0.35,
      r: 4.5 + 2.1 * k + between(rng, -0.4, 0.4),
      grow: between(rng, 2.6, 3.8),
      fadePow: 1.2,
      stroke: ink,
      sw: 3,
    }),
  ];
}

const OVER_HEAD = [
  [97, 31],
  [111, 22],
  [129, 35],
  [143, 25],
] as const;
const BESIDE_HEAD = [
  [64, 72],
  [53, 86],
  [43, 100],
  [176, 72],
  [187, 86],
  [197, 100],
] as const;

/** "v": four over the head; else three at each side. */
export function spawnSpeedLines(rng: Random, ink: string, direction: string): Particle[] {
  const look = { stroke: ink, sw: 2.4, drag: 0.4, fadePow: 1.5 };
  if (direction === 'v')
    return OVER_HEAD.map(([x, y]) =>
      particle('line', x + between(rng, -3, 3), y + between(rng, -2, 2), between(rng, 0.3, 0.42), {
        ...look,
        vy: between(rng, -5, 0),
        rot: between(rng, -8, 8),
        len: between(rng, 10, 16),
      }),
    );
  // The lines lie nearly flat, being upright ones turned by 90 degrees, and move outwards from the
  // axis on both sides.
  return BESIDE_HEAD.map(([x, y]) =>
    particle('line', x + between(rng, -2, 2), y + between(rng, -3, 3), between(rng, 0.3, 0.45), {
      ...look,
      vx: (x < 120 ? -1 : 1) * between(rng, 8, 18),
      rot: 90 + between(rng, -5, 5),
      len: between(rng, 10, 16),
    }),
  );
}

export function spawnTear(rng: Random, ink: string): Particle[] {
  // One tear for each side, mirrored by the sign. It first rises a few units, then gravity wins
  // after less than 0.3 s and it falls in an arc.
  return [-1, 1].map((side) =>
    particle('drop', 120 + side * between(rng, 35, 39), between(rng, 122, 128), between(rng, 0.7, 0.95), {
      kind: 'tear',
      vx: side * between(rng, 40, 54),
      vy: between(rng, -42, -30),
      grav: 150,
      drag: 0.15,
      rot: side * between(rng, 8, 16),
      r: between(rng, 0.95, 1.2),
      fadePow: 1.1,
      color: WATER,
      stroke: ink,
      sw: 2,
    }),
  );
}

/** Odd ones on the left, even ones on the right. */
export function spawnHa(rng: Random, ink: string, i = 0): Particle[] {
  // Without an index the laugh appears on the right; a caller has to count i up to make the sides
  // alternate.
  const side = i % 2 === 0 ? 1 : -1;
  return [
    particle('ha', 120 + side * between(rng, 52, 62), between(rng, 56, 70), between(rng, 0.85, 1.1), {
      kind: 'ha',
      vx: side * between(rng, 8, 15),
      vy: between(rng, -30, -22),
      rot: between(rng, -10, 10),
      vr: side * between(rng, 6, 14),
      r: between(rng, 1.5, 2),
      grow: between(rng, 0.2, 0.4),
      fadePow: 1.1,
      stroke: ink,
      sw: 3.6,
    }),
  ];
}

/** Leaves the corner of the mouth. */
export function spawnNote(rng: Random, ink: string): Particle[] {
  return [
    particle('note', between(rng, 142, 152), between(rng, 128, 138), between(rng, 1.1, 1.45), {
      kind: 'note',
      vx: between(rng, 26, 38),
      vy: between(rng, -26, -18),
      grav: -4,
      drag: 0.1,
      sway: between(rng, 4, 7),
      swayFreq: between(rng, 2, 3.2),
      rot: between(rng, -14, 14),
      vr: between(rng, 14, 30),
      r: between(rng, 1.25, 1.55),
      stroke: ink,
      sw: 3.4,
    }),
  ];
}

export function spawnHeart(rng: Random, { cheek, ink }: EffectColors): Particle[] {
  return [
    particle('heart', between(rng, 142, 152), between(rng, 72, 80), between(rng, 1, 1.3), {
      kind: 'heart',
      vx: between(rng, 5, 11),
      vy: between(rng, -20, -14),
      sway: between(rng, 2, 4),
      swayFreq: between(rng, 1.8, 2.8),
      rot: between(rng, -12, 12),
      vr: between(rng, -8, 8),
      r: between(rng, 1, 1.3),
      grow: between(rng, 0.15, 0.3),
      color: cheek,
      stroke: ink,
      sw: 2.4,
    }),
  ];
}

export function spawnHi(rng: Random, ink: string): Particle[] {
  const side = rng() < 0.5 ? -1 : 1;
  return [
    particle('hi', 120 + side * between(rng, 52, 62), between(rng, 34, 44), between(rng, 1, 1.3), {
      kind: 'hi',
      vx: side * between(rng, 2, 6),
      vy: between(rng, -14, -9),
      sway: between(rng, 2, 4),
      swayFreq: between(rng, 1.6, 2.6),
      rot: between(rng, -8, 8),
      vr: between(rng, -6, 6),
      fadePow: 0.9,
      stroke: ink,
      sw: 3.4,
    }),
  ];
}

export function spawnShiverLines(rng: Random, ink: string): Particle[] {
  return [-1, 1].flatMap((side) =>
    times(3, (j) => {
      // The three lines on a side step outwards from 52 units off the axis, to between 64 and 70
      // for the last one, before jitter.
      const x = 120 + side * (52 + j * between(rng, 6, 9)) + between(rng, -2, 2);
      return particle('line', x, between(rng, 100, 148), between(rng, 0.28, 0.4), {
        kind: 'shiver',
        vx: side * between(rng, 6, 14),
        drag: 0.4,
        rot: between(rng, -7, 7),
        len: between(rng, 9, 14),
        fadePow: 1.5,
        stroke: ink,
        sw: 2.4,
      });
    }),
  );
}

/** Each step is one place further around the head. */
export function spawnOrbitStar(rng: Random, { ink }: EffectColors, step?: number): Particle[] {
  // Angles are in radians, and a missing step or step 0 counts as 1. Step 1 gives 0.55, which is
  // about (147, 57) on an ellipse 32 wide and 10 high to each side of its centre. A full round
  // takes about 5.5 steps, so the next round does not land on the same places.
  const angle = -0.6 + 1.15 * (step || 1);
  const x = 120 + 32 * Math.cos(angle) + between(rng, -2, 2);
  return [
    particle('star', x, 52 + 10 * Math.sin(angle) + between(rng, -2, 2), between(rng, 0.6, 0.8), {
      kind: 'star',
      vx: between(rng, -3, 3),
      vy: between(rng, -6, -2),
      rot: between(rng, -20, 20),
      vr: between(rng, 140, 220),
      r: between(rng, 0.8, 1.05),
      fadePow: 1.1,
      color: GOLD,
      stroke: ink,
      sw: 2.2,
    }),
  ];
}
