/*
 * Draws the gacha machine as SVG text: a shadow and two feet, then a body made of the dome with
 * its eggs and the cabinet with its knob. One generator, seeded by a fixed key, is handed through
 * the helpers, and each trembling line takes its next numbers from it. The picture is therefore
 * the same every time, but adding or moving a call changes the lines drawn after it.
 */
import type { Random } from '../../../../base/data/shared/ids';
import { INK, WHITE } from '../../../engine/shared/colors';
import {
  arc,
  eggPts,
  ellipseFill,
  ellipseStroke,
  jitter,
  line,
  type Point,
  smoothClosed,
} from '../../../engine/shared/sketch';
import { element, fillPath, outlined, placed, strokePath } from '../../../engine/shared/svg-text';
import { CREAM, GOLD, handOf, ink, PEACH, picture, shape } from './doodles';

const CORAL = '#F4B39C';
const GLASS = 'rgba(214, 235, 226, 0.55)';
const DARK = '#7A5A4A';

/** The machine's measures, which the falling egg shares. */
export const WIDTH = 240;
/**
 * The feet end at 266, which leaves 30 units below them for the egg; its shadow lies at 288.
 */
export const HEIGHT = 296;

/** A polygon whose corners are rounded off within `r`. */
function panel(corners: Point[], r: number, fill: string, width: number, rand: Random): string {
  // Each corner becomes three points: one `r` before it, the corner itself and one `r` after it.
  // The smoothed curve then bends only near the corners. `r` should stay below half the shortest
  // side, or the points of neighbouring corners pass each other.
  const points = corners.flatMap((corner, i) => {
    const towards = ([x, y]: Point): Point => {
      // With `r` 6 and a side of 40 the share is 0.15, which is 6 units along the side.
      const share = r / Math.hypot(x - corner[0], y - corner[1]);
      return [corner[0] + (x - corner[0]) * share, corner[1] + (y - corner[1]) * share];
    };
    // Both neighbours wrap around: `at(-1)` gives the last corner for the first one, and the
    // remainder gives the first for the last.
    return [towards(corners.at(i - 1)!), corner, towards(corners[(i + 1) % corners.length]!)];
  });
  return outlined(smoothClosed(jitter(points, rand, 0.8)), fill, INK, width);
}

/** Upright boxes may widen downwards. */
function box([x, y]: Point, w: number, h: number, widen = 0): Point[] {
  // `x` is the middle and `y` the top edge. The cabinet's 136 by 122 box at 120, 132 with `widen`
  // 8 runs from 52 to 188 at the top and from 44 to 196 at the bottom, where `y` is 254.
  return [
    [x - w / 2, y],
    [x + w / 2, y],
    [x + w / 2 + widen, y + h],
    [x - w / 2 - widen, y + h],
  ];
}

export const egg = (rx: number, ry: number, fill: string, width: number, rand: Random): string =>
  outlined(smoothClosed(jitter(eggPts(0, 0, rx, ry, 0.16, 14), rand, 0.03 * rx)), fill, INK, width);

/** Where the eggs lie in the dome, those behind first. */
const EGGS: [x: number, y: number, degrees: number, color: string][] = [
  [98, 66, -24, '#EAE4F6'],
  [138, 68, 20, '#FFE9C8'],
  [74, 88, 28, '#E2EEF9'],
  [119, 84, -8, '#FFE3E0'],
  [164, 90, -30, '#E8F3E2'],
  [92, 108, -40, '#FFF5E9'],
  [148, 110, 44, '#EFC182'],
  [121, 113, 10, '#D5EADB'],
];

function dome(rand: Random): string {
  const eggs = EGGS.map(([x, y, degrees, color]) =>
    placed([x, y], degrees, element('g', { class: 'pet-gacha-ball' }, egg(16, 19, color, 2.6, rand))),
  );
  // Later entries cover earlier ones: the eggs lie over the glass, the outline and highlight over
  // the eggs. The eggs have already taken their random numbers above.
  return [
    fillPath(ellipseFill(120, 78, 72, 66, rand), GLASS),
    element('g', { class: 'pet-gacha-balls' }, eggs.join('')),
    ink(ellipseStroke(120, 78, 72, 66, rand, { w: 0.012, a0: -2.1 }), 3.6),
    strokePath(arc(120, 78, 57, 51, 198, 236, rand, { w: 0.8 }), WHITE, 5),
    panel(box([120, 3], 40, 14, 6), 6, CORAL, 3.2, rand),
  ].join('');
}

function knob(rand: Random): string {
  // A top of -6 and a height of 12 centre the bar on the origin, the middle of the plate. It has a
  // group of its own, so it can turn while the plate rests.
  const bar = placed([0, 0], -32, panel(box([0, -6], 34, 12), 5, GOLD, 2.8, rand));
  const plate = outlined(ellipseFill(0, 0, 25, 25, rand, { w: 0.012 }), CREAM, INK, 3.2);
  return placed([120, 180], 0, plate + element('g', { class: 'pet-gacha-knob' }, bar));
}

/** The cabinet under the dome: knob, coin slot, and the opening behind its flap. */
function cabinet(rand: Random): string {
  // The dark opening has to come before the cream flap, which covers its upper edge.
  return [
    panel(box([120, 132], 136, 122, 8), 16, CORAL, 3.8, rand),
    panel(box([120, 124], 154, 17, 1), 8, CREAM, 3.4, rand),
    knob(rand),
    panel(box([120, 216], 64, 31, 2), 12, DARK, 3.2, rand),
    panel(box([120, 212], 80, 12), 6, CREAM, 3, rand),
    panel(box([169, 160], 11, 26), 4, CREAM, 2.6, rand),
    ink(line(169, 167, 169, 179, rand, { w: 0.4, over: 0 }), 2.6),
    placed([72, 172], -8, shape('star', 'machine-star', 27, GOLD)),
  ].join('');
}

/** It stands in the upper part of its picture: below, the egg comes to rest. */
export function machine(): string {
  const rand = handOf('machine');
  const foot = (x: number): string => panel(box([x, 246], 24, 20), 6, PEACH, 3.4, rand);
  const shadow = element('ellipse', { cx: 120, cy: 266, rx: 84, ry: 9, fill: INK, opacity: 0.12 });
  // The body is built before the feet and so takes its random numbers first, though the feet are
  // painted beneath it.
  const body = element('g', { class: 'pet-gacha-body' }, dome(rand) + cabinet(rand));
  return picture(WIDTH, HEIGHT, shadow + foot(74) + foot(166) + body);
}
