import type { AccessoryId, AppearanceSpec, FaceId, MouthId } from '../../../shell/store/shared/records';
import { ACCESSORIES } from './accessories';
import type { Point } from './sketch';

export { ACCESSORIES } from './accessories';
export { INK, WHITE } from './colors';
export { EMOTION_IDS, EMOTION_LABELS, EMOTIONS } from './emotions';

export type BodyId = NonNullable<AppearanceSpec['body']>;

export interface Body {
  id: BodyId;
  name: string;
  /** The animal's character in a word. */
  alias: string;
  shape: BodyId;
  color: string;
  /** Floppy ears, inner ears, belly. */
  traitA: string;
  cheek: string;
  /** Accessories, and the duck's beak. */
  accent: string;
  /** The eyes worn when the look names none; with this mouth they make a soul match. */
  persona: { face: FaceId; mouth: MouthId };
}

interface Highlight {
  r: number;
  dx: number;
  dy: number;
}

/** Eyes in face units. `dx` is each eye's distance from the axis. */
export interface Eye {
  /** A scribbled dot, an upright ellipse, or a white eye with a pupil. */
  kind: 'dot' | 'oval' | 'open';
  dx: number;
  dy: number;
  r?: number;
  rx?: number;
  ry?: number;
  /** Degrees; raises the outer corner. */
  rot?: number;
  sw?: number;
  hl?: Highlight;
  pupil?: { r: number; dy: number };
  /** A tired eyelid; a positive tilt lowers its outer end. */
  lid?: { dy: number; len: number; tilt: number };
}

export interface Face {
  id: FaceId;
  name: string;
  note: string;
  eye: Eye;
  blush: { dx: number; dy: number; rx: number; ry: number; opacity: number };
}

export interface Mouth {
  id: MouthId;
  name: string;
  /** Below the eyes, in drawing units. */
  dy: number;
  /** A line through these points, or a ring of radius `r`. */
  kind: 'pts' | 'circle';
  pts?: Point[];
  r?: number;
}

// The order of every table counts: the gacha draws by position, and the dex shows them so.

export const BODIES: Record<BodyId, Body> = {
  dog: {
    id: 'dog',
    name: '小狗',
    alias: '丧萌',
    shape: 'dog',
    color: '#FFF8EC',
    traitA: '#EFDCBF',
    cheek: '#F6BFA9',
    accent: '#9DB8D2',
    persona: { face: 'droopy', mouth: 'flat' },
  },
  cat: {
    id: 'cat',
    name: '小猫',
    alias: '傲娇',
    shape: 'cat',
    color: '#F8F1E4',
    traitA: '#F3BFAA',
    cheek: '#F3B4A2',
    accent: '#AFC9A0',
    persona: { face: 'almond', mouth: 'smirk' },
  },
  rabbit: {
    id: 'rabbit',
    name: '小兔',
    alias: '软糯',
    shape: 'rabbit',
    color: '#FFF7F3',
    traitA: '#F6C2C8',
    cheek: '#F5BCC4',
    accent: '#BFE3D0',
    persona: { face: 'bean', mouth: 'smile' },
  },
  bear: {
    id: 'bear',
    name: '小熊',
    alias: '困困',
    shape: 'bear',
    color: '#F6EBD7',
    traitA: '#F2E6CF',
    cheek: '#EFB29A',
    accent: '#AFC4DB',
    persona: { face: 'dot', mouth: 'flat' },
  },
  duck: {
    id: 'duck',
    name: '小鸭',
    alias: '呆萌',
    shape: 'duck',
    color: '#FBF2D2',
    traitA: '#FBF2D2',
    cheek: '#F5C1A8',
    accent: '#F0A868',
    persona: { face: 'wide', mouth: 'oh' },
  },
};

