/*
 * Draws the plant-like emblems of the seals as SVG fragments, composed from a few helpers for
 * stem, leaves, bloom and chevron. The fragments are built once when the module loads and need an
 * `svg` element with a 48 by 48 view box around them. Heights are SVG coordinates, so a smaller
 * `y` lies higher. Colours are left to the classes "leaf" and "light" and to the surrounding
 * styles.
 */
import { type SVGTemplateResult, svg } from 'lit-html';
import type { Glyph } from '../shared/achievement-definitions';

/**
 * The middle of the ground and the axis on which both leaves are mirrored. The helpers below write
 * the same 24 out, so they have to move together.
 */
const STEM = 24;

/** Two leaves from the stem at height `y`, pointing `out` aside and `up` above. */
function leaves(y: number, out: number, up: number, belly: number): SVGTemplateResult {
  // Outline of one leaf: -1 draws it to the left, 1 to the right. Only x is mirrored.
  const side = (sign: number): string => {
    // Turns leaf coordinates into drawing coordinates: `along` runs from 0 at the stem to 1 at the
    // tip, `off` is the distance at right angles to that line, positive towards the upper edge.
    // With y 40, out 15 and up 7, the right tip lands on "39.00 33.00".
    const point = (along: number, off: number): string => {
      // Dividing by this length keeps `off` in drawing units, so `belly` means the same thickness
      // for short and long leaves.
      const length = Math.hypot(out, up);
      const x = along * out - (off * up) / length;
      return `${(STEM + sign * x).toFixed(2)} ${(y - along * up - (off * out) / length).toFixed(2)}`;
    };
    // The upper edge runs from stem to tip, the lower one back again with smaller factors, which
    // makes the leaf fuller on top.
    const back = `C${point(0.1, belly * 0.9)} ${point(0.55, belly * 1.25)} ${point(1, 0)}`;
    const front = `C${point(0.85, -belly * 0.75)} ${point(0.35, -belly * 0.95)} ${point(0, 0)}`;
    return `M${point(0, 0)}${back}${front}Z`;
  };
  return svg`<path class="leaf" d=${side(-1) + side(1)} />`;
}

/**
 * `foot` is the larger number, since the line is drawn upwards.
 */
const stem = (foot: number, top: number): SVGTemplateResult => svg`<path d="M24 ${foot}V${top}" />`;
const bloom = (y: number, rx: number, ry = rx): SVGTemplateResult =>
  svg`<ellipse class="light" cx="24" cy=${y} rx=${rx} ry=${ry} />`;
/**
 * The peak stands 0.8 of the half width above its ends: y 7.5 with width 4.4 peaks at 3.98.
 */
const chevron = (y: number, width = 4): SVGTemplateResult =>
  svg`<path d="M${24 - width} ${y}L24 ${y - width * 0.8}L${24 + width} ${y}" />`;

/** Drawings on a 48 by 48 ground. */
export const BADGE_SVGS: Readonly<Record<Glyph, SVGTemplateResult>> = {
  sprout: svg`${stem(45, 17)}${leaves(40, 15, 7, 4)}${leaves(28, 17, 11, 5)}${bloom(10.5, 4.2, 6)}`,
  sproutGold: svg`${stem(46, 14)}${leaves(41, 18, 7, 5)}${leaves(27, 20, 11, 6.4)}${bloom(8, 5.6)}`,
  branch: svg`${stem(44, 23)}${leaves(40, 13, 7, 3.4)}${leaves(31, 13, 9, 3.8)}${bloom(17, 3.6, 5)}`,
  root: svg`${stem(43, 15)}${leaves(27, 16, 13, 5.4)}${chevron(7.5, 4.4)}
    <path d="M24 32C23 37 19.5 39.5 14.5 39C10.5 38.5 11 33.5 14.5 34M24 32C25 37 28.5 39.5 33.5 39C37.5 38.5 37 33.5 33.5 34" />`,
  leaves: svg`${stem(46, 6)}${leaves(42, 16, 7, 4.4)}${leaves(31, 18, 9, 5)}${leaves(19, 14, 10, 4.4)}`,
  bud: svg`${stem(46, 25)}${leaves(40, 18, 11, 5.6)}${bloom(17.5, 6, 8)}${chevron(5, 4.4)}`,
  flower: svg`${stem(46, 25)}${leaves(42, 15, 6, 4.2)}${leaves(34, 18, 9, 4.8)}${bloom(18, 7)}
    <path d="M14.5 9.5L16.5 3.5L20.5 7L24 1.5L27.5 7L31.5 3.5L33.5 9.5" />`,
  flowerGold: svg`${stem(47, 11)}${leaves(43, 16, 6, 4.2)}${leaves(33, 18, 8, 4.8)}${leaves(23, 15, 9, 4.2)}${bloom(6.5, 5)}`,
  seed: svg`${stem(46, 36)}${leaves(45, 17, 6, 4)}${bloom(27, 8, 9.5)}${stem(17.5, 14)}${leaves(15, 11, 10, 3.4)}`,
  completion: svg`<path class="light" d="M24 47C16 37 7 29.5 7 18.5A17 17 0 0 1 41 18.5C41 29.5 32 37 24 47Z" />
    <path d="M24 35V10M24 27C19 27 15.5 24 15 19M24 22C29 22 32.5 19 33 14" />`,
  check: svg`<path d="M9 25.5L19.5 36L39 13.5" />`,
};

/** Drawn in gold also while its seal is not. */
export const GOLDEN: ReadonlySet<Glyph> = new Set(['sproutGold', 'bud', 'flower', 'flowerGold', 'completion']);
