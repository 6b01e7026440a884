/*
 * Draws the duck's mouth as an SVG string around the origin. The mouth's name picks a function
 * from a table, and these build on two forms: an ellipse with a line, an opening or a tilt added,
 * and an outline bent along a parabola. The wobble comes from the random source handed in, which
 * is used up in drawing order, so moving a step changes the picture that the same random sequence
 * gives.
 */
import type { Random } from '../../../base/data/shared/ids';
import { ownValue } from '../../../base/data/shared/objects';
import { doodleEllipse, type Palette } from './features';
import { ellipseFill, jitter, line, type Point, smoothClosed, smoothOpen } from './sketch';
import { fillPath, strokePath, turned } from './svg-text';

/** Draws a beak around the origin, the centre of the mouth. */
type Beak = (palette: Palette, rand: Random) => string;

const RX = 19;
const RY = 10;

const base: Beak = ({ accent, ink }, rand) => doodleEllipse([0, 0], [RX, RY], 0, accent, ink, rand);

const centreLine = (points: Point[], ink: string, rand: Random): string =>
  strokePath(smoothOpen(jitter(points, rand, 1.1)), ink, 3.2);

const closed =
  (points: Point[]): Beak =>
  (palette, rand) =>
    base(palette, rand) + centreLine(points, palette.ink, rand);

/** The whole beak bent along a parabola, as thick as before: a smile stays orange inside its outline. */
const bent =
  (depth: number): Beak =>
  ({ accent, ink }, rand) => {
    // The shift is full in the middle and zero at the corners, x = -19 and 19. With depth 7 the
    // centre drops by 7 and x = 9.5 by 5.25, a smile; a negative depth lifts the middle into a
    // frown.
    const bend = ([x, y]: Point): Point => [x, y + depth * (1 - (x * x) / (RX * RX))];
    const fill = Array.from({ length: 14 }, (_, i): Point => {
      const angle = (2 * Math.PI * i) / 14;
      const x = Math.cos(angle) * RX * (1 + (rand() - 0.5) * 0.02);
      return [x, Math.sin(angle) * RY * (1 + (rand() - 0.5) * 0.02)];
    });
    // The outline goes round 1.05 to 1.11 times, so that its end runs past its start and leaves no
    // gap.
    const laps = 1.05 + rand() * 0.06;
    const start = rand() * 2 * Math.PI;
    const stroke = Array.from({ length: 12 }, (_, i): Point => {
      // Twelve points have eleven steps between them, so dividing by 11 puts the last one at the
      // full number of laps.
      const angle = start + (2 * Math.PI * laps * i) / 11;
      // Up to 5 percent either way, against 1 percent for the fill: the line looks drawn by hand
      // while the colour keeps its form.
      const factor = 1 + (rand() - 0.5) * 0.1;
      return [Math.cos(angle) * RX * factor, Math.sin(angle) * RY * factor];
    });
    return (
      fillPath(smoothClosed(fill.map(bend)), accent) + strokePath(smoothOpen(jitter(stroke.map(bend), rand, 1)), ink, 4)
    );
  };

const open: Beak = (palette, rand) =>
  base(palette, rand) + fillPath(ellipseFill(0, 0.5, 4.8, 3.4, rand, { w: 0.04 }), palette.ink);

const smirk: Beak = ({ accent, ink }, rand) => {
  const beak = doodleEllipse([0, 0], [18, 9], 0, accent, ink, rand);
  const tilted = turned(
    -11,
    [0, 0],
    beak +
      centreLine(
        [
          [-14.5, -1.5],
          [0, -2],
          [14.5, -1],
        ],
        ink,
        rand,
      ),
  );
  // Added outside the turned group, so this stroke at the right corner keeps its own slant and is
  // not tilted with the beak.
  return tilted + strokePath(line(14, -7, 21.5, -13.5, rand, { w: 1.4, over: 0.4 }), ink, 3.2);
};

const flat = closed([
  [-15.5, -1.5],
  [-5, -2.5],
  [15.5, -1],
]);

const DUCK_BEAKS: Record<string, Beak> = {
  flat,
  smile: bent(7),
  catm: closed([
    [-13, -3],
    [-6.5, 4],
    [0, -2.5],
    [6.5, 4.5],
    [13, -3],
  ]),
  oh: open,
  frown: bent(-6),
  wave: closed([
    [-14, -1.5],
    [-7, 1.5],
    [0, -1],
    [7, -3.5],
    [14, 0],
  ]),
  smirk,
};

/** The duck's beak stands for every mouth. */
export function duckMouth(mouth: string, palette: Palette, rand: Random): string {
  // A mouth without an entry of its own gets the flat beak, so the duck is never left without one.
  return (ownValue(DUCK_BEAKS, mouth) ?? flat)(palette, rand);
}
