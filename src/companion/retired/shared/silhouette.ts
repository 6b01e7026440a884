import { clamp } from '../../../base/data/shared/numbers';
import { C, type Ring } from './geometry';
import { ringBox } from './outlines';

const STEP = 2;

/** A point of the face on the turned body; `cn` is how much it is narrowed there. */
export interface Projected {
  x: number;
  cn: number;
}

/** How wide the body is at each height, which is what the face is laid around. */
export class Silhouette {
  readonly minY: number;
  readonly maxY: number;
  readonly maxW: number;
  private readonly rows: (readonly [left: number, right: number])[];

  constructor(ring: Ring) {
    const { minY, maxY } = ringBox(ring);
    this.minY = minY;
    this.maxY = maxY;
    const count = Math.ceil((maxY - minY) / STEP) + 1;
    this.rows = Array.from({ length: count }, (_, row) => cut(ring, minY + STEP * row));
    this.maxW = Math.max(...this.rows.map(([left, right]) => right - left));
  }

  at(y: number): readonly [left: number, right: number] {
    const row = Math.round((clamp(y, this.minY, this.maxY) - this.minY) / STEP);
    return this.rows[Math.min(row, this.rows.length - 1)]!;
  }

  /** `across` is the distance from the face's midline, `yaw` the body's turn in radians. null: it is behind the body. */
  project(across: number, y: number, yaw: number): Projected | null {
    const [left, right] = this.at(y);
    const half = Math.max((right - left) / 2, 12);
    const angle = clamp(across / half, -1.15, 1.15) + yaw;
    const cn = Math.cos(angle);
    return cn <= 0.02 ? null : { x: (left + right) / 2 + half * Math.sin(angle) * 0.985, cn };
  }
}

function cut(ring: Ring, y: number): readonly [number, number] {
  const xs = ring.flatMap(([x0, y0], i) => {
    const [x1, y1] = ring[(i + 1) % ring.length]!;
    if (y < Math.min(y0, y1) || y > Math.max(y0, y1)) return [];
    return [y0 === y1 ? x0 : x0 + ((x1 - x0) * (y - y0)) / (y1 - y0)];
  });
  return xs.length > 0 ? [Math.min(...xs), Math.max(...xs)] : [C - 4, C + 4];
}
