/*
 * Draws what a character can wear, each piece as an SVG string of slightly wobbling shapes. The
 * table at the end ties an id to a layer, a centre and a build function, which gets the body's
 * metrics, the palette and a random source. Bow, crown, scarf and wings are drawn around a local
 * origin and then placed on the body, while beret, flower and speech bubble use the drawing's own
 * coordinates. Within a string, later shapes paint over earlier ones, so the order of the parts
 * matters.
 */
import type { Random } from '../../../base/data/shared/ids';
import type { AccessoryId } from '../../../shell/store/shared/records';
import { WHITE } from './colors';
import type { Feature, Metrics } from './features';
import { ellipseFill, ellipseStroke, jitter, line, type Point, r2, smoothClosed } from './sketch';
import { dot, fillPath, outlined, placed, strokePath, turned } from './svg-text';

export interface Accessory {
  id: AccessoryId;
  name: string;
  /** Behind the whole body, or over face and mouth. */
  layer: 'back' | 'front';
  /** What the user's size and turn act about. */
  center?: (metrics: Metrics) => Point;
  /** It takes the user's size itself. */
  sizesItself?: boolean;
  /**
   * Of the builders here only wings reads the size; the others take fewer parameters and ignore
   * it.
   */
  build: (...drawing: [...Parameters<Feature>, size: number]) => string;
}

/**
 * The same function gives the table's center and the place of the drawing, so both move together
 * when the numbers change. The other pieces with an At function do likewise.
 */
const beretAt = ({ crownY }: Metrics): Point => [126, crownY - 2];

const beret: Feature = (metrics, { accent, ink }, rand) => {
  const [x, y] = beretAt(metrics);
  // The beret is wider than hatW: at 100 it reaches 62 to each side, 124 across.
  const halfWidth = 0.62 * metrics.hatW;
  return turned(
    -9,
    [x, y],
    fillPath(ellipseFill(x, y, halfWidth, 13, rand, { w: 0.02 }), accent) +
      strokePath(ellipseStroke(x, y + 2, halfWidth, 13.5, rand, { w: 0.04 }), ink, 3.6) +
      strokePath(line(x, y - 12, x + 2, y - 20, rand, { w: 1.4, over: 0.4 }), ink, 3.4) +
      dot(x + 2, y - 21, 3.4, ink),
  );
};

/**
 * Bow and flower sit at opposite ends of hatW: at 80 the bow is at x 160 and the flower at x 80.
 */
const bowAt = ({ hatW, crownY }: Metrics): Point => [120 + 0.5 * hatW, crownY + 8];

/**
 * The left loop only, as offsets from the knot; the right one is made by negating x.
 */
const BOW_LOOP: Point[] = [
  [-4.5, -3],
  [-18, -9.5],
  [-21.5, 0],
  [-18, 9.5],
  [-4.5, 3],
];

const bow: Feature = (metrics, { accent, cheek, ink }, rand) => {
  // The points are jittered anew on each call, so the two loops are no exact mirror images.
  const loop = (points: Point[]): string => outlined(smoothClosed(jitter(points, rand, 1.4)), accent, ink, 3.2);
  return placed(
    bowAt(metrics),
    -8,
    loop(BOW_LOOP) +
      loop(BOW_LOOP.map(([x, y]) => [-x, y])) +
      fillPath(ellipseFill(0, 0, 3.1, 3.1, rand, { w: 0.05 }), cheek) +
      strokePath(ellipseStroke(0, 0, 3.4, 3.4, rand, { w: 0.05 }), ink, 2.8),
  );
};

const flowerAt = ({ hatW, crownY }: Metrics): Point => [120 - 0.5 * hatW, crownY + 8];

