/*
 * Holds the short actions as plain data. A script is a list of keyframes with targets for the
 * spring channels, and further tables, keyed by the same names, add a pivot, a path for the eyes
 * and an emotion. An action may lack a pivot or a gaze. The emotion table also knows poke,
 * celebrate and entrance, which have no keyframes here.
 */
import type { Channel } from './springs';

type Targets = Partial<Record<Channel, number>>;

/** Seconds from the antic's start; channels that aren't named go back to rest. */
export interface Keyframe {
  at: number;
  /**
   * A value that should last has to be named again in each frame: tilt repeats its 4 at 0.85 s. An
   * empty object lets go of everything, and every script closes with one.
   */
  ch: Targets;
}

/**
 * Rows keep their order and are not sorted; the scripts list their times ascending.
 */
const frames = (...rows: [at: number, ch: Targets][]): Keyframe[] => rows.map(([at, ch]) => ({ at, ch }));

/**
 * Frame i comes at pause * i, beginning with the even pose. For cry, 8 frames 0.25 apart run from
 * 0 to 1.75 s, and rest follows at 2.2. Nothing checks restAt, so it has to lie beyond pause *
 * (count - 1), or the rest would come before the last pose.
 */
const alternating = (count: number, pause: number, even: Targets, odd: Targets, restAt: number): Keyframe[] => [
  ...Array.from({ length: count }, (_, i) => ({ at: pause * i, ch: i % 2 === 0 ? even : odd })),
  { at: restAt, ch: {} },
];

/**
 * The shared poses stand in several frames as one and the same object, so code that plays them
 * must not write to them.
 */
const SOB: Targets = { squashY: 0.955, y: 1.2 };
const SOB_END: Targets = { squashY: 1.02, y: -0.8 };
/**
 * A squashY below 1 goes with a squashX above 1, so that the body widens while it flattens and
 * does not seem to shrink.
 */
const STAMP: Targets = { squashY: 0.9, squashX: 1.05, y: 2.2 };
const LEAN: Targets = { squashY: 0.96, squashX: 1.025, tilt: 2.5, y: 1.4 };
/**
 * Only the part common to both shiver frames. It is spread into each, because a channel named in
 * just one of them would go back to rest in the other.
 */
const SHAKEN: Targets = { squashY: 0.975, squashX: 1.03 };

