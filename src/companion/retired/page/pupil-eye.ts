/*
 * Draws an eye with a white socket, an iris, a pupil and lights, all clipped by the shape of the
 * lids. For each pose `draw` first scales the lids, then decides which parts the remaining opening
 * has room for, then moves the ball towards the gaze. Iris and pupil keep their roundness while
 * closing because just the clip and the socket are squashed. A sketch hides all of this and shows
 * a bare outline, which takes the same lid transform.
 */
import { clamp } from '../../../base/data/shared/numbers';
import { svg } from '../../../base/dom/page/elements';
import { shade } from '../shared/colors';
import type { Ring } from '../shared/geometry';
import type { Highlight, Pupil } from '../shared/looks';
import { clampIn, ringPath } from '../shared/outlines';
import type { EyePose } from '../shared/pose';
import { ink, put, type Sheet, scale, show, transform, translate } from './drawing';
import { Eye } from './eye';

/** How far the opening itself is open: below the first it is a line of lashes, below the second too small for lights. */
const LASH = 0.26;
const SMALL = 0.45;

/** An opening between lids, with a ball behind it that follows the gaze while its lights stay. */
export class PupilEye extends Eye {
  readonly node: SVGGElement;
  private readonly lid: SVGPathElement;
  private readonly inner: SVGGElement;
  private readonly socket: SVGPathElement;
  private readonly iris: SVGCircleElement;
  private readonly pupil: SVGCircleElement;
  private readonly lights: { node: SVGCircleElement; look: Highlight }[];
  private readonly irisR: number;
  private readonly pupilR: number;
  private readonly white: string;
  private line: SVGPathElement | null = null;

  constructor(sheet: Sheet, k: 0 | 1, look: Pupil) {
    super(sheet, k);
    // The id joins the sheet's prefix and the eye's index, so that the two eyes of one sheet don't
    // share a clip path.
    const clip = `${sheet.prefix}ec${k}`;
    const d = ringPath(this.ring);
    const irisColor = look.irisColor ?? sheet.character.palette.eye;
    this.white = look.socket ?? '#FFFFFF';
    // Sizes not given follow from the eye: a `half` of 10 gives an iris of 8.6 and a pupil of 0.52
    // * 8.6 = 4.47.
    this.irisR = look.irisR ?? 0.86 * this.half;
    this.pupilR = look.pupilR ?? 0.52 * this.irisR;
    this.lid = svg('path', { d });
    sheet.defs.append(svg('clipPath', { id: clip, clipPathUnits: 'userSpaceOnUse' }, this.lid));
    this.socket = svg('path', { d, fill: this.white });
    // The fill only refers to this id. The paint has to be defined in the same drawing, or the
    // iris stays unpainted.
    this.iris = svg('circle', { r: this.irisR, fill: `url(#${sheet.prefix}ir)` });
    this.pupil = svg('circle', { r: this.pupilR, fill: look.pupilColor ?? shade(irisColor, -0.72) });
    this.lights = (look.highlights ?? defaultLights(this.irisR)).map((light) => {
      const { r, color = '#FFFFFF', opacity = 0.95 } = light;
      return { look: light, node: svg('circle', { r, fill: color, opacity, 'pointer-events': 'none' }) };
    });
    // Painting order from back to front: the lights must come last or the pupil would cover them.
    const parts = [this.socket, this.iris, this.pupil, ...this.lights.map(({ node }) => node)];
    this.inner = svg('g', { 'clip-path': `url(#${clip})` }, ...parts);
    this.node = svg('g', {}, this.inner);
  }

  protected override reshape(ring: Ring): void {
    super.reshape(ring);
    for (const path of [this.lid, this.socket]) put(path, 'd', ringPath(ring));
  }

  /** Only the lids close. */
  protected flatten(): number {
    // The ring itself is never flattened. Closing happens in `closeLids`, through a transform that
    // leaves the ball alone.
    return 1;
  }

  protected draw(pose: EyePose, isSketch: boolean): void {
    // The lower bound keeps the vertical scale above zero, so that the lids never collapse
    // entirely.
    const open = clamp(pose.open, 0.02, 2.4);
    const lids = this.closeLids(open);
    this.showBall(pose, open);
    this.slideBall(pose, open);
    show(this.inner, !isSketch);
    if (isSketch) this.drawLine(pose.color, lids);
    if (this.line) show(this.line, isSketch);
  }