const flower: Feature = (metrics, { accent, cheek, ink }, rand) => {
  const [x, y] = flowerAt(metrics);
  const disc = (cx: number, cy: number, r: number, fill: string): string =>
    fillPath(ellipseFill(cx, cy, r, r, rand, { w: 0.05 }), fill) +
    strokePath(ellipseStroke(cx, cy, r, r, rand, { w: 0.07 }), ink, 3);
  const petals = [0, 1, 2, 3, 4].map((i) => {
    // The first petal would point straight up, as y grows downwards; 0.35 radians turn the whole
    // ring by about 20 degrees. The petals follow 72 degrees apart.
    const angle = -Math.PI / 2 + (2 * Math.PI * i) / 5 + 0.35;
    return disc(r2(x + 9.5 * Math.cos(angle)), r2(y + 9.5 * Math.sin(angle)), 6.8, accent);
  });
  // The middle comes last to cover the inner edges of the petals, which reach in to 9.5 - 6.8 =
  // 2.7 from the centre while the disc reaches out to 4.6.
  return petals.join('') + disc(x, y, 4.6, cheek);
};

const crownAt = ({ crownY }: Metrics): Point => [120, crownY - 3];

/** Half widths and heights; the side spikes differ a little, as drawn by hand. */
const CROWN: Point[] = [
  [-1, 14],
  [-0.78, 0],
  [-0.52, -12.5],
  [-0.25, -3],
  [0, -16],
  [0.25, -3],
  [0.52, -13],
  [0.78, 0],
  [1, 14],
];
/**
 * Each bead lies 2.7 or 2.8 above its spike in CROWN. With a radius of 3.2 it still overlaps the
 * tip as listed there, so a changed spike needs its bead changed too.
 */
const CROWN_BEADS: Point[] = [
  [-0.52, -15.2],
  [0, -18.8],
  [0.52, -15.7],
];

const crown: Feature = (metrics, { accent, ink }, rand) => {
  // Only x is a share of the head: at hatW 100 the crown is 84 wide, while its height stays the
  // same on every head.
  const wide = ([x, y]: Point): Point => [x * 0.42 * metrics.hatW, y];
  // On a head as narrow as the rabbit's the outer beads would lie on its ears.
  const worn = metrics.hatW < 60 ? CROWN_BEADS.slice(1, 2) : CROWN_BEADS;
  const beads = worn.map(wide).map(([x, y]) => dot(r2(x), r2(y), 3.2, ink));
  const band = outlined(smoothClosed(jitter(CROWN.map(wide), rand, 1.6)), accent, ink, 3.6);
  return placed(crownAt(metrics), -7, band + beads.join(''));
};

/** How far the feathers reach back towards the axis, so that the body hides their roots. */
const WING_ROOT = -26;

/** They grow from their roots: about the body's middle they would fly off. */
const wings: Accessory['build'] = ({ hatW, handX, sideY }, { ink }, rand, scale) => {
  // The reach of the largest feather; the other two take 0.72 and 0.46 of it.
  const span = 0.8 * hatW;
  const feather = (side: number, size: number, i: number): string => {
    // Moves the three feathers to -5, 0 and 5, so that they fan out instead of lying on each
    // other.
    const dy = (i - 1) * 5;
    const points: Point[] = [
      [side * WING_ROOT, -8 * size + dy],
      [side * 0.55 * span * size, -13 * size + dy],
      [side * span * size, dy],
      [side * 0.8 * span * size, 9 * size + dy],
      [side * WING_ROOT, 10 * size + dy],
    ];
    const root = side * WING_ROOT;
    // Distances are scaled from the root, which keeps its x. On the right side with span 80 and
    // scale 2, the largest tip goes from 80 to -26 + 2 * 106 = 186, while the root stays at -26
    // behind the body.
    const grown = points.map(([x, y]): Point => [root + scale * (x - root), scale * y]);
    return outlined(smoothClosed(jitter(grown, rand, 1.5)), WHITE, ink, i === 0 ? 3 : 2.4);
  };
  return [-1, 1]
    .map((side) => {
      // The largest feather comes first, otherwise it would hide the smaller ones.
      const feathers = [1, 0.72, 0.46].map((size, i) => feather(side, size, i)).join('');
      return placed([r2(120 + side * (handX + 14)), r2(sideY - 28)], -14 * side, feathers);
    })
    .join('');
};

const SPEECH_AT: Point = [190, 50];
const SPEECH_TAIL: Point[] = [
  [187, 57],
  [170, 80],
  [180, 57],
];
const SPEECH_DOTS: Point[] = [
  [183.5, 50],
  [190, 51.5],
  [196.5, 50],
];

