import type { EmotionRecord, Range } from '../emotion-records';

/**
 * One record without its `name` and `group`, since the wording and the grouping are kept apart
 * from the movement, in `EMOTION_TEXTS`, whose keys are the groups. Deriving the type from
 * `EmotionRecord` keeps the two in step: a field that is renamed or made stricter there turns up
 * here as a type error. `face` returns the same type, so the six fields it fills must by
 * themselves satisfy all that is required; whatever an entry adds after the spread, such as
 * `anims` or `sequence`, is optional.
 */
type Moves = Omit<EmotionRecord, 'name' | 'group'>;

/** Times in ms: of the cross-fade, between two of the eye shapes, and between two blinks. */
const face = (
  id: string,
  transition: number,
  mouth: string,
  pool: readonly string[],
  poolMs: Range,
  blinkMs: Range | null,
): Moves => ({ id, transition, mouth, pool, poolMs, blinkMs });

/**
 * Ranges run from low to high; equal ends, as in [800, 800], leave no spread. Frames start at 0
 * and their `at` rises. `settle` is 'base', 'hold' or an entry to go on to, whose id must exist
 * here: '01' and '07' lead to '02'. Where '14', '21' and '34' hold, the last frame repeats the
 * resting pose's colour, so change both together. '05' passes null for `blinkMs` and blinks
 * through `anims` instead: both eyes have an interval of 1600 and the right one is shifted by 800,
 * half of it, so they alternate; '36' does so with 1200 and 600.
 */
