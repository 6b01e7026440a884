import { clamp } from '../../../base/data/shared/numbers';
import type { Point, Ring } from './geometry';

export interface Box {
  minX: number;
  maxX: number;
  minY: number;
  maxY: number;
  w: number;
  h: number;
}

/** A smooth closed curve through every point. */
export function ringPath(ring: Ring): string {
  if (ring.length < 3) return 'M0 0Z';
  const text = (value: number): string => (Math.round(value * 100) / 100 + 0).toFixed(2);
  const at = (i: number): Point => ring[(i + ring.length) % ring.length]!;
  const curves = ring.map((p1, i) => {
    const [p0, p2, p3] = [at(i - 1), at(i + 1), at(i + 2)];
    const numbers = [
      p1[0] + (p2[0] - p0[0]) / 6,
      p1[1] + (p2[1] - p0[1]) / 6,
      p2[0] - (p3[0] - p1[0]) / 6,
      p2[1] - (p3[1] - p1[1]) / 6,
      ...p2,
    ];
    return `C${numbers.map(text).join(' ')}`;
  });
  return `M${at(0).map(text).join(' ')}${curves.join('')}Z`;
}

/** The mean of the points. */
export function centroid(ring: Ring): Point {
  const sum = (axis: 0 | 1): number => ring.reduce((total, point) => total + point[axis], 0);
  return [sum(0) / ring.length, sum(1) / ring.length];
}

export function ringBox(ring: Ring): Box {
  const [xs, ys] = [ring.map(([x]) => x), ring.map(([, y]) => y)];
  const [minX, maxX, minY, maxY] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  return { minX, maxX, minY, maxY, w: maxX - minX, h: maxY - minY };
}

/** The mean height: an arch counts as thin although its box is tall. */
export function ringThickness(ring: Ring): number {
  const twice = ring.reduce((sum, [x, y], i) => {
    const [nextX, nextY] = ring[(i + 1) % ring.length]!;
    return sum + x * nextY - nextX * y;
  }, 0);
  return Math.abs(twice) / 2 / Math.max(ringBox(ring).w, 1);
}

/** The middle of a range that is too narrow to hold anything. */
export function clampIn(value: number, low: number, high: number): number {
  return low > high ? (low + high) / 2 : clamp(value, low, high);
}
