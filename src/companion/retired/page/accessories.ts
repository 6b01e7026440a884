/*
 * Builds the SVG of a character's accessories and keeps it in step with the head. A builder makes
 * its nodes once and returns them with an update function, which rewrites their attributes from
 * pose, yaw and time. Points on the face go through the silhouette's projection; where that gives
 * null, the part is hidden. The glasses also add clip paths to the sheet's shared defs, under its
 * id prefix.
 */
import { clamp } from '../../../base/data/shared/numbers';
import { svg } from '../../../base/dom/page/elements';
import { C, round2 } from '../shared/geometry';
import type { Accessory, Micro } from '../shared/looks';
import type { Projected } from '../shared/silhouette';
import { fade, put, rotate, type Sheet, scale, show, transform, translate } from './drawing';
import type { Update } from './features';

type Builder = (look: Accessory, sheet: Sheet) => { node: SVGGElement; update: Update };

/** A small steady motion: up and down in board units, or a turn in degrees. */
function microOf(micro: Micro | undefined, now: number, seed: number): { dy: number; turn: number } {
  // A cycle lasts `period` ms and the seed shifts its phase. At most one of the two results
  // differs from 0: a float with the default amp moves between -1.6 and 1.6, and without a micro
  // both stay 0.
  const wave = Math.sin((2 * Math.PI * now) / (micro?.period ?? 3000) + seed);
  return {
    dy: micro?.type === 'float' ? (micro.amp ?? 1.6) * wave : 0,
    turn: micro?.type === 'swing' ? (micro.amp ?? 4) * wave : 0,
  };
}

interface Lens {
  node: SVGGElement;
  glint: SVGRectElement;
  arm: SVGPathElement;
  /** -1 on the left, 1 on the right. */
  side: number;
}

/**
 * Draws the lens around its own origin, since placeLens moves and scales it later. The arm is
 * returned apart from the group because its path is written in board units and must not be scaled
 * with the lens.
 */
function buildLens(look: Accessory, r: number, side: number, { defs, prefix }: Sheet): Lens {
  const { color = '#C9A24B', strokeWidth = 2.6 } = look;
  const clip = `${prefix}gls${side < 0 ? 0 : 1}`;
  // Half a stroke less than r, so the glint ends at the inner edge of the rim.
  defs.append(svg('clipPath', { id: clip }, svg('circle', { r: round2(r - strokeWidth / 2) })));
  // The strip is 3.2 r long against the lens's 2 r, so its ends stay outside the clip even when
  // tilted and at the far points of the sweep.
  const size = { x: round2(-0.22 * r), y: round2(-1.6 * r), width: round2(0.34 * r), height: round2(3.2 * r) };
  const glint = svg('rect', { ...size, fill: '#FFFFFF', opacity: 0 });
  const node = svg(
    'g',
    {},
    svg('circle', { r: round2(r), fill: '#FFFFFF', opacity: 0.07 }),
    svg('circle', { r: round2(r), fill: 'none', stroke: color, 'stroke-width': strokeWidth }),
    // The clip stays with the lens while the glint sweeps through it.
    svg('g', { 'clip-path': `url(#${clip})` }, glint),
  );
  return { node, glint, arm: frameLine(look), side };
}

function frameLine({ color = '#C9A24B', strokeWidth = 2.6 }: Accessory): SVGPathElement {
  return svg('path', { fill: 'none', stroke: color, 'stroke-width': strokeWidth, 'stroke-linecap': 'round' });
}

/** In the first tenth of each period a light runs over both lenses. */
function sweep(lenses: Lens[], r: number, part: number): void {
  // `part` is the share of the period gone by. With 5200 ms the light crosses within 520 ms; at
  // part 0.05, s is 0.5, so the glint is in the middle of the lens at its highest opacity, 0.5.
  const s = part / 0.1;
  for (const { glint } of lenses) {
    fade(glint, s < 1 ? 0.5 * Math.sin(Math.PI * s) : 0);
    if (s < 1) transform(glint, translate((2 * s - 1) * 1.3 * r, 0), rotate(24));
  }
}

