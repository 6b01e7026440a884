/*
 * Draws a paper board and a tomato hat as SVG with uneven, sketched lines. Each function seeds its
 * own random numbers from a fixed name, so its picture comes out alike every time. The shapes take
 * their numbers in turn from that one source, so adding or reordering a shape also alters the
 * wobble of those after it.
 */
import { hash, rng } from '../../../base/data/shared/random';
import { svg } from '../../../base/dom/page/elements';
import { ellipseFill, ellipseStroke, line } from '../../engine/shared/sketch';

const INK = 'var(--ink)';
const PAPER = '#FFFDF6';
const TOMATO = '#EE8A7E';
const STEM = '#7FA88B';
const LIGHT = '#FFF5E9';

const stroke = (d: string, colour: string, width: number): SVGElement =>
  svg('path', { d, fill: 'none', stroke: colour, 'stroke-width': width, 'stroke-linecap': 'round' });

/** A paper board with pinned corners. */
export function drawBoard(): SVGElement {
  const rand = rng(hash('float-placard'));
  // The corners don't quite meet: the top edge ends at 84,7 and the right one begins at 85,8.
  const edges = [
    [11, 8, 84, 7],
    [85, 8, 86, 48],
    [84, 50, 11, 51],
    [10, 49, 10, 9],
  ] as const;
  const pins = [
    [15, 13],
    [81, 12],
    [82, 45],
    [14, 46],
  ] as const;
  // Later shapes cover earlier ones, so the paper comes first. It is tilted about 48,28, its own
  // middle (8 + 80 / 2, 4 + 48 / 2), while the edges stay upright.
  return svg(
    'svg',
    { viewBox: '0 0 96 56', 'aria-hidden': 'true' },
    svg('rect', { x: 8, y: 4, width: 80, height: 48, rx: 7, fill: PAPER, transform: 'rotate(-2 48 28)' }),
    ...edges.map(([x1, y1, x2, y2]) => stroke(line(x1, y1, x2, y2, rand, { w: 0.7 }), INK, 2)),
    ...pins.map(([x, y]) => svg('path', { d: ellipseFill(x, y, 2, 2, rand, { w: 0.25 }), fill: INK })),
  );
}

/** The hat of a focus timer, on the engine's own drawing board. */
export function drawTomatoHat(): SVGElement {
  const rand = rng(hash('float-tomato-hat'));
  // End point and wobble of each stem; all three start at 120,24 and fan out.
  const stems = [
    [112, 14, 1.4],
    [128, 13, 1.4],
    [120, 11, 1.2],
  ] as const;
  const light = { w: 0.8, over: 0.2 };
  return svg(
    'svg',
    { class: 'float-hat', viewBox: '0 0 240 240', 'aria-hidden': 'true' },
    svg('path', { d: ellipseFill(120, 46, 26, 23, rand, { w: 0.014 }), fill: TOMATO }),
    stroke(ellipseStroke(120, 46, 25, 22, rand, { w: 0.03 }), INK, 2.4),
    ...stems.map(([x, y, w]) => stroke(line(120, 24, x, y, rand, { w }), STEM, 3)),
    stroke(line(106, 38, 101, 44, rand, light), LIGHT, 2.6),
    stroke(line(112, 33, 108, 37, rand, light), LIGHT, 2.2),
  );
}
