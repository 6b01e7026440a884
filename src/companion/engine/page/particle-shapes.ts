/*
 * Tells how each kind of particle becomes an SVG element. For a kind, make builds an element that
 * knows nothing of a particle yet, paint gives the attributes of the particle that takes it, and
 * scale, where there is one, gives its size factor frame by frame. Circle, ring and line carry
 * their size in their own geometry and have no scale; the glyphs are fixed paths around the origin
 * and get their size from it.
 */
import { clamp, roundTo } from '../../../base/data/shared/numbers';
import { svg } from '../../../base/dom/page/elements';
import { type Particle, type ParticleShape, popScale } from '../shared/particles';

type Attributes = Record<string, string | number | undefined>;

interface ShapeRules {
  make(): SVGElement;
  /** Written when a particle takes the element. */
  paint(p: Particle): Attributes;
  /** Written on every frame. */
  scale?(p: Particle): number;
}

const ROUND = { 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
/**
 * For these glyphs r is a plain factor, held in range: 0.1 becomes 0.3 and 4 becomes 2.5.
 */
const sized = ({ r }: Particle): number => clamp(r, 0.3, 2.5);
/**
 * The size follows the age alone; r has no influence on these glyphs.
 */
const popping = ({ age }: Particle): number => popScale(age);
const stroke = ({ stroke, sw }: Particle): Attributes => ({ stroke, 'stroke-width': sw });

/** As wide as the character's own lines, however large the glyph. */
const glyphStroke = (p: Particle): Attributes => ({
  stroke: p.stroke,
  'stroke-width': roundTo((p.sw ?? 0) / sized(p), 2),
});

/**
 * The default paint writes the width unchanged, so the lines of z, qm and hi thicken and thin with
 * the glyph. The note and ha hand over glyphStroke to cancel that.
 */
const stroked = (d: string, scale: (p: Particle) => number, paint = stroke): ShapeRules => ({
  make: () => svg('path', { d, fill: 'none', ...ROUND }),
  paint,
  scale,
});

const filled = (d: string): ShapeRules => ({
  make: () => svg('path', { d, 'stroke-linejoin': 'round' }),
  // The outline is divided by the factor that scale applies: sw 3 at r 2 is written as 1.5 and
  // drawn 3 wide, as long as r stays what it was at painting. The divisor is at least 0.3.
  paint: (p) => ({ fill: p.color, ...glyphStroke(p) }),
  scale: sized,
});

/** An upright line through the particle's place. */
export const linePath = (length: number): string => {
  // A length of 5 gives 'M0 -2.5 L0 2.5'. The minus sign stands in the template, so the length
  // must not be negative: -5 would give '--2.5', which is no valid path.
  const half = (length / 2).toFixed(1);
  return `M0 -${half} L0 ${half}`;
};

export const PARTICLE_SHAPES: Record<ParticleShape, ShapeRules> = {
  circle: { make: () => svg('circle'), paint: ({ r, color }) => ({ r: r.toFixed(1), fill: color }) },
  ring: { make: () => svg('circle', { fill: 'none' }), paint: (p) => ({ r: p.r.toFixed(1), ...stroke(p) }) },
  line: {
    make: () => svg('path', { fill: 'none', 'stroke-linecap': 'round' }),
    // The length goes into the path at painting and not per frame; a particle without len gets a
    // line of length 0.
    paint: (p) => ({ d: linePath(p.len ?? 0), ...stroke(p) }),
  },
  z: stroked('M-3.4 -3.8 L3.4 -3.8 L-3.4 3.8 L3.4 3.8', ({ r }) => clamp(r / 5, 0.2, 2)),
  qm: stroked('M-5.6 -4.4 C-6.4 -9.6 5.9 -11.6 5.6 -5.3 C5.4 -1.4 0.6 -1.6 0.7 2.6 M0.4 8.2 L1.2 9.1', popping),
  star: filled('M0 -9 L2.3 -3.2 L8.6 -2.8 L3.7 1.2 L5.3 7.3 L0 3.9 L-5.3 7.3 L-3.7 1.2 L-8.6 -2.8 L-2.3 -3.2 Z'),
  heart: filled(
    'M0 4.2 C-4.5 -0.5 -8 -2.4 -8 -5.2 C-8 -7.6 -6.1 -8.9 -4.2 -8.9 C-2.4 -8.9 -0.9 -7.8 0 -6.1 C0.9 -7.8 2.4 -8.9 4.2 -8.9 C6.1 -8.9 8 -7.6 8 -5.2 C8 -2.4 4.5 -0.5 0 4.2 Z',
  ),
  drop: filled(
    'M0 -7 C2.8 -3 4.4 -0.4 4.4 1.8 C4.4 4.6 2.4 6.6 0 6.6 C-2.4 6.6 -4.4 4.6 -4.4 1.8 C-4.4 -0.4 -2.8 -3 0 -7 Z',
  ),
  note: stroked(
    'M2.9 -7.4 L2.9 5 C2.9 7.2 0.8 8.4 -1.2 7.8 C-3.2 7.2 -3.6 4.8 -2 3.6 C-0.6 2.4 1.8 2.8 2.9 5 M2.9 -7.4 C4.6 -6.4 5.8 -4.8 6 -2.8',
    sized,
    glyphStroke,
  ),
  // 口 beside 合.
  ha: stroked(
    'M-9.6 -3.6 L-9.2 3.4 M-9.6 -3.6 L-4.2 -4 L-4.5 3 L-9.2 3.4 M3.4 -9.6 C2.6 -6.4 0.6 -4 -2.2 -2.4 M3.4 -9.6 C4.6 -6.4 6.8 -4 9.8 -2.8 M1 -1.2 L6.2 -1.6 M0.2 2.2 L0.6 8.4 M0.2 2.2 L7.2 1.8 L6.8 8 L0.6 8.4',
    sized,
    glyphStroke,
  ),
  hi: stroked('M-9 -8 L-9 7 M-9 -1 L-0.5 -1 M-0.5 -8 L-0.5 7 M6.5 -3 L6.5 7 M6.5 -7.4 L6.5 -6.8', popping),
};
