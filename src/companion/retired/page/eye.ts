import { clamp } from '../../../base/data/shared/numbers';
import { C, type Point, type Ring } from '../shared/geometry';
import { type Box, centroid, ringBox, ringThickness } from '../shared/outlines';
import type { EyePose } from '../shared/pose';
import { rotate, type Sheet, scale, show, transform, translate } from './drawing';

export interface Placed {
  /** Puts the eye's own frame, with its centre at the origin, onto the body. */
  steps: string[];
  /** Vertical scale. */
  tall: number;
}

/** In board units: a shut eye is still a line that can be seen. */
const THINNEST = 2.4;

const openness = ({ open }: EyePose): number => clamp(open, 0.02, 2.4);

/** An eye by its current outline, laid around the body. */
export abstract class Eye {
  abstract readonly node: SVGElement;
  /** Drawn above both eyes. */
  readonly dots: SVGElement[] = [];
  protected ring: Ring;
  protected center: Point;
  protected box: Box;
  protected thick: number;
  protected readonly half: number;
  protected readonly side: number;

  constructor(
    protected readonly sheet: Sheet,
    k: 0 | 1,
  ) {
    this.ring = sheet.character.defaultEyeRing[k];
    this.center = centroid(this.ring);
    this.box = ringBox(this.ring);
    this.thick = ringThickness(this.ring);
    this.half = sheet.character.eyeStyle.h / 2;
    this.side = k === 0 ? 1 : -1;
  }

  set(pose: EyePose, isSketch: boolean, yaw: number): void {
    if (pose.ring && pose.ring !== this.ring) this.reshape(pose.ring);
    const placed = this.place(pose, yaw);
    show(this.node, placed !== null);
    if (!placed) {
      for (const dot of this.dots) show(dot, false);
      return;
    }
    transform(this.node, ...placed.steps, translate(-this.center[0], -this.center[1]));
    this.draw(pose, isSketch, placed);
  }

  protected reshape(ring: Ring): void {
    this.ring = ring;
    this.center = centroid(ring);
    this.box = ringBox(ring);
    this.thick = ringThickness(ring);
  }

  protected abstract draw(pose: EyePose, isSketch: boolean, placed: Placed): void;

  /** How much the whole shape is flattened by closing. */
  protected abstract flatten(open: number): number;

  private place(pose: EyePose, yaw: number): Placed | null {
    const { character, silhouette } = this.sheet;
    const { face } = character;
    const [x, y] = this.center;
    const size = clamp(pose.scaleY * face.eye, 0.02, 2.4);
    const open = openness(pose);
    const half = this.half * clamp(size * open, 0.02, 2.4) + 2;
    const height = C + face.y + (y - C) * face.sy + pose.y + pose.lookY;
    const ey = clamp(height, silhouette.minY + half, silhouette.maxY - half);
    const at = silhouette.project(face.x + (x - C) * face.sx + pose.x + pose.lookX, ey, yaw);
    if (!at) return null;
    // Far above or below the head's middle the body leans away.
    const lean = Math.sqrt(1 - 0.22 * ((ey - C) / 130) ** 2);
    const tall = Math.max(clamp(size * this.flatten(open), 0.02, 2.4) * lean, THINNEST / Math.max(this.box.h, 1));
    return {
      steps: [translate(at.x, ey), rotate(pose.rotate), scale(pose.scaleX * face.eye * at.cn, tall)],
      tall,
    };
  }
}
