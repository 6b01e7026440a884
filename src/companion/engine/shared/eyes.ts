/*
 * Draws one eye of a face as SVG text. Either a drawn form replaces the eye whole, or the face's
 * own kind of eye is drawn and a brow and a tear are laid over it. Both eyes come from one
 * description: the side, -1 or 1, mirrors offsets and tilts. One generator is handed from shape to
 * shape, so an extra draw from it early on changes the wobble of whatever follows. Heights grow
 * downwards.
 */
import type { Random } from '../../../base/data/shared/ids';
import { INK, WATER, WHITE } from './colors';
import type { EyeForm, EyeMood, EyeTweaks } from './emotions';
import type { Eye } from './parts';
import { ellipseFill, ellipseStroke, jitter, line, type Point, r2, smoothClosed, smoothOpen } from './sketch';
import { dot, element, fillPath, outlined, placed, strokePath, turned } from './svg-text';

const LIGHT = '#FFFFFF';
/** 6.4 wide, tip up. */
const TEAR =
  'M0 -5 C2 -2.2 3.2 -0.3 3.2 1.3 C3.2 3.3 1.7 4.7 0 4.7 C-1.7 4.7 -3.2 3.3 -3.2 1.3 C-3.2 -0.3 -2 -2.2 0 -5 Z';

/** How far a full droop lowers the eye. */
export const DROOP = 3.5;

/** The left eye has side -1, the right one 1. */
export type Side = -1 | 1;

/** Closed and drawn eyes, of half width `r`, around (x, 0). */
const EYE_FORMS: Record<Exclude<EyeForm, 'plain'>, (x: number, r: number, rand: Random) => string> = {
  // No side is passed in, so both eyes get the same form unmirrored. With r = 8 the arc's ends lie
  // at 2 and its middle at 2 - 7.6 = -5.6, before the jitter.
  arcUp: (x, r, rand) => lidArc([x, 2], r, -0.95 * r, rand),
  arcDown: (x, r, rand) => lidArc([x, -2], r, 0.95 * r, rand),
  sleepLine: (x, r, rand) => strokePath(line(x - 1.15 * r, 0, x + 1.15 * r, 1.5, rand, { w: 1.6, over: 0 }), INK, 3.6),
  star: (x, r, rand) => fillPath(`${polyline(jitter(starPoints(x, doodleSize(r)), rand, 0.9))}Z`, INK),
  heart: (x, r, rand) => fillPath(smoothClosed(jitter(heartPoints(x, doodleSize(r)), rand, 0.7)), INK),
  swirl: (x, r, rand) => strokePath(polyline(jitter(swirlPoints(x, doodleSize(r)), rand, 0.6)), INK, 3.2),
};

export function drawEye(eye: Eye, side: Side, { render = 'plain', eye: tweaks }: EyeMood, rand: Random): string {
  const x = eye.dx * side;
  const radius = eye.r ?? eye.rx ?? 8;
  // Drawn forms stand at height 0: the face's own dy, the droop, the brow and the tear count for
  // plain eyes alone.
  if (render !== 'plain') return EYE_FORMS[render](x, radius, rand);
  const at: Point = [x, eye.dy + DROOP * (tweaks.droop ?? 0)];
  return (
    PLAIN_EYES[eye.kind](eye, at, side, tweaks, rand) +
    brow(eye, at, side, tweaks, rand) +
    (tweaks.tear ? tear(at, side, radius) : '')
  );
}

function lidArc([x, y]: Point, r: number, bend: number, rand: Random): string {
  const half = 1.15 * r;
  const points: Point[] = [
    [x - half, y],
    [x, y + bend],
    [x + half, y],
  ];
  return strokePath(smoothOpen(jitter(points, rand, 1.4)), INK, 3.6);
}

/**
 * Eyes smaller than 5 count as 5, which keeps the figure from shrinking away: r = 3 gives 6, r = 8
 * gives 9.6.
 */
const doodleSize = (r: number): number => Math.max(r, 5) * 1.2;

const polyline = (points: Point[]): string => `M${points.map(([x, y]) => `${r2(x)} ${r2(y)}`).join('L')}`;

const aroundFrom = (x: number, angle: number, r: number): Point => [x + Math.cos(angle) * r, Math.sin(angle) * r];

const starPoints = (x: number, size: number): Point[] =>
  Array.from({ length: 10 }, (_, k) =>
    aroundFrom(x, ((-90 + 36 * k) * Math.PI) / 180, k % 2 === 0 ? size : 0.46 * size),
  );

