/**
 * Strokes that look scribbled by hand, as SVG path texts. Fill and outline are drawn apart: a calm closed fill under a
 * wobblier open line. All randomness comes from a generator made of a text key, so that the same key gives the same
 * drawing, character for character. The order in which numbers are drawn is therefore part of every drawing.
 */

import type { Random } from '../../../base/data/shared/ids';

export type Point = [x: number, y: number];

/** Hundredths, halves up. */
export function r2(x: number): number {
  return Math.round(x * 100) / 100;
}

const text = ([x, y]: Point): string => `${r2(x)} ${r2(y)}`;
const middle = ([ax, ay]: Point, [bx, by]: Point): Point => [(ax + bx) / 2, (ay + by) / 2];
/** Evenly spread from -w to w. */
const spread = (rand: Random, w: number): number => (rand() - 0.5) * 2 * w;

/** From the first point to the last, bent towards those between. */
export function smoothOpen(points: Point[]): string {
  if (points.length < 2) return '';
  const [first, ...rest] = points as [Point, ...Point[]];
  const last = rest.pop()!;
  const bends = rest.length > 0 ? rest : [middle(first, last)];
  const curves = bends.map((bend, i) => {
    const next = bends[i + 1];
    return `Q${text(bend)} ${text(next ? middle(bend, next) : last)}`;
  });
  return `M${text(first)}${curves.join('')}`;
}

/** Through the middles of the polygon's sides, rounded at every corner. */
export function smoothClosed(points: Point[]): string {
  if (points.length < 3) return '';
  const curves = points.map((point, i) => `Q${text(point)} ${text(middle(point, points[(i + 1) % points.length]!))}`);
  return `M${text(middle(points.at(-1)!, points[0]!))}${curves.join('')}Z`;
}

export function jitter(points: Point[], rand: Random, w: number): Point[] {
  return points.map(([x, y]) => [x + spread(rand, w), y + spread(rand, w)]);
}

export function blobPts(points: Point[], rand: Random, { w = 2.2 }: { w?: number } = {}): Point[] {
  return jitter(points, rand, w);
}

/** A stroke that often runs up to 3 units past its end. `over` is how often. */
export function line(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  rand: Random,
  { w = 2.2, over = 0.5 }: { w?: number; over?: number } = {},
): string {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const reach = rand() < over ? 1 + (rand() * 3) / length : 1;
  const end: Point = reach === 1 ? [x2, y2] : [x1 + (x2 - x1) * reach, y1 + (y2 - y1) * reach];
  const [[bendX, bendY]] = jitter([middle([x1, y1], [x2, y2])], rand, w) as [Point];
  return `M${text([x1, y1])}Q${text([bendX, bendY])} ${text(end)}`;
}

/** From angle `a0` to `a1`, in degrees. */
export function arc(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  a0: number,
  a1: number,
  rand: Random,
  { w = 1.6, n }: { w?: number; n?: number } = {},
): string {
  const segments = n || 4 + Math.floor(rand() * 3);
  const points = Array.from({ length: segments + 1 }, (_, i): Point => {
    const angle = ((a0 + ((a1 - a0) * i) / segments) * Math.PI) / 180;
    return [cx + Math.cos(angle) * rx, cy + Math.sin(angle) * ry];
  });
  return smoothOpen(jitter(points, rand, w));
}

/** A little more than one turn, so that the ends cross as in a quick scribble. `w` is a share of the radii, `a0` in radians. */
export function ellipseStroke(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  rand: Random,
  { w = 0.04, a0, n }: { w?: number; a0?: number; n?: number } = {},
): string {
  const laps = 1.04 + rand() * 0.08;
  const start = a0 ?? rand() * 2 * Math.PI;
  const segments = n || 10 + Math.floor(rand() * 4);
  const points = Array.from({ length: segments + 1 }, (_, i): Point => {
    const angle = start + (2 * Math.PI * laps * i) / segments;
    const factor = 1 + spread(rand, w);
    return [cx + Math.cos(angle) * rx * factor, cy + Math.sin(angle) * ry * factor];
  });
  return smoothOpen(points);
}

export function ellipseFill(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  rand: Random,
  { w = 0.008, n }: { w?: number; n?: number } = {},
): string {
  const count = n || 14;
  const points = Array.from({ length: count }, (_, i): Point => {
    const angle = (2 * Math.PI * i) / count;
    const factor = 1 + spread(rand, w);
    return [cx + Math.cos(angle) * rx * factor, cy + Math.sin(angle) * ry * factor];
  });
  return smoothClosed(points);
}

/** Clockwise from the top; `narrow` draws the upper half in. */
export function eggPts(cx: number, cy: number, rx: number, ry: number, narrow: number, n: number): Point[] {
  return Array.from({ length: n }, (_, i) => {
    const angle = -Math.PI / 2 + (2 * Math.PI * i) / n;
    const y = Math.sin(angle) * ry;
    const up = Math.max(0, -y) / ry;
    return [cx + Math.cos(angle) * rx * (1 - narrow * up), cy + y];
  });
}

/** The outline stays open at the upper left, where the hand left the paper. */
export function egg(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  narrow: number,
  rand: Random,
): { fill: string; stroke: string } {
  const fill = smoothClosed(jitter(eggPts(cx, cy, rx, ry, narrow, 12), rand, 0.8));
  const stroke = smoothOpen(jitter(eggPts(cx, cy, rx, ry, narrow, 14), rand, 2.2).slice(0, -1));
  return { fill, stroke };
}
