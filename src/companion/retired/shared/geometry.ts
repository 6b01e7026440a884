import { ownValue } from '../../../base/data/shared/objects';

export type Point = readonly [x: number, y: number];
/** A closed outline, never changed once built: the renderer compares outlines by identity. */
export type Ring = readonly Point[];
export type Pair = readonly [left: Ring, right: Ring];

/** The board is 240 × 240 units, y downward; the head's centre lies in its middle. */
export const C = 120;
export const R = 104;
export const BODY_N = 96;
export const EYE_N = 48;
export const MOUTH_N = 24;

/** Halves go up, and there is no -0. */
export const round2 = (value: number): number => Math.round(value * 100) / 100 + 0;

interface Placing {
  cx?: number;
  cy?: number;
  /** Turns the first point, in radians. */
  rot?: number;
}

interface Wave {
  amp?: number;
  k?: number;
  phase?: number;
}

export interface BodyShape extends Placing {
  type: string;
  r?: number;
  lobes?: number;
  amp?: number;
  flat?: number;
  inner?: number;
  points?: number;
  sharp?: number;
  waves?: readonly Wave[];
}

/** `bend`, `slope` in heights of the shape, `tilt` in degrees; a low `taper` rounds the ends, a high one points them. */
export interface Lens {
  w: number;
  h: number;
  bend?: number;
  slope?: number;
  taper?: number;
  shift?: number;
  tilt?: number;
}

export interface EyeLayout extends Lens {
  /** From the face's midline. */
  dx: number;
  cy: number;
}

export function sampleRadial(radius: (angle: number) => number, { cx = C, cy = C, rot = 0 }: Placing = {}): Ring {
  return Array.from({ length: BODY_N }, (_, i) => {
    const angle = (2 * Math.PI * i) / BODY_N - Math.PI / 2 + rot;
    const r = radius(angle);
    return [round2(cx + r * Math.cos(angle)), round2(cy + r * Math.sin(angle))];
  });
}

const BODY_GEN: Record<string, (shape: BodyShape) => (angle: number) => number> = {
  cloud: ({ r, lobes, amp = 0.075, flat = 0.1 }) => {
    const base = (r || 0.98) * R;
    return (angle) => {
      const scallop = Math.abs(Math.sin(((lobes || 7) * angle) / 2)) ** 1.4;
      const seat = 1 - flat * Math.max(0, Math.sin(angle)) ** 3;
      return base * seat * (1 + amp * scallop);
    };
  },
  star: ({ r, inner = 0.72, points, sharp = 0.55 }) => {
    const outer = (r || 1.04) * R;
    const valley = outer * inner;
    return (angle) => {
      const wave = 0.5 + 0.5 * Math.cos((points || 5) * (angle + Math.PI / 2));
      return valley + (outer - valley) * wave ** (1 + 3 * sharp);
    };
  },
  puff: ({ r, waves = [] }) => {
    const base = (r || 1) * R;
    return (angle) =>
      base * waves.reduce((sum, { amp = 0, k, phase = 0 }) => sum + amp * Math.sin((k || 2) * angle + phase), 1);
  },
};

export const bodyTypes = Object.keys(BODY_GEN);

export function buildBody(shape: BodyShape): Ring {
  const generator = ownValue(BODY_GEN, shape.type);
  if (!generator) throw new Error(`[FeelPals] 未知身体生成器：${shape.type}`);
  return sampleRadial(generator(shape), shape);
}

/** Along the upper edge from the outer end to the inner one, and back along the lower edge. */
export function lens(cx: number, cy: number, shape: Lens, mirror = 1): Ring {
  const { w, h, bend = 0, slope = 0, taper = 0.55, shift = 0, tilt = 0 } = shape;
  const side = mirror || 1;
  const turn = ((tilt * Math.PI) / 180) * side;
  return Array.from({ length: EYE_N }, (_, k) => {
    const angle = (2 * Math.PI * k) / EYE_N;
    const u = (1 - Math.cos(angle)) / 2;
    const arch = Math.sin(Math.PI * u);
    const middle = -bend * h * arch + slope * h * (u - 0.5);
    const half = (h / 2) * arch ** taper;
    const x = (u - 0.5) * w * side;
    const y = Math.sin(angle) >= 0 ? middle - half * (1 - shift) : middle + half * (1 + shift);
    return [round2(cx + x * Math.cos(turn) - y * Math.sin(turn)), round2(cy + x * Math.sin(turn) + y * Math.cos(turn))];
  });
}