export const EMOTION_MOVES: readonly Moves[] = [
  {
    ...face('00', 900, 'flat', ['closed', 'closed2', 'sleepy'], [6000, 10000], null),
    gaze: false,
    openness: 0.08,
    body: { y: 4, rotate: -2, breathe: 0.018, color: '@dim', zzz: 1 },
    eyes: { both: { y: 4, lookY: 2 } },
    anims: [{ target: 'eyes', prop: 'y', type: 'sine', amp: 1.2, period: 3600 }],
  },
  {
    ...face('01', 320, 'o', ['closed'], [800, 800], null),
    sequence: {
      settle: { next: '02' },
      frames: [
        { at: 0, eyes: { both: { open: 0.1, y: 4 } } },
        { at: 420, eyes: { left: { open: 0.55, y: 2 }, right: { open: 0.12, y: 4 } } },
        { at: 820, eyes: { both: { open: 0.3, y: 3 } } },
        { at: 1400, eyes: { both: { open: 1, scaleX: 1.12, scaleY: 1.12, y: -2 } } },
        { at: 2100, eyes: { both: { open: 1, y: 0 } } },
      ],
    },
  },
  {
    ...face('02', 700, 'smile', ['calm', 'calm2'], [9000, 16000], [6000, 14000]),
    antics: true,
    body: { breathe: 0.012 },
    anims: [
      { target: 'eyes', prop: 'lookX', type: 'glance', amp: 10, period: 4800 },
      { target: 'eyes', prop: 'lookY', type: 'sine', amp: 2, period: 4100, phase: 1.1 },
    ],
  },
  {
    ...face('03', 420, 'o', ['wide', 'wide2', 'calm', 'scan'], [1800, 3200], [2500, 5500]),
    body: { rotate: 4, breathe: 0.01 },
    eyes: { both: { lookY: -1 } },
    anims: [{ target: 'eyes', prop: 'lookX', type: 'sine', amp: 2.4, period: 2800 }],
  },
  {
    ...face('04', 800, 'dot', ['sleepy', 'closed2', 'calm'], [3500, 6000], [4000, 8000]),
    antics: true,
    body: { rotate: -3, breathe: 0.008 },
    eyes: { left: { lookX: -4, lookY: 2 }, right: { lookX: 5, lookY: -1 } },
    anims: [{ target: 'eyes', prop: 'lookX', type: 'sine', amp: 3, period: 6800 }],
  },
  {
    ...face('05', 480, 'flat', ['calm', 'calm2'], [6000, 10000], null),
    anims: [
      { target: 'left', prop: 'open', type: 'blink', interval: 1600, dur: 700 },
      { target: 'right', prop: 'open', type: 'blink', interval: 1600, dur: 700, phaseMs: 800 },
      { target: 'eyes', prop: 'scale', type: 'pulse', amp: 0.04, period: 1600 },
    ],
  },
  {
    ...face('06', 1200, 'flat', ['sleepy', 'closed2', 'closed'], [4000, 8000], null),
    gaze: false,
    openness: 0.4,
    body: { y: 6, scale: 0.98, rotate: -1, breathe: 0.005, color: '@dim' },
    eyes: { both: { y: 5 } },
  },
  {
    ...face('07', 220, 'o', ['closed'], [800, 800], null),
    body: { breathe: 0.004 },
    anims: [
      { target: 'body', prop: 'x', type: 'jitter', amp: 4.5, speed: 10, decay: 1600 },
      { target: 'body', prop: 'rotate', type: 'jitter', amp: 3, speed: 8, decay: 1600 },
    ],
    sequence: {
      settle: { next: '02' },
      frames: [
        { at: 0, eyes: { both: { open: 0.1 } } },
        { at: 380, eyes: { left: { open: 0.4 }, right: { open: 0.12 } } },
        { at: 900, eyes: { both: { open: 0.7, y: 1 } } },
        { at: 1600, eyes: { both: { open: 1, scaleX: 1.08, scaleY: 1.08, y: -1 } } },
      ],
    },
  },
  {
    ...face('10', 380, 'grin', ['happy', 'happy2'], [2500, 4500], [2500, 5000]),
    antics: true,
    body: { y: -3, breathe: 0.014, color: '@soft' },
    eyes: { both: { y: -3 } },
    anims: [
      { target: 'eyes', prop: 'lookY', type: 'glance', amp: 6, period: 3000 },
      { target: 'body', prop: 'y', type: 'sine', amp: 2.2, period: 1400 },
    ],
  },
  {
    ...face('11', 420, 'wavy', ['squint', 'squint2', 'calm'], [2200, 3800], [2800, 5500]),
    body: { rotate: -8, breathe: 0.008 },
    eyes: { left: { y: -4, scaleX: 1.1, scaleY: 1.1 }, right: { y: 3, scaleX: 0.9, scaleY: 0.9, lookX: 3 } },
    anims: [{ target: 'body', prop: 'rotate', type: 'sine', amp: 1.4, period: 3200 }],
  },
  {
    ...face('12', 820, 'frown', ['sad', 'sleepy', 'closed2'], [4000, 7000], [4000, 8000]),
    body: { y: 5, rotate: -4, breathe: 0.007, color: '@dim' },
    eyes: { both: { y: 8, scaleX: 0.88, scaleY: 0.88, lookY: 4 } },
    face: { browVis: 1, browTilt: 10, browRaise: 2 },
    anims: [{ target: 'eyes', prop: 'y', type: 'sine', amp: 1.6, period: 3600 }],
  },
  {
    ...face('13', 180, 'open', ['wide', 'wide2'], [2500, 4000], [1800, 3500]),
    body: { y: -4, scale: 1.03, breathe: 0.006 },
    eyes: { both: { scaleX: 1.14, scaleY: 1.14, y: -2, lookY: -2 } },
    face: { browVis: 1, browRaise: 7 },
    sequence: {
      settle: 'base',
      frames: [
        { at: 0, eyes: { both: { scaleX: 0.92, scaleY: 0.92 } }, face: { browVis: 0 } },
        {
          at: 150,
          body: { y: -7, scale: 1.05 },
          eyes: { both: { scaleX: 1.45, scaleY: 1.45, y: -4 } },
          face: { browVis: 1, browRaise: 10, mouthSY: 1.3 },
        },
        { at: 420, eyes: { both: { scaleX: 1.22, scaleY: 1.22, y: -3 } }, face: { browVis: 1, browRaise: 7 } },
      ],
    },
  },
  {
    ...face('14', 560, 'pout', ['shy', 'calm', 'closed2'], [3000, 5500], [3000, 6000]),
    body: { rotate: 6, breathe: 0.012, color: '@blush' },
    eyes: { both: { y: 4, lookX: 8, lookY: 3 } },
    face: { blush: 1 },
    anims: [{ target: 'eyes', prop: 'lookX', type: 'sine', amp: 2, period: 2600 }],
    sequence: {
      settle: 'hold',
      frames: [
        { at: 0, body: { color: '@base' }, face: { blush: 0 } },
        { at: 1500, body: { color: '@blush' }, face: { blush: 1 } },
      ],
    },
  },
  {
    ...face('15', 900, 'flat', ['sleepy', 'closed2', 'closed'], [4000, 8000], null),
    openness: 0.55,
    body: { y: 4, rotate: -3, breathe: 0.016, color: '@dim' },
    eyes: { both: { y: 5, lookY: 3 } },
    anims: [{ target: 'eyes', prop: 'open', type: 'sine', amp: 0.06, period: 3400 }],
  },
  {
    ...face('16', 320, 'flat', ['angry2', 'squint', 'listen'], [1800, 3200], [2800, 5500]),
    body: { breathe: 0.004 },
    eyes: { left: { x: 4 }, right: { x: -4 } },
  },
  {
    ...face('17', 200, 'wavy', ['wide', 'wide2'], [900, 1800], [1200, 3000]),
    body: { breathe: 0.006 },
    face: { browVis: 1, browRaise: 5, browTilt: 8 },
    anims: [
      { target: 'eyes', prop: 'lookX', type: 'jitter', amp: 6, speed: 11 },
      { target: 'eyes', prop: 'lookY', type: 'jitter', amp: 4, speed: 9 },
      { target: 'body', prop: 'x', type: 'jitter', amp: 1.6, speed: 8 },
    ],
  },
  {
    ...face('18', 560, 'flat', ['squint', 'squint2', 'sad'], [2600, 4500], [4500, 8000]),
    body: { rotate: 10, y: 2, breathe: 0.01 },
    eyes: { both: { lookX: 7, lookY: -8 } },
    anims: [
      { target: 'eyes', prop: 'lookY', type: 'sine', amp: 1.6, period: 3000 },
      { target: 'body', prop: 'y', type: 'sine', amp: 1.2, period: 3000 },
    ],
  },
  {
    ...face('19', 580, 'smile', ['scan', 'calm', 'happy'], [3500, 6000], [3500, 7000]),
    antics: true,
    body: { breathe: 0.012, color: '@soft' },
    anims: [
      { target: 'eyes', prop: 'y', type: 'sine', amp: 5, period: 1050 },
      { target: 'body', prop: 'y', type: 'sine', amp: 1.6, period: 1050, phase: 0.6 },
    ],
  },
  {
    ...face('20', 480, 'wavy', ['squint', 'squint2', 'calm'], [2200, 3800], [2800, 5500]),
    body: { rotate: -5, breathe: 0.008 },
    eyes: {
      left: { scaleX: 1.16, scaleY: 1.16, y: -3, lookX: -3 },
      right: { scaleX: 0.8, scaleY: 0.8, y: 4, lookX: 5 },
    },
    anims: [
      { target: 'left', prop: 'lookX', type: 'sine', amp: 2.5, period: 3200 },
      { target: 'right', prop: 'lookX', type: 'sine', amp: 2.5, period: 3200, phase: 1.6 },
    ],
  },
  {
    ...face('21', 260, 'frown', ['angry', 'angry2'], [2200, 3800], [3500, 7000]),
    body: { y: 1, breathe: 0.004, color: '@angry' },
    face: { browVis: 1, browTilt: -14, browRaise: -2 },
    anims: [{ target: 'body', prop: 'x', type: 'jitter', amp: 1.1, speed: 7 }],
    sequence: {
      settle: 'hold',
      frames: [
        { at: 0, body: { color: '@base' }, face: { browVis: 0.4, browTilt: -6 } },
        { at: 250, body: { color: '@angry' }, face: { browVis: 1, browTilt: -14 } },
      ],
    },
  },
  {
    ...face('30', 480, 'dot', ['calm2', 'squint', 'listen', 'scan2'], [2000, 3600], [3500, 7000]),
    body: { rotate: -3, breathe: 0.01, orbit: 1 },
    eyes: { both: { lookY: -6, y: -2 } },
    anims: [{ target: 'eyes', prop: 'lookX', type: 'sine', amp: 9, period: 2600 }],
  },
  {
    ...face('31', 220, 'smile', ['happy', 'calm', 'calm2'], [4000, 8000], null),
    body: { breathe: 0.008 },
    sequence: {
      settle: 'base',
      frames: [
        { at: 0 },
        { at: 100, eyes: { both: { open: 0.1 } } },
        { at: 280, body: { y: -3 }, eyes: { both: { open: 1, scaleX: 1.12, scaleY: 1.12, y: -2 } } },
        { at: 700, eyes: { both: { open: 1 } } },
      ],
    },
  },
  {
    ...face('32', 360, 'flat', ['angry2', 'squint', 'listen'], [1800, 3200], [2800, 5500]),
    body: { breathe: 0.008 },
    anims: [
      { target: 'eyes', prop: 'lookX', type: 'sine', amp: 6, period: 1200 },
      { target: 'eyes', prop: 'lookY', type: 'sine', amp: 4, period: 900, phase: 0.8 },
    ],
  },
  {
    ...face('33', 240, 'grin', ['happy', 'happy2', 'calm'], [1400, 2600], [2200, 4500]),
    body: { spinFx: 1, confetti: 0.95 },
    eyes: { both: { y: -3 } },
    sequence: {
      settle: 'base',
      frames: [
        { at: 0, body: { y: 0 } },
        { at: 300, body: { y: -6 }, eyes: { both: { scaleX: 1.1, scaleY: 1.1, y: -5 } } },
        { at: 700, body: { y: -2 }, eyes: { both: { scaleX: 1.05, scaleY: 1.05, y: -4 } } },
        { at: 1100, body: { y: 0 } },
      ],
    },
  },
  {
    ...face('34', 220, 'wavy', ['wide', 'wide2'], [2000, 3600], null),
    body: { rotate: -6, color: '@alert' },
    eyes: { left: { y: -3, rotate: -6 }, right: { y: 4, rotate: 8 } },
    face: { browVis: 1, browTilt: -10 },
    anims: [{ target: 'eyes', prop: 'lookX', type: 'jitter', amp: 1.4, speed: 8, decay: 800 }],
    sequence: {
      settle: 'hold',
      frames: [
        { at: 0, body: { color: '@alert', rotate: -6 } },
        { at: 170, body: { color: '@base', rotate: -4 } },
        { at: 340, body: { color: '@alert', rotate: -7 } },
        { at: 510, body: { color: '@base', rotate: -5 } },
        { at: 700, body: { color: '@alert', rotate: -6 } },
      ],
    },
  },
  {
    ...face('35', 480, 'smile', ['listen', 'listen2', 'happy'], [2800, 5000], [3000, 7000]),
    body: { breathe: 0.01 },
    anims: [{ target: 'eyes', prop: 'lookY', type: 'sine', amp: 6, period: 2200 }],
  },
  {
    ...face('36', 380, 'dot', ['calm', 'calm2'], [6000, 10000], null),
    anims: [
      { target: 'left', prop: 'open', type: 'blink', interval: 1200, dur: 380 },
      { target: 'right', prop: 'open', type: 'blink', interval: 1200, dur: 380, phaseMs: 600 },
      { target: 'eyes', prop: 'lookX', type: 'sine', amp: 2, period: 2400 },
    ],
  },
  {
    ...face('37', 780, 'dot', ['listen', 'listen2', 'calm2'], [4000, 8000], null),
    body: { rotate: -2, breathe: 0.009 },
    eyes: { both: { lookY: -9, lookX: 3, y: -3 } },
    anims: [{ target: 'eyes', prop: 'lookY', type: 'sine', amp: 2.4, period: 4000 }],
  },
  {
    ...face('38', 380, 'frown', ['squint', 'squint2', 'sad'], [2600, 4500], [4500, 8000]),
    openness: 0.6,
    body: { y: 2, rotate: -2, color: '@dim' },
    eyes: { both: { lookY: 3, y: 2 } },
    sequence: {
      settle: 'base',
      frames: [
        { at: 0, body: { x: 0 } },
        { at: 130, body: { x: -9, rotate: -6 } },
        { at: 300, body: { x: 8, rotate: 2 } },
        { at: 470, body: { x: -6, rotate: -5 } },
        { at: 630, body: { x: 4, rotate: 0 } },
        { at: 800, body: { x: 0, rotate: -2 } },
      ],
    },
  },
  {
    ...face('39', 360, 'open', ['scan', 'scan2'], [4000, 8000], null),
    body: { breathe: 0.008 },
    eyes: { both: { y: -2 } },
    anims: [
      { target: 'face', prop: 'mouthSY', type: 'pulse', amp: 0.55, period: 340 },
      { target: 'body', prop: 'y', type: 'sine', amp: 1.2, period: 680 },
    ],
  },
  {
    ...face('40', 320, 'flat', ['scan', 'scan2', 'scan3', 'wide', 'squint'], [1000, 1800], [1600, 4000]),
    poolSpeed: 10,
    body: { breathe: 0.006 },
    anims: [{ target: 'eyes', prop: 'lookX', type: 'scan', amp: 11, period: 700 }],
  },
  {
    ...face('41', 280, 'flat', ['closed', 'closed2'], [6000, 9000], null),
    gaze: false,
    body: { y: 3, breathe: 0.004, color: '@off' },
    sequence: {
      settle: 'hold',
      frames: [
        { at: 0 },
        { at: 1500, body: { y: 4, scale: 0.97 }, eyes: { both: { scaleX: 0.6, scaleY: 0.6, open: 0.35, y: 3 } } },
      ],
    },
  },
];
