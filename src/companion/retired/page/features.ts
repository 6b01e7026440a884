/*
 * Builds the blush, brows, mouth and accessories once as SVG nodes, then moves and fades those
 * same nodes on each frame. Each builder returns its node with an `update` that projects a point
 * of the face onto the silhouette at the current yaw and hides the node where no point comes back.
 * `createFeatures` sorts the nodes into layers by depth and joins all updates into one `apply`.
 */
import { clamp } from '../../../base/data/shared/numbers';
import { ownValue } from '../../../base/data/shared/objects';
import { svg } from '../../../base/dom/page/elements';
import { C, lens, type Ring } from '../shared/geometry';
import type { Blush, Brows, Features, MouthLook } from '../shared/looks';
import { ringPath } from '../shared/outlines';
import type { Pose } from '../shared/pose';
import { ACC_BUILDERS } from './accessories';
import { fade, put, rotate, type Sheet, scale, show, transform, translate } from './drawing';

/** `yaw` in radians, `now` in ms. */
export type Update = (pose: Pose, isSketch: boolean, yaw: number, now: number) => void;

interface Part {
  node: SVGGElement;
  update: Update;
}

/**
 * The sign mirrors the sideways offset, and for the brows the tilt as well.
 */
const SIDES = [-1, 1] as const;

function buildBlush(look: Blush, { character, silhouette }: Sheet): Part {
  const { face, palette } = character;
  const { dx = 34, dy = 26, rx = 11, ry = 6.5, color = palette.blush ?? '#F2A9A0', max = 0.85 } = look;
  const spots = SIDES.map((side) => ({ side, node: svg('ellipse', { rx, ry, fill: color, opacity: 0 }) }));
  return {
    node: svg('g', { 'pointer-events': 'none' }, ...spots.map(({ node }) => node)),
    update: (pose, isSketch, yaw) => {
      // A blush of 0.5 with the default `max` gives 0.425, or 0.17 in a sketch. Below 0.01 the
      // projection is skipped.
      const strength = clamp(pose.face.blush, 0, 1) * max * (isSketch ? 0.4 : 1);
      const y = C + face.y + dy * face.sy + 0.25 * pose.left.lookY;
      for (const { side, node } of spots) {
        const at = strength < 0.01 ? null : silhouette.project(side * dx * face.sx + 0.25 * pose.left.lookX, y, yaw);
        fade(node, at ? strength : 0);
        if (at) transform(node, translate(at.x, y), scale(at.cn, 1));
      }
    },
  };
}

function buildBrows(look: Brows, { character, silhouette }: Sheet): Part {
  const { face, palette } = character;
  const { w = 16, h = 3.4, bend = 0.35, color = palette.eye, always = false, dx = 26, dyTop = -30 } = look;
  const d = ringPath(lens(0, 0, { w, h, bend, taper: 0.7 }));
  const brows = SIDES.map((side) => ({ side, node: svg('path', { d, fill: color, opacity: 0 }) }));
  return {
    node: svg('g', { 'pointer-events': 'none' }, ...brows.map(({ node }) => node)),
    update: ({ face: { browVis, browRaise, browTilt }, left, right }, _, yaw) => {
      const visible = clamp(Math.max(browVis, always ? 1 : 0), 0, 1);
      // The brows sink with the eye that is more closed: openings of 0.5 and 1 lower both by 1.3
      // units. Eyes opened beyond 1 don't lift them.
      const sunk = clamp(1 - Math.min(left.open, right.open), 0, 1) * 2.6;
      const y = C + face.y + (dyTop - browRaise) * face.sy + 0.8 * left.lookY + sunk;
      for (const { side, node } of brows) {
        const at = visible < 0.02 ? null : silhouette.project(side * dx * face.sx + 0.8 * left.lookX, y, yaw);
        fade(node, at ? visible : 0);
        if (at) transform(node, translate(at.x, y), rotate(side * browTilt), scale(at.cn * face.eye, face.eye));
      }
    },
  };
}

function buildMouth(look: MouthLook, { character, silhouette }: Sheet): Part {
  const { face, palette } = character;
  const { dy = 36, color = palette.mouth ?? palette.eye } = look;
  const node = svg('path', { fill: color, stroke: 'none' });
  // The outline last written to the path. Rings are compared by identity, so a changed mouth must
  // arrive as a new ring; one altered in place would not be redrawn. A pose without a ring keeps
  // the earlier outline.
  let drawn: Ring | undefined;
  return {
    node: svg('g', { 'pointer-events': 'none' }, node),
    update: ({ face: { mouthRing, mouthX, mouthY, mouthSX, mouthSY } }, isSketch, yaw) => {
      if (mouthRing && mouthRing !== drawn) put(node, 'd', ringPath(mouthRing));
      drawn = mouthRing ?? drawn;
      const y = C + face.y + (dy + mouthY) * face.sy;
      // A sketch shows no mouth here, whatever its ring.
      const at = isSketch ? null : silhouette.project(mouthX * face.sx, y, yaw);
      show(node, at !== null);
      if (!at) return;
      // A scale of 0 counts as unset and becomes 1.
      transform(node, translate(at.x, y), scale((mouthSX || 1) * at.cn * face.eye, (mouthSY || 1) * face.eye));
    },
  };
}

function buildAccessories(list: Features['accessories'], sheet: Sheet): (Part & { isBack: boolean })[] {
  return (list ?? []).flatMap((look) => {
    // A look without a kind is built as a `path`; an unknown kind is reported and left out, and
    // the other accessories are still built.
    const build = ownValue(ACC_BUILDERS, look.kind ?? 'path');
    if (!build) console.warn(`[FeelPals] 未知配饰类型：${look.kind}`);
    return build ? [{ ...build(look, sheet), isBack: look.layer === 'back' }] : [];
  });
}

export interface FeatureLayer {
  /** Under the head. */
  back: SVGGElement | null;
  /** Above the head, under the eyes. */
  mid: SVGGElement | null;
  /**
   * Present even when empty, unlike the other two layers.
   */
  front: SVGGElement;
  apply: Update;
}

/**
 * `true` turns into an empty look, so the builder's defaults apply.
 */
const lookOf = <T extends object>(look: boolean | T | undefined): T => (typeof look === 'object' ? look : ({} as T));

/** Everything on the face but the eyes. */
export function createFeatures(features: Features, sheet: Sheet): FeatureLayer {
  const accessories = buildAccessories(features.accessories, sheet);
  const [back, front] = [true, false].map((isBack) => accessories.filter((part) => part.isBack === isBack));
  // Blush is on unless it is `false`, whereas brows and mouth have to be asked for.
  const blush = features.blush === false ? null : buildBlush(lookOf(features.blush), sheet);
  const brows = features.brows ? buildBrows(lookOf(features.brows), sheet) : null;
  const mouth = features.mouth ? buildMouth(lookOf(features.mouth), sheet) : null;
  const parts = [blush, brows, mouth, ...accessories].filter((part) => part !== null);
  // Later nodes are painted over earlier ones, so in the front group the mouth lies above the
  // brows and both above the accessories.
  const group = (list: (Part | null)[]): SVGGElement =>
    svg('g', { 'pointer-events': 'none' }, ...list.map((part) => part?.node));
  return {
    back: back!.length > 0 ? group(back!) : null,
    mid: blush?.node ?? null,
    front: group([...front!, brows, mouth]),
    apply: (...frame) => {
      for (const { update } of parts) update(...frame);
    },
  };
}
