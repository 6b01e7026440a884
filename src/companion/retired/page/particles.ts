/*
 * Builds small particle shapes and sets their position, size and opacity. The random helpers pick
 * values, the shape builders return new nodes of about size 1, and `placeParticle` turns numbers
 * into a transform each time a particle moves. `keepAlive` runs one update over a list and drops
 * whatever has ended.
 */
import { svg } from '../../../base/dom/page/elements';
import { fade, put } from './drawing';

export type Span = readonly [min: number, max: number];

export const between = (min: number, max: number): number => min + Math.random() * (max - min);
/**
 * A share of 0 is never true and a share of 1 always is, since `Math.random()` lies in [0, 1).
 */
export const chance = (share: number): boolean => Math.random() < share;
export const eitherWay = (): number => (chance(0.5) ? -1 : 1);

/** Shapes of size 1 around the origin; `placeParticle` gives them their size. */
const SPARK_PATH =
  'M0 -1C0.12 -0.22 0.22 -0.12 1 0C0.22 0.12 0.12 0.22 0 1C-0.12 0.22 -0.22 0.12 -1 0C-0.22 -0.12 -0.12 -0.22 0 -1Z';
const PENCIL_PATH = 'M-1 -0.16L0.5 -0.16L1 0L0.5 0.16L-1 0.16ZM-1 -0.16L-0.78 -0.16L-0.78 0.16L-1 0.16Z';
/**
 * Ten points 36 degrees apart, starting at the top, alternate between radius 1 and 0.42: point 0
 * is (0, -1), point 1 is (0.247, -0.340).
 */
const STAR_PATH = `M${Array.from({ length: 10 }, (_, e) => {
  const angle = (-90 + 36 * e) * (Math.PI / 180);
  const radius = e % 2 === 0 ? 1 : 0.42;
  return `${(radius * Math.cos(angle)).toFixed(3)} ${(radius * Math.sin(angle)).toFixed(3)}`;
}).join('L')}Z`;

export const spark = (color: string): SVGElement => svg('path', { d: SPARK_PATH, fill: color });
export const star = (color: string): SVGElement => svg('path', { d: STAR_PATH, fill: color });
export const mote = (color: string): SVGElement => svg('circle', { r: 1, fill: color, 'fill-opacity': 0.9 });

export const pencil = (): SVGElement =>
  svg(
    'g',
    {},
    svg('path', { d: PENCIL_PATH, fill: '#E8A64C' }),
    svg('path', { d: 'M0.5 -0.16L1 0L0.5 0.16Z', fill: '#5C4632' }),
  );

export function cloud(color: string): SVGElement {
  const puff = (cx: number, cy: number, r: number, fill = color, opacity = 1): SVGElement =>
    svg('circle', { cx, cy, r, fill, opacity });
  // Later children paint over earlier ones, so the two white puffs must stay last to show as light
  // on the cloud.
  return svg(
    'g',
    {},
    svg('ellipse', { cx: 0, cy: 0.32, rx: 1.02, ry: 0.5, fill: color }),
    puff(-0.58, 0.06, 0.56),
    puff(0.04, -0.26, 0.64),
    puff(0.62, 0.1, 0.5),
    puff(-0.2, -0.34, 0.34, '#FFFFFF', 0.55),
    puff(0.3, -0.12, 0.22, '#FFFFFF', 0.35),
  );
}

/** `turn` in degrees. */
export function placeParticle(
  node: SVGElement,
  x: number,
  y: number,
  turn: number,
  size: number,
  opacity: number,
): void {
  fade(node, opacity);
  const at = `translate(${x.toFixed(2)} ${y.toFixed(2)})`;
  // SVG applies the rightmost step first: the shape grows and turns about its own origin before it
  // is moved. With `translate` last in the string, `size` would also multiply `x` and `y`.
  put(node, 'transform', `${at} rotate(${turn.toFixed(1)}) scale(${size.toFixed(3)})`);
}

/** Moves all of them and takes those out of the drawing whose `move` says that they are gone. */
export function keepAlive<T extends { node: SVGElement }>(list: T[], move: (one: T) => boolean): T[] {
  // `move` runs exactly once for each entry, in list order. The result is a new array, so the
  // caller has to keep it in place of `list`, which still holds the removed ones.
  return list.filter((one) => {
    const isAlive = move(one);
    if (!isAlive) one.node.remove();
    return isAlive;
  });
}