const glasses: Builder = (look, sheet) => {
  const { face, eyeStyle } = sheet.character;
  const { fit = 1.22, micro = { type: 'float', amp: 0.7, period: 3400 }, glintPeriod = 5200 } = look;
  const r = (Math.max(eyeStyle.w, eyeStyle.h) / 2) * face.eye * fit + 2;
  const lenses = [-1, 1].map((side) => buildLens(look, r, side, sheet));
  const bridge = frameLine(look);
  const node = svg('g', {}, ...lenses.map((lens) => lens.node), bridge, ...lenses.map(({ arm }) => arm));
  const height = C + face.y + (eyeStyle.cy - C) * face.sy;
  // Kept between frames, as each update goes a quarter of the way to the goal. With the eyes shut
  // the goal is 1.8, so from 0 it moves to 0.45 and then to about 0.79.
  let slide = 0;

  const placeLens = ({ node: lens, arm, side }: Lens, at: Projected | null, y: number): void => {
    show(lens, at !== null);
    show(arm, at !== null);
    if (!at) return;
    transform(lens, translate(at.x, y), scale(at.cn * face.eye, face.eye));
    // The arm starts at the outer rim, so it needs the same horizontal scaling as the lens to stay
    // attached.
    const edge = at.x + side * r * at.cn * face.eye;
    put(arm, 'd', `M${round2(edge)} ${round2(y)}L${round2(edge + side * 7 * at.cn)} ${round2(y - 3)}`);
  };

  const update: Update = ({ left, right }, isSketch, yaw, now) => {
    // They slip a little while the eyes close.
    slide += (clamp(1 - Math.min(left.open, right.open), 0, 1) * 1.8 - slide) / 4;
    // Both lenses take the left eye's gaze and share one height, so they move as one rigid frame.
    const y = height + 0.75 * left.lookY + slide + microOf(micro, now, 1.3).dy;
    const places = lenses.map(({ side }) =>
      sheet.silhouette.project(face.x + side * eyeStyle.dx * face.sx + 0.75 * left.lookX, y, yaw),
    );
    const [one, other] = places;
    // With one lens out of view the other still shows; the bridge needs both.
    show(node, Boolean(one || other));
    fade(node, isSketch ? 0.55 : 1);
    lenses.forEach((lens, i) => {
      placeLens(lens, places[i]!, y);
    });
    sweep(lenses, r, (now % glintPeriod) / glintPeriod);
    show(bridge, Boolean(one && other));
    if (!one || !other) return;
    // The inner rims of the two lenses. The control point lies 0.55 r higher, which lifts the
    // middle of the curve by half of that.
    const [x1, x2] = [one.x + r * one.cn * face.eye, other.x - r * other.cn * face.eye];
    const top = `${round2((x1 + x2) / 2)} ${round2(y - 0.55 * r)}`;
    put(bridge, 'd', `M${round2(x1)} ${round2(y)}Q${top} ${round2(x2)} ${round2(y)}`);
  };
  return { node, update };
};

const path: Builder = (look, { character: { face }, silhouette }) => {
  const { d, fill = 'none', stroke = 'none', strokeWidth = 0, opacity = 1, anchor, dx = 0, dy = 0, micro } = look;
  // A given seed makes the motion repeatable; otherwise each drawing starts at a random phase.
  const seed = look.seed ?? Math.random() * 2 * Math.PI;
  const round = { 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
  const shape = svg('path', { d, fill, stroke, 'stroke-width': strokeWidth, opacity, ...round });
  // Set once, and only where update leaves the shape alone: the face anchor and the micro motion
  // write this same attribute and would replace it.
  if (anchor !== 'face' && !micro && look.transform) put(shape, 'transform', look.transform);

  const update: Update = (_pose, _isSketch, yaw, now) => {
    const { dy: lift, turn } = microOf(micro, now, seed);
    if (anchor === 'face') {
      // On the face the offsets scale with the face; without that anchor they are plain board
      // units.
      const y = C + face.y + dy * face.sy + lift;
      const at = silhouette.project(dx * face.sx, y, yaw);
      show(shape, at !== null);
      if (at) transform(shape, translate(at.x, y), rotate(turn), scale(at.cn, 1));
    } else if (micro) {
      transform(shape, translate(dx, dy + lift), rotate(turn, look.pivotX || C, look.pivotY || C));
    }
  };
  return { node: svg('g', {}, shape), update };
};

export const ACC_BUILDERS: Record<string, Builder> = { glasses, path };