  private closeLids(open: number): string | null {
    const [x, y] = this.center;
    // Within 0.005 of fully open the transform is dropped instead of being written as a scale of
    // nearly 1.
    const isOpen = Math.abs(open - 1) <= 0.005;
    // Read from right to left: the centre moves to the origin, the height is scaled there, and the
    // centre moves back. Scaling without these moves would shift the eye as it closes.
    const lids = isOpen ? null : [translate(x, y), scale(1, open), translate(-x, -y)].join(' ');
    for (const path of [this.lid, this.socket]) put(path, 'transform', lids);
    return lids;
  }

  private showBall({ color }: EyePose, open: number): void {
    // The opening's height as a share of `2 * half`. With `thick` equal to that, an `open` of 0.4
    // gives 0.4: the ball shows, the lights don't, and the pupil shrinks to 0.4 / 0.45 = 0.89 of
    // its radius.
    const opening = (open * this.thick) / (2 * this.half);
    const isLash = opening < LASH;
    for (const part of [this.iris, this.pupil]) show(part, !isLash);
    for (const { node } of this.lights) show(node, opening >= SMALL);
    put(this.pupil, 'r', (this.pupilR * (isLash ? 1 : clamp(opening / SMALL, 0.6, 1))).toFixed(2));
    // As a lash line the socket takes the eye's colour, since a thin white strip is all that would
    // be left without the ball.
    put(this.socket, 'fill', isLash ? color : this.white);
  }

  /** Never so far that the lids would cut the pupil into a crescent. */
  private slideBall({ lookX, lookY }: EyePose, open: number): void {
    const { box, irisR, pupilR, side } = this;
    const [x, y] = this.center;
    const travel = 0.5 * irisR;
    // Sideways the iris may be cut by the edge, but the pupil, or at least 0.32 of the iris
    // radius, stays within the box.
    const pad = Math.max(pupilR, 0.32 * irisR);
    const px = clampIn(x + clamp(0.5 * lookX, -travel, travel), box.minX + pad, box.maxX - pad);
    // The box is that of the open eye, so its upper and lower edges are scaled about the centre
    // just as `closeLids` scales the lids.
    const top = y + (box.minY - y) * open;
    const bottom = y + (box.maxY - y) * open;
    const py = clampIn(y + clamp(0.55 * lookY, -travel, travel), top + pupilR, bottom - pupilR);
    for (const part of [this.iris, this.pupil]) {
      centre(part, x, y);
      // The circles rest at the eye's centre and the gaze is only a shift on top. With an iris
      // radius of 10, a `lookX` of 20 asks for 10 and is held at 5.
      transform(part, translate(px - x, py - y));
    }
    // The lights get no shift, so they stay put while the ball moves beneath them. `side` turns
    // `dx` around for one of the eyes.
    for (const { node, look } of this.lights) centre(node, x + (look.dx ?? 0) * side, y + (look.dy ?? 0));
  }

  private drawLine(color: string, lids: string | null): void {
    if (!this.line) {
      this.line = svg('path', { fill: 'none', 'stroke-width': 4.8 });
      // The line goes beside `inner`, not into it, because `draw` hides `inner` for a sketch and
      // the clip would cut the stroke.
      this.node.append(this.line);
    }
    put(this.line, 'd', ringPath(this.ring));
    put(this.line, 'transform', lids);
    ink(this.line, color);
  }
}

function centre(circle: SVGCircleElement, x: number, y: number): void {
  put(circle, 'cx', x.toFixed(2));
  put(circle, 'cy', y.toFixed(2));
}

/**
 * Offsets and radii are shares of the iris: for a radius of 10 the large light sits at (-3.4, -4)
 * with radius 3, the small one at (3.6, 2.2) with radius 1.3.
 */
const defaultLights = (irisR: number): Highlight[] => [
  { dx: -0.34 * irisR, dy: -0.4 * irisR, r: 0.3 * irisR },
  { dx: 0.36 * irisR, dy: 0.22 * irisR, r: 0.13 * irisR, opacity: 0.6 },
];
