import type { Random } from '../../../../base/data/shared/ids';
import { hash, rng } from '../../../../base/data/shared/random';
import { INK } from '../../../engine/shared/colors';
import { jitter, type Point, r2, smoothClosed, smoothOpen } from '../../../engine/shared/sketch';
import { element, outlined, strokePath } from '../../../engine/shared/svg-text';

// The palette of everything around the character. Its lines have the character's ink.
export const CREAM = '#FFF8EC';
export const PEACH = '#F7DCC4';
export const GOLD = '#F5C97B';

/** Each drawing has a generator of its own, so that it looks the same whenever it is drawn. */
export const handOf = (key: string): Random => rng(hash(`pet-doodle:${key}`));

export const ink = (d: string, width: number): string => strokePath(d, INK, width);

/** With sharp corners. */
export const polygon = (corners: Point[]): string => `M${corners.map(([x, y]) => `${r2(x)} ${r2(y)}`).join('L')}Z`;

/** A picture of these units that fills its place; strokes may run past its edge. */
export const picture = (width: number, height: number, drawing: string): string =>
  element(
    'svg',
    {
      xmlns: 'http://www.w3.org/2000/svg',
      viewBox: `0 0 ${width} ${height}`,
      width: '100%',
      height: '100%',
      overflow: 'visible',
      'aria-hidden': 'true',
    },
    drawing,
  );

const around = (degrees: number, radius: number, x = 0): Point => [
  x + radius * Math.cos((degrees * Math.PI) / 180),
  radius * Math.sin((degrees * Math.PI) / 180),
];

const points = (count: number, point: (i: number) => Point): Point[] =>
  Array.from({ length: count }, (_, i) => point(i));

/** Outlines about the origin in a square of side 1, and the share of it by which the hand trembles. */
const SHAPES = {
  star: { w: 0.015, outline: points(10, (i) => around(-90 + 36 * i, i % 2 === 0 ? 0.46 : 0.2)) },
  moon: {
    w: 0.012,
    // Both arcs meet in the tips, which a second point each keeps sharp.
    outline: [
      ...points(13, (i) => around(60 + 20 * i, 0.42)),
      ...points(11, (i) => around(278 - 19.6 * i, 0.367, 0.16)),
    ],
  },
  heart: {
    w: 0.02,
    outline: points(24, (i) => {
      const t = (i * Math.PI) / 12;
      const y = 13 * Math.cos(t) - 5 * Math.cos(2 * t) - 2 * Math.cos(3 * t) - Math.cos(4 * t);
      return [(16 * Math.sin(t) ** 3) / 36, -y / 36];
    }),
  },
  twinkle: { w: 0.015, outline: points(8, (i) => around(-90 + 45 * i, i % 2 === 0 ? 0.46 : 0.13)) },
} satisfies Record<string, { w: number; outline: Point[] }>;

export type Shape = keyof typeof SHAPES;

/** About the origin. */
export function shape(name: Shape, key: string, size: number, fill = 'none', color = INK): string {
  const { outline, w } = SHAPES[name];
  const sized = outline.map(([x, y]): Point => [x * size, y * size]);
  return outlined(smoothClosed(jitter(sized, handOf(key), w * size)), fill, color, Math.max(1.6, 0.045 * size));
}

/** Torn off at both ends. */
export function tape(key: string): string {
  const [w, h] = [86, 26];
  const torn = (x: number, way: 1 | -1): Point[] =>
    points(6, (i) => [x + (i % 2) * way * 3, (way * (i / 5 - 0.5) + 0.5) * h]);
  const edge = jitter([...torn(w - 3, 1), ...torn(3, -1)], handOf(key), 0.5);
  return picture(w, h, outlined(polygon(edge), 'rgba(244, 184, 197, 0.5)', 'rgba(75, 58, 47, 0.3)', 1.2));
}

/** From the lower left to its tip at the right. */
export function arrow(key: string): string {
  const rand = handOf(key);
  const shaft = smoothOpen(
    jitter(
      [
        [4, 40],
        [10, 12],
        [34, 6],
        [49, 22],
      ],
      rand,
      1,
    ),
  );
  const head = smoothOpen([
    [35, 22],
    [49, 23],
    [49, 23],
    [51, 9],
  ]);
  return picture(54, 46, ink(shaft, 2.4) + ink(head, 2.4));
}
