import type { Random } from '../../../base/data/shared/ids';
import { ellipseFill, ellipseStroke, jitter, line, type Point, smoothClosed, smoothOpen } from './sketch';
import { dot, element, fillPath, strokePath, turned } from './svg-text';

/** Where things sit on a body, in units of the 240-unit drawing. */
export interface Metrics {
  /** The eyes' height; the mouth hangs from it. */
  faceY: number;
  faceScale: number;
  crownY: number;
  /** Height of the flanks: wings and scarf. */
  sideY: number;
  hatW: number;
  /** Where the ears reach on the flanks. */
  earX: number;
  /** From the axis to the wings' roots. */
  handX: number;
  bottomY: number;
}

export interface Palette {
  skin: string;
  traitA: string;
  cheek: string;
  accent: string;
  ink: string;
}

/** Draws one feature; the generator belongs to the whole layer. */
export type Feature = (metrics: Metrics, palette: Palette, rand: Random) => string;

export function doodleEllipse(
  [cx, cy]: Point,
  [rx, ry]: Point,
  degrees: number,
  fill: string,
  ink: string,
  rand: Random,
): string {
  const ground = fillPath(ellipseFill(cx, cy, rx, ry, rand, { w: 0.01 }), fill);
  return turned(
    degrees,
    [cx, cy],
    ground + strokePath(ellipseStroke(cx, cy, rx, ry, rand, { w: 0.03, n: 18 }), ink, 4),
  );
}

/** A patch without outline. */
function plainEllipse([cx, cy]: Point, [rx, ry]: Point, degrees: number, fill: string, rand: Random): string {
  return turned(degrees, [cx, cy], fillPath(ellipseFill(cx, cy, rx, ry, rand, { w: 0.012 }), fill));
}

export const dogEars: Feature = (_, { traitA, ink }, rand) =>
  doodleEllipse([50, 110], [20, 42], 12, traitA, ink, rand) +
  doodleEllipse([190, 110], [20, 42], -12, traitA, ink, rand);

/** In face coordinates, so that it follows the eyes. */
export function dogNose(ink: string, rand: Random): string {
  const nose = fillPath(ellipseFill(0, 20, 7.5, 5.5, rand, { w: 0.05 }), ink);
  return element('g', { class: 'lw-nose' }, nose + dot(-2.4, 18.2, 1.5, '#FFFFFF', 0.85));
}

export const catEars: Feature = (_, { skin, traitA, ink }, rand) =>
  [-1, 1]
    .map((side) => {
      const x = 120 + 47 * side;
      const outer: Point[] = [
        [x - 28 * side, 98],
        [x + 5 * side, 29],
        [x + 11 * side, 29],
        [x + 31 * side, 92],
      ];
      const inner: Point[] = [
        [x - 12 * side, 90],
        [x + 6 * side, 44],
        [x + 10 * side, 44],
        [x + 21 * side, 86],
      ];
      return (
        fillPath(smoothClosed(jitter(outer, rand, 1)), skin) +
        strokePath(smoothClosed(jitter(outer, rand, 1)), ink, 4) +
        fillPath(smoothClosed(jitter(inner, rand, 1)), traitA)
      );
    })
    .join('');

/** Rises beside the body, clear of its outline. */
const CAT_TAIL: Point[] = [
  [180, 176],
  [214, 172],
  [224, 146],
  [208, 118],
  [220, 98],
];

export const catTail: Feature = (_, { ink }, rand) => strokePath(smoothOpen(jitter(CAT_TAIL, rand, 2.2)), ink, 6.5);

export const catWhiskers: Feature = ({ faceY }, { ink }, rand) =>
  [-1, 1]
    .map((side) => {
      const x = 120 + 44 * side;
      const y = faceY + 16;
      const wobble = { w: 1.2, over: 0.5 };
      return (
        strokePath(line(x, y - 5, x + 20 * side, y - 9, rand, wobble), ink, 3) +
        strokePath(line(x, y + 6, x + 21 * side, y + 8, rand, wobble), ink, 3)
      );
    })
    .join('');

export const rabbitEars: Feature = (_, { skin, traitA, ink }, rand) =>
  doodleEllipse([103, 28], [12, 27], -8, skin, ink, rand) +
  plainEllipse([103, 32], [6, 18], -8, traitA, rand) +
  doodleEllipse([139, 24], [12.5, 29], 12, skin, ink, rand) +
  plainEllipse([139, 28], [6.2, 19], 12, traitA, rand);

export const rabbitTail: Feature = (_, { skin, ink }, rand) => doodleEllipse([167, 191], [10, 9], 0, skin, ink, rand);

export const bearEars: Feature = (_, { skin, traitA, ink }, rand) =>
  [65, 175]
    .map(
      (x) => doodleEllipse([x, 58], [15, 15], 0, skin, ink, rand) + plainEllipse([x, 58], [7.5, 7.5], 0, traitA, rand),
    )
    .join('');

/** Clear of the mouth, which would otherwise lie on its edge. */
export const bearBelly: Feature = (_, { traitA }, rand) => plainEllipse([120, 175], [40, 24], 0, traitA, rand);

export const duckTuft: Feature = ({ crownY }, { ink }, rand) =>
  [-10, -14, -9]
    .map((rise, i) => {
      const x = 113 + 7 * i;
      const y = crownY - 1;
      return strokePath(line(x, y, x + 7 * (i - 1), y + rise, rand, { w: 1.6, over: 0.4 }), ink, 4);
    })
    .join('');
