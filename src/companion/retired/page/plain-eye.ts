/*
 * Draws an eye as a single filled ring with light dots on top. The constructor builds the path and
 * one dot per highlight, `reshape` swaps the outline, and `draw` colours it and decides from the
 * visible height whether the dots show and how large they are. `placeDot` reads the current box,
 * so the ring has to be up to date before drawing.
 */
import { clamp } from '../../../base/data/shared/numbers';
import { svg } from '../../../base/dom/page/elements';
import type { Ring } from '../shared/geometry';
import type { Highlight } from '../shared/looks';
import { type Box, clampIn, ringPath } from '../shared/outlines';
import type { EyePose } from '../shared/pose';
import { ink, put, type Sheet, show, transform, translate } from './drawing';
import { Eye, type Placed } from './eye';

/** The dots hide at the first visible height and have their full size from the second on. */
const DOT_MIN_H = 10;
const DOT_FULL_H = 26;

/** One filled shape, flattened by closing. */
export class PlainEye extends Eye {
  readonly node: SVGPathElement;
  private readonly home: Box;
  private readonly highlights: readonly Highlight[];

  constructor(sheet: Sheet, k: 0 | 1) {
    super(sheet, k);
    const { eyeStyle, palette } = sheet.character;
    // The box at construction is the measure against which `placeDot` compares later boxes.
    this.home = this.box;
    this.node = svg('path', { d: ringPath(this.ring), fill: palette.eye, stroke: 'none', 'stroke-width': 4.8 });
    // Brings the three forms to one list: null or absent gives an empty list, a single highlight a
    // list of one, and a list stays as it is.
    this.highlights = [eyeStyle.highlight ?? []].flat();
    this.dots.push(
      ...this.highlights.map(({ r = 3, color = palette.eyeHighlight, opacity = 0.92 }) =>
        svg('circle', { r, fill: color, opacity, 'pointer-events': 'none' }),
      ),
    );
  }

  protected override reshape(ring: Ring): void {
    super.reshape(ring);
    put(this.node, 'd', ringPath(ring));
  }

  protected flatten(open: number): number {
    return open;
  }

  protected draw({ color }: EyePose, isSketch: boolean, placed: Placed): void {
    put(this.node, 'fill', isSketch ? 'none' : color);
    ink(this.node, isSketch ? color : null);
    // A visible height of 13 shows the dots, and 13 / 26 = 0.5 is raised to 0.55, so a dot of
    // radius 3 is drawn with 1.65.
    const visible = Math.min(this.box.h, 1.65 * this.thick) * placed.tall;
    const isLit = visible > DOT_MIN_H && !isSketch;
    this.dots.forEach((dot, i) => {
      show(dot, isLit);
      // Dots and highlights are paired by index, so both lists must keep the same order and
      // length.
      if (isLit) this.placeDot(dot, this.highlights[i]!, clamp(visible / DOT_FULL_H, 0.55, 1), placed);
    });
  }

  /** It keeps its place in the shape, and stays inside. */
  private placeDot(dot: SVGElement, { dx = 0, dy = 0, r = 3 }: Highlight, size: number, placed: Placed): void {
    const { box, home, center, side } = this;
    const radius = r * size;
    // A dot's offset scales with the shape: if the box shrinks from 26 to 13, a `dx` of 6 becomes
    // 3. A home box of almost no width would blow up the quotient, so the factor is then 1.
    const wide = home.w > 0.5 ? box.w / home.w : 1;
    const high = home.h > 0.5 ? box.h / home.h : 1;
    put(dot, 'r', radius.toFixed(2));
    // The bounds are taken relative to the centre, like the offset, and drawn in by the radius so
    // that the dot's edge stays inside as well.
    const x = clampIn(dx * side * wide, box.minX - center[0] + radius, box.maxX - center[0] - radius);
    const y = clampIn(dy * high, box.minY - center[1] + radius, box.maxY - center[1] - radius);
    transform(dot, ...placed.steps, translate(x, y));
  }
}