/** Short scripted actions. Each ends at rest. */
export const ANTICS: Record<string, Keyframe[]> = {
  nod: frames(
    [0, { pitch: 1, squashY: 0.94, squashX: 1.02, y: 1.2 }],
    [0.2, { pitch: -0.3, y: -0.6 }],
    [0.36, { pitch: 0.35 }],
    [0.54, {}],
  ),
  shake: frames(
    [0, { yaw: -1, tilt: -3 }],
    [0.16, { yaw: 1, tilt: 3 }],
    [0.32, { yaw: -0.85, tilt: -2.5 }],
    [0.48, { yaw: 0.7, tilt: 2 }],
    [0.64, {}],
  ),
  tilt: frames([0, { tilt: 4 }], [0.85, { tilt: 4 }], [1.15, {}]),
  hop: frames(
    [0, { squashY: 0.84, squashX: 1.08, y: 3 }],
    [0.08, { squashY: 1.14, squashX: 0.92, y: -20 }],
    [0.22, { squashY: 1.05, squashX: 0.98, y: -20 }],
    [0.32, { squashY: 0.86, squashX: 1.1, y: 2.5 }],
    [0.44, { squashY: 1.04, squashX: 0.98, y: -3 }],
    [0.62, {}],
  ),
  think: frames([0, { pitch: -0.16, tilt: 2 }], [1.7, { pitch: -0.22, tilt: 2.5 }], [2.3, {}]),
  greet: frames(
    [0, { pitch: 0.85, squashY: 0.95, y: 1.2 }],
    [0.22, { pitch: -0.35 }],
    [0.4, { pitch: 0.55 }],
    [0.6, { squashY: 0.9, squashX: 1.06, y: 2 }],
    [0.78, { squashY: 1.06, squashX: 0.96, y: -8 }],
    [1, {}],
  ),
  glance: frames(
    [0, { yaw: -0.55, tilt: -2 }],
    [0.55, { yaw: -0.55, tilt: -2 }],
    [0.75, { yaw: 0.55, tilt: 2 }],
    [1.3, { yaw: 0.55, tilt: 2 }],
    [1.5, {}],
  ),
  cry: alternating(8, 0.25, SOB, SOB_END, 2.2),
  tantrum: frames(
    [0, STAMP],
    [0.2, { squashY: 1.02 }],
    [0.45, STAMP],
    [0.65, { squashY: 1.02 }],
    [0.9, { squashY: 0.88, squashX: 1.08, y: 2.5 }],
    [1.1, { squashY: 1.08, squashX: 0.94, y: -9 }],
    [1.45, {}],
  ),
  sing: frames(
    [0, { tilt: -3.2 }],
    [0.5, { tilt: 3.2, y: -0.8 }],
    [1, { tilt: -3.2 }],
    [1.5, { tilt: 3.2, y: -0.8 }],
    [2, { tilt: -2.5 }],
    [2.4, {}],
  ),
  pat: frames([0, LEAN], [1.1, LEAN], [1.4, {}]),
  whirl: frames(
    [0, { yaw: -0.75, tilt: -4 }],
    [0.5, { yaw: 0.6, tilt: 3 }],
    [1, { yaw: -0.45, tilt: -2 }],
    [1.5, { yaw: 0.3, tilt: 1.5 }],
    [2, { yaw: -0.18, tilt: -1 }],
    [2.45, { yaw: 0.1, tilt: 0.6 }],
    [2.85, {}],
  ),
  shiver: alternating(16, 0.07, { ...SHAKEN, tilt: -2.2, y: 0 }, { ...SHAKEN, tilt: 2.2, y: 0.6 }, 1.35),
  dash: alternating(
    12,
    0.12,
    { squashY: 0.94, squashX: 1.04, y: 1.6 },
    { squashY: 1.03, squashX: 0.98, y: -2.6 },
    1.65,
  ),
  laugh: alternating(10, 0.16, { pitch: 0.45, squashY: 0.97 }, { pitch: -0.5, squashY: 1.02 }, 2),
};

/**
 * Low on the drawing's axis, so that a squash brings the top down towards the ground instead of
 * drawing both ends to the middle. The entries below share this one array.
 */
const FEET: [number, number] = [120, 195];

/** What the body turns and squashes about; the others use the drawing's centre. */
export const ANTIC_PIVOT: Record<string, [x: number, y: number]> = {
  nod: FEET,
  shake: FEET,
  tantrum: FEET,
  dash: FEET,
};

/** Where the eyes look meanwhile, -1 to 1, up being negative. The last point brings them back. */
export const ANTIC_GAZE: Record<string, { at: number; x: number; y: number }[]> = {
  think: [
    { at: 0.15, x: -0.65, y: -0.7 },
    { at: 0.95, x: 0.55, y: -0.8 },
    { at: 1.7, x: -0.2, y: -0.35 },
    { at: 2.2, x: 0, y: 0 },
  ],
  glance: [
    { at: 0.12, x: -0.85, y: -0.15 },
    { at: 0.62, x: -0.85, y: -0.2 },
    { at: 0.82, x: 0.85, y: -0.2 },
    { at: 1.35, x: 0.85, y: -0.15 },
    { at: 1.48, x: 0, y: 0 },
  ],
};

/** The emotion worn meanwhile. */
export const ANTIC_EMO: Record<string, string> = {
  nod: 'happy',
  shake: 'angry',
  tilt: 'sad',
  hop: 'happy',
  think: 'calm',
  greet: 'happy',
  glance: 'doubt',
  cry: 'wronged',
  tantrum: 'angry',
  sing: 'surprise',
  pat: 'shy',
  whirl: 'dizzy',
  shiver: 'wronged',
  dash: 'happy',
  laugh: 'happy',
  poke: 'shy',
  celebrate: 'happy',
  entrance: 'happy',
};
