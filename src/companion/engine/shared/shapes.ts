/*
 * Holds the measures and features of the animals and turns them into paths and markup. Callers
 * pass an id, which is looked up with the dog as fallback, and a generator from which the drawing
 * takes its numbers. The body's egg and the traits behind and before it are asked for separately,
 * so that the caller can stack other layers between them.
 */
import type { Random } from '../../../base/data/shared/ids';
import { ownValue } from '../../../base/data/shared/objects';
import {
  bearBelly,
  bearEars,
  catEars,
  catTail,
  catWhiskers,
  dogEars,
  dogNose,
  duckTuft,
  type Feature,
  type Metrics,
  type Palette,
  rabbitEars,
  rabbitTail,
} from './features';
import { egg } from './sketch';

export { duckMouth } from './beaks';

/** All five animals are one heavy-bottomed egg; they differ in its measures and in their features. */
interface Shape {
  id: string;
  name: string;
  /**
   * `narrow` is the share of the width lost towards the top. Halfway up the dog's upper half, 0.15
   * takes off 7.5%, and a half width of 62.4 becomes 57.7.
   */
  egg: { cx: number; cy: number; rx: number; ry: number; narrow: number };
  /** Drawn under and over the body, in this order. */
  traits: { back: Feature[]; front: Feature[] };
  /**
   * `bottomY` is the egg's `cy + ry` in every entry, such as 124 + 88 = 212 for the dog, so the
   * two must change together.
   */
  metrics: Metrics;
}

export const SHAPES: Record<string, Shape> = {
  dog: {
    id: 'dog',
    name: '小狗',
    egg: { cx: 120, cy: 124, rx: 72, ry: 88, narrow: 0.15 },
    traits: { back: [], front: [dogEars] },
    metrics: { faceY: 104, faceScale: 1, crownY: 40, sideY: 150, hatW: 74, earX: 80, handX: 74, bottomY: 212 },
  },
  cat: {
    id: 'cat',
    name: '小猫',
    egg: { cx: 120, cy: 124, rx: 82, ry: 82, narrow: 0.05 },
    traits: { back: [catEars, catTail], front: [catWhiskers] },
    metrics: { faceY: 110, faceScale: 1, crownY: 44, sideY: 150, hatW: 68, earX: 84, handX: 80, bottomY: 206 },
  },
  rabbit: {
    id: 'rabbit',
    name: '小兔',
    egg: { cx: 120, cy: 124, rx: 63, ry: 90, narrow: 0.1 },
    traits: { back: [rabbitEars, rabbitTail], front: [] },
    metrics: { faceY: 102, faceScale: 0.92, crownY: 36, sideY: 154, hatW: 56, earX: 68, handX: 64, bottomY: 214 },
  },
  bear: {
    id: 'bear',
    name: '小熊',
    egg: { cx: 120, cy: 126, rx: 84, ry: 82, narrow: 0.05 },
    traits: { back: [bearEars], front: [bearBelly] },
    metrics: { faceY: 106, faceScale: 1, crownY: 48, sideY: 154, hatW: 72, earX: 86, handX: 82, bottomY: 208 },
  },
  duck: {
    id: 'duck',
    name: '小鸭',
    egg: { cx: 120, cy: 132, rx: 88, ry: 70, narrow: 0.07 },
    traits: { back: [], front: [duckTuft] },
    metrics: { faceY: 106, faceScale: 1, crownY: 66, sideY: 158, hatW: 76, earX: 86, handX: 82, bottomY: 202 },
  },
};

export const ids = Object.keys(SHAPES);

const shapeOf = (id: string): Shape => ownValue(SHAPES, id) ?? SHAPES.dog!;

/**
 * Hands out the table's own object, not a copy, so callers must not write to it.
 */
export const metrics = (id: string): Metrics => shapeOf(id).metrics;

export function bodyPaths(id: string, rand: Random): { fill: string; stroke: string } {
  const { cx, cy, rx, ry, narrow } = shapeOf(id).egg;
  return egg(cx, cy, rx, ry, narrow, rand);
}

export function traitsBack(id: string, m: Metrics, palette: Palette, rand: Random): string {
  return drawAll(shapeOf(id).traits.back, m, palette, rand);
}

export function traitsFront(id: string, m: Metrics, palette: Palette, rand: Random): string {
  return drawAll(shapeOf(id).traits.front, m, palette, rand);
}

function drawAll(features: Feature[], m: Metrics, palette: Palette, rand: Random): string {
  // The features share one generator: the rabbit's tail goes on with the numbers that its ears
  // left, so reordering features can change their drawings.
  return features.map((feature) => feature(m, palette, rand)).join('');
}

/** Drawn with the eyes and moved with them: only the dog's nose. */
export function faceTrait(id: string, { ink }: Palette, rand: Random): string {
  return id === 'dog' ? dogNose(ink, rand) : '';
}