/** Width and height as factors of the character's own eye. */
const EYE_SLOTS: Record<string, readonly [w: number, h: number]> = {
  calm: [1, 1],
  calm2: [0.96, 1.05],
  happy: [1.06, 0.7],
  happy2: [1.1, 0.6],
  wide: [1.12, 1.3],
  wide2: [1.05, 1.42],
  closed: [0.95, 0.12],
  closed2: [0.9, 0.1],
  sleepy: [1, 0.34],
  squint: [1.02, 0.5],
  squint2: [0.96, 0.44],
  angry: [1.02, 0.72],
  angry2: [0.98, 0.62],
  scan: [1.3, 0.46],
  scan2: [1.18, 0.56],
  scan3: [1.36, 0.38],
  listen: [0.78, 1.18],
  listen2: [0.72, 1.08],
  shy: [0.92, 0.6],
  sad: [0.95, 0.62],
};

export const eyeSlots = Object.keys(EYE_SLOTS);

const pairOf = (shape: Lens, { dx, cy }: EyeLayout): Pair => [lens(C - dx, cy, shape), lens(C + dx, cy, shape, -1)];

export function buildEyePair(slot: string, style: EyeLayout): Pair {
  const factors = ownValue(EYE_SLOTS, slot);
  if (!factors) throw new Error(`[FeelPals] 未知眼形槽位：${slot}`);
  return pairOf({ w: style.w * factors[0], h: style.h * factors[1], taper: 0.3 }, style);
}

export function buildEyeFamily(style: EyeLayout): Record<string, Pair> {
  return Object.fromEntries(eyeSlots.map((slot) => [slot, buildEyePair(slot, style)]));
}

export function buildCustomEyePair(shape: Partial<Lens>, style: EyeLayout): Pair {
  const { w, h, taper, tilt, bend } = style;
  return pairOf({ w, h, taper, tilt, bend, ...shape }, style);
}

type Mouth = Pick<Lens, 'w' | 'h' | 'bend' | 'taper'>;

/** From the left corner along the upper edge to the right one, and back; around the origin. */
function mouthLens({ w, h, bend = 0, taper = 0.8 }: Mouth): Ring {
  return Array.from({ length: MOUTH_N }, (_, k) => {
    const angle = (2 * Math.PI * k) / MOUTH_N;
    const u = (1 - Math.cos(angle)) / 2;
    const arch = Math.sin(Math.PI * u);
    const middle = -bend * Math.max(h, 4) * arch;
    const half = (h / 2) * arch ** taper;
    return [round2((u - 0.5) * w), round2(Math.sin(angle) >= 0 ? middle - half : middle + half)];
  });
}

/** For a mouth of width `b`: lines keep their height, round mouths grow with the width. */
const MOUTH_SLOTS: Record<string, (b: number) => Mouth> = {
  smile: (b) => ({ w: b, h: 3.2, bend: -0.9, taper: 0.9 }),
  grin: (b) => ({ w: 1.25 * b, h: 11, bend: -0.55, taper: 0.6 }),
  o: (b) => ({ w: 0.5 * b, h: 0.52 * b, bend: 0, taper: 0.4 }),
  flat: (b) => ({ w: 0.8 * b, h: 2.6, bend: 0, taper: 0.9 }),
  frown: (b) => ({ w: 0.85 * b, h: 3, bend: 0.85, taper: 0.9 }),
  wavy: (b) => ({ w: b, h: 3, bend: -0.15, taper: 0.5 }),
  pout: (b) => ({ w: 0.42 * b, h: 3.4, bend: 0.5, taper: 0.5 }),
  open: (b) => ({ w: 0.72 * b, h: 0.5 * b, bend: -0.25, taper: 0.45 }),
  dot: (b) => ({ w: 0.2 * b, h: 0.18 * b, bend: 0, taper: 0.4 }),
};

export const mouthSlots = Object.keys(MOUTH_SLOTS);

export function buildMouth(slot: string, { w }: { w: number }): Ring {
  return mouthLens((ownValue(MOUTH_SLOTS, slot) ?? MOUTH_SLOTS.flat!)(w));
}

export function buildCustomMouth(shape: Partial<Mouth>): Ring {
  return mouthLens({ w: 24, h: 3, bend: 0, taper: 0.8, ...shape });
}
