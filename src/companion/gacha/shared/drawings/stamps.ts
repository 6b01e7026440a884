/*
 * Draws the round stamps, and the faded ring with a question mark for one not yet known.
 * Everything is sketched about the origin, and `framed` then moves it to the middle of a 56 by 56
 * picture. `stamp` makes one `rand` from the id and hands it to the rings, the tint and the motif
 * in turn, so a change in that order can change the strokes of a stamp.
 */
import type { Random } from '../../../../base/data/shared/ids';
import { ownValue } from '../../../../base/data/shared/objects';
import {
  ellipseFill,
  ellipseStroke,
  jitter,
  line,
  type Point,
  smoothClosed,
  smoothOpen,
} from '../../../engine/shared/sketch';
import { element, fillPath, placed, strokePath } from '../../../engine/shared/svg-text';
import { GOLD, handOf, picture, polygon, shape } from './doodles';

/**
 * `SEAL_TINT` and the fill of 'first-pomodoro' spell the same colour as 180, 84, 63, so a new red
 * has to be entered in all three places.
 */
const SEAL_RED = '#B4543F';
const SEAL_TINT = 'rgba(180, 84, 63, 0.14)';
const FADED = 'rgba(75, 58, 47, 0.4)';

const red = (d: string, width = 1.8): string => strokePath(d, SEAL_RED, width);
const ring = (r: number, w: number, rand: Random): string => ellipseStroke(0, 0, r, r, rand, { w });
const stroke = (from: Point, to: Point, rand: Random): string => red(line(...from, ...to, rand, { w: 0.8, over: 0 }));

/** Its baseline lies on `y`; the style sheet gives the font. */
const letter = (text: string, y: number, size: number, fill: string): string =>
  element('text', { y, 'font-size': size, 'text-anchor': 'middle', fill }, text);

const HOLE: Point[] = [
  [-4, -4],
  [4, -4],
  [4, 4],
  [-4, 4],
];
/** The right one, from the fold's top to its foot; a corner counts twice. */
const PAGE: Point[] = [
  [0, -8],
  [6, -12],
  [13, -9],
  [13, -9],
  [13, 8],
  [13, 8],
  [6, 6],
  [0, 10],
];
/**
 * y grows downwards: the points at -6, -10 and -6 are the tips, and the two at 8 are the base.
 */
const CROWN: Point[] = [
  [-11, 8],
  [-12, -6],
  [-5, 1],
  [0, -10],
  [5, 1],
  [12, -6],
  [11, 8],
];
/**
 * The outline is narrowest at y -5, between x -4 and 4, which is where 'coin-500' draws its string
 * from -5 to 5.
 */
const BAG: Point[] = [
  [-9, 10],
  [9, 10],
  [13, 4],
  [4, -5],
  [9, -12],
  [-9, -12],
  [-4, -5],
  [-13, 4],
];

/** What each stamp shows, about its middle. */
const MOTIFS: Record<string, (rand: Random) => string> = {
  'first-pomodoro': (rand) =>
    fillPath(ellipseFill(0, 3, 10, 9, rand, { w: 0.04 }), 'rgba(180, 84, 63, 0.5)') +
    red(ellipseStroke(0, 3, 10, 9, rand, { w: 0.04 })) +
    stroke([0, -5], [-5, -9], rand) +
    stroke([0, -5], [6, -8], rand),
  'first-txn': (rand) => red(ring(12, 0.03, rand)) + red(polygon(HOLE)),
  'first-diary': (rand) =>
    stroke([0, -8], [0, 10], rand) + red(smoothOpen(PAGE)) + red(smoothOpen(PAGE.map(([x, y]) => [-x, y]))),
  'streak-7': () => letter('七', 9, 26, SEAL_RED),
  'soul-hit': () => shape('star', 'stamp-soul', 27, GOLD, SEAL_RED),
  'dex-complete': (rand) => red(polygon(jitter(CROWN, rand, 0.5))),
  'coin-500': (rand) => red(smoothClosed(jitter(BAG, rand, 0.5))) + stroke([-5, -5], [5, -5], rand),
};

/** Pressed onto the paper, with its ink pad's tint. */
export function stamp(id: string): string {
  const rand = handOf(`stamp:${id}`);
  // Made before the tint but painted over it, since the tint comes first in the joined string. An
  // id without a motif still gets both.
  const rings = red(ring(24, 0.025, rand), 2.2) + red(ring(20, 0.02, rand), 1);
  const tint = fillPath(ellipseFill(0, 0, 24, 24, rand, { w: 0.015 }), SEAL_TINT);
  return framed(tint + rings + (ownValue(MOTIFS, id)?.(rand) ?? ''));
}

/** What was neither drawn nor earned yet. */
export const unknown = (): string =>
  framed(strokePath(ring(21, 0.03, handOf('unknown')), FADED, 1.8) + letter('?', 9, 25, FADED));

/**
 * The outer ring reaches 24 units, and about 25 with half its line width, which leaves some 3
 * units to the edge for its wobble.
 */
const framed = (drawing: string): string => picture(56, 56, placed([28, 28], 0, drawing));