export const FACES: Record<FaceId, Face> = {
  dot: {
    id: 'dot',
    name: '点点眼',
    note: '两颗小圆点,最简最丧,小熊本命',
    eye: { kind: 'dot', dx: 24, dy: 0, r: 6.2, rot: 0 },
    blush: { dx: 40, dy: 17, rx: 10, ry: 6.5, opacity: 0.8 },
  },
  bean: {
    id: 'bean',
    name: '豆豆眼',
    note: '圆豆 + 白高光,软糯基础款',
    eye: { kind: 'dot', dx: 25, dy: 0, r: 8.2, rot: 0, hl: { r: 2.6, dx: -2.4, dy: -2.6 } },
    blush: { dx: 42, dy: 18, rx: 10.5, ry: 6.5, opacity: 0.85 },
  },
  droopy: {
    id: 'droopy',
    name: '丧丧眼',
    note: '圆点 + 耷拉眼皮线,无精打采,小狗本命',
    eye: {
      kind: 'dot',
      dx: 24,
      dy: 0,
      r: 6.4,
      rot: 0,
      hl: { r: 1.9, dx: -1.8, dy: -2 },
      lid: { dy: -9.5, len: 15, tilt: 14 },
    },
    blush: { dx: 40, dy: 17, rx: 10, ry: 6.5, opacity: 0.8 },
  },
  almond: {
    id: 'almond',
    name: '上挑杏眼',
    note: '实心竖椭圆,外角上挑,小猫本命傲娇眼',
    eye: { kind: 'oval', dx: 24, dy: 0, rx: 7.6, ry: 11.5, rot: 12, hl: { r: 2.2, dx: -1.8, dy: -4.4 } },
    blush: { dx: 41, dy: 18, rx: 10, ry: 6.5, opacity: 0.8 },
  },
  wide: {
    id: 'wide',
    name: '呆圆眼',
    note: '白底圆睁 + 小瞳孔,呆滞放空,小鸭本命',
    eye: {
      kind: 'open',
      dx: 25,
      dy: 0,
      rx: 9.5,
      ry: 10,
      sw: 3.4,
      pupil: { r: 3.6, dy: 0.5 },
      hl: { r: 1.7, dx: -2.6, dy: -3.2 },
    },
    blush: { dx: 41, dy: 18, rx: 10, ry: 6.5, opacity: 0.75 },
  },
};

const lineMouth = (id: MouthId, name: string, dy: number, ...pts: Point[]): Mouth => ({
  id,
  name,
  dy,
  kind: 'pts',
  pts,
});

export const MOUTHS: Record<MouthId, Mouth> = {
  flat: lineMouth('flat', '丧平嘴', 32, [-14, 1], [-4, 0.5], [14, -1]),
  smile: lineMouth('smile', '弯弯笑', 33, [-15, 0], [-6, 7], [5, 7], [15, -0.5]),
  catm: lineMouth('catm', '猫咪 w', 32, [-13, 0], [-6.5, 6.5], [0, 0.5], [6.5, 6.8], [13, 0]),
  oh: { id: 'oh', name: '小圆口', dy: 34, kind: 'circle', r: 6 },
  frown: lineMouth('frown', '下弯嘴', 33, [-14, -3], [0, -8.5], [14, -3]),
  wave: lineMouth('wave', '哼歌嘴', 33, [-16, 0], [-8, 5.5], [0, -0.5], [8, -5], [16, 1.5]),
  smirk: lineMouth('smirk', '单边翘', 32, [-13, 3], [0, 6.5], [15, -3.5]),
};

/** The id of a plain or placed part, as stored or imported. */
export function partId(part: unknown): string | undefined {
  const id = typeof part === 'object' && part !== null && 'id' in part ? part.id : part;
  return typeof id === 'string' ? id : undefined;
}

const keysOf = <Id extends string>(table: Record<Id, unknown>): Id[] => Object.keys(table) as Id[];

export const bodyIds: BodyId[] = keysOf(BODIES);
export const faceIds: FaceId[] = keysOf(FACES);
export const mouthIds: MouthId[] = keysOf(MOUTHS);
export const accessoryIds: AccessoryId[] = keysOf(ACCESSORIES);
