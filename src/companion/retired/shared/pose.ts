/*
 * Holds the pose model and the arithmetic on it. A pose starts from the defaults or a copy,
 * applySpec lays partial values over it, and lerpPose mixes two finished poses into a third.
 * Colours can still be tokens here, so they must be resolved before a blend can mix them.
 */
import { lerpColor } from './colors';
import type { Point, Ring } from './geometry';

/** Offsets in board units, turns in degrees. */
const DEFAULT_BODY = {
  x: 0,
  y: 0,
  scale: 1,
  rotate: 0,
  color: '@base',
  breathe: 0.01,
  spinFx: 0,
  confetti: 0,
  sketch: 0,
  zzz: 0,
  orbit: 0,
};
const DEFAULT_EYE = {
  x: 0,
  y: 0,
  scaleX: 1,
  scaleY: 1,
  rotate: 0,
  open: 1,
  color: '@eye',
  lookX: 0,
  lookY: 0,
};
const DEFAULT_FACE = {
  blush: 0,
  browVis: 0,
  browTilt: 0,
  browRaise: 0,
  mouthX: 0,
  mouthY: 0,
  mouthSX: 1,
  mouthSY: 1,
};

/** `yaw`, in radians, and the outlines come with each frame. */
export type BodyPose = typeof DEFAULT_BODY & { yaw?: number };
export type EyePose = typeof DEFAULT_EYE & { ring?: Ring };
type FacePose = typeof DEFAULT_FACE & { mouthRing?: Ring };

export interface Pose {
  body: BodyPose;
  left: EyePose;
  right: EyePose;
  face: FacePose;
}

export interface PoseSpec {
  body?: Partial<BodyPose>;
  eyes?: { both?: Partial<EyePose>; left?: Partial<EyePose>; right?: Partial<EyePose> };
  face?: Partial<FacePose>;
}

export function defaultPose(): Pose {
  return { body: { ...DEFAULT_BODY }, left: { ...DEFAULT_EYE }, right: { ...DEFAULT_EYE }, face: { ...DEFAULT_FACE } };
}

/**
 * Copies each part, though a ring inside stays shared; outlines aren't changed once built.
 */
export function clonePose({ body, left, right, face }: Pose): Pose {
  return { body: { ...body }, left: { ...left }, right: { ...right }, face: { ...face } };
}

/**
 * Gives the pose new part objects instead of writing into the old ones. A single side is spread
 * after `both` and so wins over it.
 */
export function applySpec(pose: Pose, spec: PoseSpec | undefined): void {
  const { both, left, right } = spec?.eyes ?? {};
  pose.body = { ...pose.body, ...spec?.body };
  pose.face = { ...pose.face, ...spec?.face };
  pose.left = { ...pose.left, ...both, ...left };
  pose.right = { ...pose.right, ...both, ...right };
}

type Fields = Record<string, unknown>;

/**
 * The goal decides the fields. One that `from` lacks starts at the goal's value, so it doesn't
 * move. Numbers are mixed, colours go through lerpColor, and everything else, such as a ring,
 * jumps to the goal at once.
 */
function lerpPart<T extends object>(start: T, from: T, to: T, t: number): T {
  const source = from as Fields;
  const mixed = Object.entries(to).map(([field, goal]): [string, unknown] => {
    const value = source[field] ?? goal;
    if (field === 'color') return [field, lerpColor(value as string, goal, t)];
    return [field, typeof goal === 'number' ? (value as number) + (goal - (value as number)) * t : goal];
  });
  return { ...start, ...Object.fromEntries(mixed) };
}

/** What only `from` has is left out. */
export function lerpPose(from: Pose, to: Pose, t: number): Pose {
  const start = defaultPose();
  return {
    body: lerpPart(start.body, from.body, to.body, t),
    left: lerpPart(start.left, from.left, to.left, t),
    right: lerpPart(start.right, from.right, to.right, t),
    face: lerpPart(start.face, from.face, to.face, t),
  };
}

/**
 * Pairs points by index, so `to` needs at least as many points as `from`.
 */
export function lerpRing(from: Ring, to: Ring, t: number): Ring {
  return from.map(([x, y], i): Point => [x + (to[i]![0] - x) * t, y + (to[i]![1] - y) * t]);
}

/**
 * The halves mirror each other: 0.25 gives 0.0625 and 0.75 gives 0.9375.
 */
export function easeInOutCubic(t: number): number {
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2;
}