const heartPoints = (x: number, size: number): Point[] =>
  Array.from({ length: 14 }, (_, t) => {
    // Dividing by 13 for 14 points brings the last one back to the first, in the dip between the
    // lobes.
    const u = (2 * Math.PI * t) / 13;
    const height = 13 * Math.cos(u) - 5 * Math.cos(2 * u) - 2 * Math.cos(3 * u) - Math.cos(4 * u);
    return [x + 16 * Math.sin(u) ** 3 * 0.062 * size, -height * 0.062 * size];
  });

/**
 * One and a half turns inwards from the top, down to 0.15 of the size.
 */
const swirlPoints = (x: number, size: number): Point[] =>
  Array.from({ length: 16 }, (_, j) =>
    aroundFrom(x, -Math.PI / 2 + (3 * Math.PI * j) / 15, size * (1 - (0.85 * j) / 15)),
  );

type PlainEye = (eye: Eye, at: Point, side: Side, tweaks: EyeTweaks, rand: Random) => string;

const PLAIN_EYES: Record<Eye['kind'], PlainEye> = {
  dot({ r = 0, hl }, [x, y], side, { squint = 0 }, rand) {
    const ry = r * (1 - 0.55 * squint);
    // The highlight moves in with the flattened eye; a fixed offset could leave it outside a
    // squinting one.
    const light = hl ? dot(r2(x + hl.dx * side), r2(y + (hl.dy * ry) / r), hl.r, LIGHT, 0.92) : '';
    return fillPath(ellipseFill(x, y, r, ry, rand, { w: 0.05 }), INK) + light;
  },
  // From here on both highlights sit on the same side, as under one lamp.
  oval({ rx = 0, ry = 0, rot = 0, hl }, [x, y], side, { squint = 0 }, rand) {
    const eye = fillPath(ellipseFill(x, y, rx, ry * (1 - 0.5 * squint), rand, { w: 0.04 }), INK);
    const light = hl ? dot(r2(x + hl.dx), r2(y + hl.dy), hl.r, LIGHT, 0.92) : '';
    return turned(rot * side, [r2(x), r2(y)], eye + light);
  },
  open({ rx = 0, ry = 0, sw = 3.4, hl, pupil }, [x, y], _side, { squint = 0, droop = 0, pupilDy = 0 }, rand) {
    const height = ry * (1 - 0.5 * squint);
    const white = fillPath(ellipseFill(x, y, rx, height, rand, { w: 0.012 }), WHITE);
    const outline = strokePath(ellipseStroke(x, y, rx, height, rand, { w: 0.045 }), INK, sw);
    // A sad eye, with droop 0.85 and pupilDy 3, looks 3 + 1.7 = 4.7 further down, on top of the
    // 2.98 by which drawEye has lowered the whole eye.
    const pupilY = y + (pupil?.dy ?? 0) + pupilDy + 2 * droop;
    const pupilR = pupil ? Math.max(pupil.r * (1 - 0.35 * squint), 1.2) : 2.6;
    const light = hl ? dot(r2(x + hl.dx), r2(pupilY + hl.dy), hl.r, LIGHT, 0.95) : '';
    // Pupil and highlight share a group of their own, so they can move inside the white.
    return white + outline + element('g', { class: 'lw-pupil' }, dot(r2(x), r2(pupilY), r2(pupilR), INK) + light);
  },
};

/** The emotion's brow, else the face's own eyelid. */
function brow(eye: Eye, [x, y]: Point, side: Side, tweaks: EyeTweaks, rand: Random): string {
  const { lidTilt, lidDy = -9.5, lidLen = 15, lidSide, droop = 0 } = tweaks;
  // Only a missing tilt falls back to the face's lid; a tilt of 0 counts as given and leaves the
  // eye without a brow.
  const lid = lidTilt === undefined ? eye.lid : { tilt: lidTilt, dy: lidDy, len: lidLen };
  // The other side loses its brow altogether, the face's own lid included.
  const skipped = lidSide !== undefined && lidSide !== (side < 0 ? 'L' : 'R');
  if (!lid || lid.tilt === 0 || skipped) return '';
  // For the angry brow (tilt -24, dy -23, droop 0.2) this is y - 22.6, which puts the inner end at
  // y - 10.6 and the outer one at y - 34.6.
  const top = y + lid.dy + 2 * droop;
  const points: Point[] = [
    [x - (side * lid.len) / 2, top - lid.tilt / 2],
    [x, top + 1],
    [x + (side * lid.len) / 2, top + lid.tilt / 2],
  ];
  return strokePath(smoothOpen(jitter(points, rand, 1)), INK, 3.2);
}

/** Hangs at the outer lower corner. */
function tear([x, y]: Point, side: Side, radius: number): string {
  // With a radius of 8 the tear hangs 11.5 outwards and 6.4 down, its tip leaning with the side.
  return placed([r2(x + side * (radius + 3.5)), r2(y + 0.8 * radius)], 12 * side, outlined(TEAR, WATER, INK, 2.4));
}