/**
 * The tail goes first: its two upper points lie inside the oval, whose white fill then hides the
 * seam. The metrics are not used, so the bubble hangs at the same place for every body.
 */
const speech: Feature = (_, { ink }, rand) =>
  turned(
    7,
    SPEECH_AT,
    outlined(smoothClosed(jitter(SPEECH_TAIL, rand, 0.8)), WHITE, ink, 3) +
      fillPath(ellipseFill(...SPEECH_AT, 16.5, 12.5, rand, { w: 0.015 }), WHITE) +
      strokePath(ellipseStroke(...SPEECH_AT, 16.5, 12.5, rand, { w: 0.04 }), ink, 3.2) +
      SPEECH_DOTS.map((at) => fillPath(ellipseFill(...at, 2.1, 2.1, rand, { w: 0.08 }), ink)).join(''),
  );

const scarfAt = ({ sideY }: Metrics): Point => [120, r2(sideY + 16)];

/** From flank to flank, sagging as a band around something round does. */
function scarfBand({ handX }: Metrics): Point[] {
  // The points run along the upper edge and back along the lower one, as a closed outline needs.
  // The inner ones lie 10 or 11 lower than the ends, which makes the sag.
  const half = handX - 9;
  return [
    [-half, -17],
    [-half / 2, -7],
    [half / 2, -7],
    [half, -17],
    [half, -1],
    [half / 2, 10],
    [-half / 2, 10],
    [-half, -1],
  ];
}

/** One loop with a hanging end that reaches just below the body; the knot sits beside the mouth. */
const scarf: Feature = (metrics, { accent, cheek, ink }, rand) => {
  // The end is measured from the scarf's own centre. With sideY 120 and bottomY 190 the centre is
  // at y 136 and the length 54, so before the slight turn the tassels end at 136 + 64 = 200. The
  // end is drawn first, and band and knot cover its top.
  const at = scarfAt(metrics);
  return placed(
    at,
    -3,
    scarfEnd(metrics.bottomY - at[1], accent, ink, rand) +
      outlined(smoothClosed(jitter(scarfBand(metrics), rand, 1.1)), accent, ink, 3.2) +
      fillPath(ellipseFill(10.5, 1.5, 6.5, 6.9, rand, { w: 0.05 }), cheek) +
      strokePath(ellipseStroke(10.5, 1.5, 6.5, 6.9, rand, { w: 0.05 }), ink, 2.8),
  );
};

function scarfEnd(length: number, accent: string, ink: string, rand: Random): string {
  const end: Point[] = [
    [5.5, 2.5],
    [21, 3.5],
    [19.5, length + 4],
    [7, length + 5.5],
  ];
  const cloth = outlined(smoothClosed(jitter(end, rand, 1)), accent, ink, 3);
  // The tassels start at length + 2, still on the cloth, which reaches to length + 4 or more, so
  // that no gap shows between them.
  const tassels = [9.3, 13.2, 17.1].map((x) =>
    strokePath(line(x, length + 2, x + 0.6, length + 10, rand, { w: 0.8 }), ink, 2.6),
  );
  return cloth + tassels.join('');
}

/** In the order in which the gacha and the dex count them. */
export const ACCESSORIES: Record<AccessoryId, Accessory> = {
  none: { id: 'none', name: '无', layer: 'front', build: () => '' },
  beret: { id: 'beret', name: '贝雷帽', layer: 'front', center: beretAt, build: beret },
  bow: { id: 'bow', name: '蝴蝶结', layer: 'front', center: bowAt, build: bow },
  flower: { id: 'flower', name: '小花', layer: 'front', center: flowerAt, build: flower },
  crown: { id: 'crown', name: '小皇冠', layer: 'front', center: crownAt, build: crown },
  wings: {
    id: 'wings',
    name: '天使翅膀',
    layer: 'back',
    sizesItself: true,
    // Not the place where the wings are drawn: build works that out from handX and sideY.
    center: ({ crownY }) => [120, crownY + 52],
    build: wings,
  },
  speech: { id: 'speech', name: '对话气泡', layer: 'front', center: () => SPEECH_AT, build: speech },
  scarf: { id: 'scarf', name: '围巾', layer: 'front', center: scarfAt, build: scarf },
};
